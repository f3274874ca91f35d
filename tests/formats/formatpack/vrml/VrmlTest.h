/*
 * Gives the VRML tests a fixture that reads text or files into `scene` and boils the result down
 * to plain numbers that are easy to compare. Reading comes first: the getters look into `scene`
 * without checking it, so they need a read that succeeded. The pointers and references they return
 * belong to that scene.
 */
#pragma once

#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

#include <array>
#include <fstream>
#include <set>

class VrmlTest : public FormatTest {
protected:
    using Numbers = std::vector<float>;

    /// Reads the text as a file; the scene stays until the next read.
    bool ReadText(const std::string& text, const char* name = "model.wrl") {
        scene = Read(folder.Write(name, text));
        return bool(scene);
    }
    std::string GetLog() const { return ToUtf8(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error)); }

    std::vector<C3DGeomObject*> GetObjects() const {
        std::vector<C3DGeomObject*> objects;
        for (const auto& [node, object] : WalkGeometry(*scene)) objects.push_back(object);
        return objects;
    }
    // With no geometry in the scene, at() throws and the test fails there instead of reading past
    // the end.
    C3DGeomObject& GetObject() const { return *GetObjects().at(0); }
    C3DMaterial& GetMaterial(size_t face = 0) const {
        return *scene->GetMaterialByID(GetObject().GetFaceList()->GetMaterials()[face]);
    }
    /// The lowest and the highest corner of the box around all points, in the world.
    Numbers GetBox() const {
        // The box starts inside out, so the first point sets both corners. Without points it comes
        // back as it is here.
        Numbers box = {1e30f, 1e30f, 1e30f, -1e30f, -1e30f, -1e30f};
        for (const auto& [node, object] : WalkGeometry(*scene)) {
            C4x4TMatrix<float> matrix;
            node->GetNodeTM(0, matrix);
            for (const C3DTPoint<float>& own : object->GetPointList()->GetPoints()) {
                // Points are stored relative to their node, so the node's matrix at time 0 takes
                // them into the world.
                const C3DTPoint<float> p(own, matrix);
                box = {std::min(box[0], p.x), std::min(box[1], p.y), std::min(box[2], p.z),
                       std::max(box[3], p.x), std::max(box[4], p.y), std::max(box[5], p.z)};
            }
        }
        return box;
    }
    // Pointwise compares number by number and also fails when the counts differ.
    static auto IsNear(const Numbers& numbers) { return testing::Pointwise(testing::FloatNear(1e-4f), numbers); }

    /// u and v at each corner; none for a face without values.
    static Numbers GetUVs(const C3DGeomObject& object, size_t face) {
        CUVWFaceList* faces;
        CUVWPointList* values;
        Numbers numbers;
        // The pointers are set only when the channel is found, so this has to come before they are
        // used.
        if (!object.GetChannels()->GetUVWChannelByIndex(0, faces, values) || !faces->IsValid(face)) return numbers;
        for (const int corner : faces->GetCorners(face))
            numbers.insert(numbers.end(), {values->ElementAt(corner)->u, values->ElementAt(corner)->v});
        return numbers;
    }
    /// The red of each corner; none without colours.
    std::vector<int> GetReds() const {
        CVCFaceList* faces;
        CVCPointList* values;
        std::vector<int> reds;
        if (!GetObject().GetChannels()->GetVCChannelByIndex(0, faces, values)) return reds;
        // Faces without values are skipped, so a position in the result does not tell the face's
        // number once one is missing.
        for (int face = 0; face < faces->GetSize(); face++)
            if (faces->IsValid(face))
                for (const int corner : faces->GetCorners(face)) reds.push_back(values->ElementAt(corner)->color.r);
        return reds;
    }

    // Null when the last read failed.
    CRef<C3DScene> scene;
};

// A count of zero or less gives an empty text.
inline std::string Repeat(const std::string& text, int count) {
    std::string all;
    while (count-- > 0) all += text;
    return all;
}
