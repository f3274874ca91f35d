/*
 * Puts together a model piece by piece for tests, which may then write it, read it back or compare
 * it. All methods add to the one public model, and the caller passes the entities that the new
 * part belongs to: those of the model itself or those that AddGroup returned. Faces and curves go
 * through CGeometryInput, while groups, instances and materials are entered directly, linked by
 * their index in the model's lists.
 */
#pragma once

#include "platform/skp/GeometryInput.h"

/// Small models for tests.
struct ModelMaker {
    // The corners run counterclockwise seen from above.
    static std::vector<skp::Vector> Square(double x = 0, double y = 0, double size = 10) {
        return {{x, y, 0}, {x + size, y, 0}, {x + size, y + size, 0}, {x, y + size, 0}};
    }

    skp::Face& AddFace(skp::Entities& entities, const std::vector<skp::Vector>& corners = Square(),
                       skp::Index front = skp::kNone, skp::Index back = skp::kNone) {
        // The face returned is the newest in the model's list, so adding another one can move it.
        skp::CGeometryInput(model, entities).AddFace(corners, {{{front}, {back}}}, false);
        return model.faces.back();
    }
    /// Into the last face.
    void AddHole(skp::Entities& entities, const std::vector<skp::Vector>& corners) {
        // The hole is first added as a face of its own to get its edges, with the points reversed
        // so that it runs against the outer loop. The corners are copied before that face is
        // removed again; its edges stay in the model. In a square, the hole then starts at corner
        // 4.
        const std::vector<skp::EdgeUse> hole = AddFace(entities, {corners.rbegin(), corners.rend()}).corners;
        entities.faces.pop_back();
        model.faces.pop_back();
        skp::Face& face = model.faces.back();
        face.holeStarts.push_back(uint32_t(face.corners.size()));
        face.corners.insert(face.corners.end(), hole.begin(), hole.end());
    }
    void AddCurve(skp::Entities& entities, const std::vector<skp::Vector>& points, bool hidden = false) {
        skp::CGeometryInput(model, entities).AddCurve(points, hidden);
    }
    skp::Entities& AddGroup(skp::Entities& entities, const std::wstring& name = {}, double x = 0, double scale = 1) {
        // The given entities may lie inside a definition of this model. They are written to first,
        // because adding the new definition below can move them. For the same reason, entities
        // returned earlier should not be kept across this call.
        entities.placements.push_back(skp::Index(model.placements.size()));
        // The placement takes the number of definitions so far as its link, which is the index the
        // new one is about to get. The matrix has the scale on its diagonal and the shift along x
        // after the first nine numbers.
        model.placements.push_back({{},
                                    skp::Placement::GROUP,
                                    skp::Index(model.definitions.size()),
                                    {scale, 0, 0, 0, scale, 0, 0, 0, scale, x, 0, 0, 1},
                                    name});
        return model.definitions.emplace_back(skp::Definition{{}, L"Group", skp::Placement::GROUP}).entities;
    }
    skp::Index AddDefinition(const std::wstring& name) {
        // This places nothing. The index returned stays valid as more definitions follow and is
        // what AddInstance takes.
        model.definitions.push_back({{}, name});
        return skp::Index(model.definitions.size() - 1);
    }
    skp::Placement& AddInstance(skp::Entities& entities, skp::Index definition, skp::Index material = skp::kNone) {
        entities.placements.push_back(skp::Index(model.placements.size()));
        return model.placements.emplace_back(skp::Placement{{material}, skp::Placement::INSTANCE, definition});
    }
    skp::Index AddMaterial(const std::wstring& name) {
        model.materials.push_back({name});
        return skp::Index(model.materials.size() - 1);
    }
    /// With tiles of 5 by 20 inches.
    skp::Index AddTexture(const std::wstring& name, const std::wstring& fileName, const std::string& picture) {
        const skp::Texture texture{std::make_shared<std::string>(picture), fileName, 5, 20};
        model.materials.push_back({name, {9, 8, 7, 255}, skp::MATERIAL_TEXTURE, 1, texture});
        return skp::Index(model.materials.size() - 1);
    }

    skp::Model model;
};
