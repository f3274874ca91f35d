#pragma once

#include "formats/common/Warnings.h"
#include "platform/skp/GeometryInput.h"

class C3DGeomObject;
class C3DMaterial;
class C3DScene;
class C3DSceneNode;
class CMaterialMap;
class CUVWChannel;

/// Makes a model of a prepared scene: components and groups, faces with the materials of both sides, and curves, all on
/// one layer. Nodes that hold the same place one definition.
class CSkpWriter {
public:
    CSkpWriter(const C3DScene& scene, CIoOptions& log) : m_scene(scene), m_log(log), m_warnings(log) {}

    /// False, with the reason in the log, when a part of the tree can't be written; the old file stays then.
    bool SaveModel(const CString& fileName);

private:
    /// What a material of the scene is for the object being written.
    struct Paint {
        skp::Index material = skp::kNone;
        const CUVWChannel* channel = nullptr;
    };

    /// What stands in a definition or in the model itself: the faces or the curve of an object, or another definition.
    struct Part {
        const C3DGeomObject* object = nullptr; // null for a definition
        skp::Index definition = skp::kNone;
        std::wstring name{};
        bool hidden = false;
        skp::Transformation transformation = skp::Placement().transformation;

        auto operator<=>(const Part&) const = default;
    };
    using Parts = std::vector<Part>;

    bool AddParts(const C3DSceneNode* parent, Parts& parts, int depth);
    bool AddDefinition(const C3DSceneNode& node, Part&& placement, Parts& parts, int depth);
    skp::Index GetDefinition(const C3DSceneNode& node, Parts&& parts);
    void WriteParts(const Parts& parts, skp::Entities& entities);
    void NamePlacements();
    void WriteObject(const Part& part, skp::CGeometryInput& input);
    void WriteFaces(const C3DGeomObject& object, std::span<const skp::Vector> points, bool hidden,
                    skp::CGeometryInput& input);
    void ReportLostChannels(const C3DGeomObject& object);
    const Paint& GetSUMaterial(unsigned id, const C3DGeomObject& object);
    skp::Index AddMaterial(skp::Material&& material);
    skp::Material MakeMaterial(const C3DMaterial& source);
    std::optional<skp::Texture> GetTexture(const C3DMaterial& material, const CMaterialMap& map);

    const C3DScene& m_scene;
    CIoOptions& m_log;
    CWarnings m_warnings;
    skp::Model m_model;
    std::map<std::pair<std::wstring, Parts>, skp::Index> m_definitions;    // by component and content
    std::map<unsigned, Paint> m_paints;                                    // by id, of one object
    std::map<std::wstring, skp::Index> m_materialOfName;                   // the first of that name
    std::map<unsigned, skp::Index> m_materials;                            // by id
    std::map<std::wstring, std::shared_ptr<const std::string>> m_pictures; // by name; null for those that can't be had
};
