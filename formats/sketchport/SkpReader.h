#pragma once

#include "formats/sketchport/SkpFaces.h"
#include "formats/sketchport/SkpInheritanceManager.h"
#include "formats/sketchport/SkpMaterials.h"
#include "platform/core/Numbers.h"

class C3DBaseObject;
class C3DSceneNode;

/// Among the data of a node that a component or group became: the name of the component, empty for a group. From it
/// the writer knows what to make of the node.
constexpr uint32_t kComponentName = "SKCN"_4cc;

/// Makes the nodes of a scene from the components, groups, faces and curves of a model.
class CSkpReader {
public:
    /// The size of the file limits how much its components may make by standing in one another.
    CSkpReader(const skp::Model& model, C3DScene& scene, CSkpMaterials& materials, CWarnings& warnings,
               size_t fileSize);

    /// Stops early when the thread is asked to. Counts what is left out in the warnings.
    void ReadModel();

private:
    /// What is worked out once for entities, however often they are shown.
    struct Content {
        std::vector<std::vector<skp::Index>> shownCurves, hiddenCurves; // as vertices
        std::vector<skp::Index> shownFaces, hiddenFaces;
    };
    /// The same faces make the same mesh, if they inherit the same material, and the same vertices the same curve.
    struct _SkpInstanceInfo {
        const std::vector<skp::Index>* elements;
        skp::Index material;
        auto operator<=>(const _SkpInstanceInfo&) const = default;
    };

    void ReadEntities(const skp::Entities& entities, C3DSceneNode* parent);
    void ReadPlacement(const skp::Placement& placement, C3DSceneNode* parent);
    void ReadFaces(const std::vector<skp::Index>& faces, C3DSceneNode* parent, bool hidden);
    void ReadCurve(const std::vector<skp::Index>& vertices, C3DSceneNode* parent, bool hidden);
    C3DSceneNode* CollapseNode(C3DSceneNode* parent, C3DSceneNode* node);
    C3DSceneNode* AddNode(C3DSceneNode* parent, C3DBaseObject* object);
    const Content& GetContent(const skp::Entities& entities);
    bool Spend(size_t corners);
    bool MustStop() const;

    const skp::Model& m_model;
    C3DScene& m_scene;
    CSkpMaterials& m_materials;
    CWarnings& m_warnings;
    CSkpInheritanceManager m_inheritance;
    std::map<_SkpInstanceInfo, C3DBaseObject*> m_instances; // the scene owns them
    std::map<const skp::Entities*, Content> m_contents;
    int64_t m_room; // in corners; negative when something didn't fit
    size_t m_stepsForHoles;
};
