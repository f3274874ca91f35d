/*
 * Writes a scene to a document in two ways. ExportScene fills a new one with the materials, the
 * units and then the tree, depth first, as null, polygon, spline and instance objects. UpdateScene
 * patches a copy of the document that the scene came from: it finds the object of a mesh through
 * the pointer that the import left in the node's custom data, and writes only what differs.
 * IsSceneStored makes a similar comparison without writing. What an object's placement cannot
 * express is worked into the points instead.
 */
#include "formats/cinemaport/SceneExport.h"

#include "3dzor/scene/io/StoredMeshes.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/cinemaport/Conversions.h"
#include "formats/cinemaport/MaterialExport.h"
#include "formats/cinemaport/MeshExport.h"
#include "formats/cinemaport/PrimitiveImport.h"
#include "formats/common/WriterTools.h"
#include "platform/c4d/Object.h"

#include <unordered_set>

namespace cinema {
namespace {

constexpr int kDeepestObject = c4d::kDeepestChunk / 2 - 10; // two chunks a level, and room for tags

// Writes VISIBLE outright, because the import lets an object without a setting of its own take
// over a hidden parent's state.
void ExportVisibility(const C3DSceneNode& node, c4d::Node& object) {
    const c4d::Visibility visibility = node.IsFlagSet(NODE_HIDDEN) ? c4d::HIDDEN : c4d::VISIBLE;
    SetVisibility(object, visibility, visibility);
}

/// The node's mesh itself, or a moved copy.
CRef<C3DGeomObject> GetMovedMesh(const C3DSceneNode& node, const std::optional<CMatrix>& move) {
    // This is the scene's own mesh, so callers must only read the result.
    if (!move) return CRef<C3DGeomObject>::Share(node.GetGeomObject());
    CRef<C3DGeomObject> copy(ObjectAs<C3DGeomObject>(node.GetBaseObject()->Copy()));
    copy->SetScene(node.GetScene());
    copy->MatrixTransform(*move);
    return copy;
}

class CSceneExport {
public:
    CSceneExport(const C3DScene& scene, CinemaDocContext& context, CWarnings& warnings)
        : m_scene(scene), m_context(context), m_warnings(warnings) {}

    /// `shear` is what the parent's object could not take of its matrix.
    bool ExportChildren(const C3DSceneNode* parent, c4d::Node& parentObject, const c4d::Matrix& shear, int depth) {
        for (const C3DSceneNode* node = m_scene.GetChildNode(parent); node; node = m_scene.GetRightNode(node)) {
            // Tested per node, so a childless object at the deepest level still passes.
            if (depth > kDeepestObject) return false;
            // Other kinds of node are dropped when they are leaves. With children they become null
            // objects, so that the children keep their place in the tree.
            if (!node->IsGeomObject() && node->GetObjectKindOf() != OBJECT_GROUP && !m_scene.GetChildNode(node))
                continue;
            CMatrix local;
            node->GetNodeLocalTM(0, local);
            std::optional<c4d::Matrix> ownShear;
            // Splits the matrix into a placement that the object can hold and a rest. The rest
            // must not get lost: it goes into the points of this mesh and, as `shear`, into the
            // matrices of the children.
            const c4d::Placement placement = c4d::Placement::Of(shear * ToDocument(local), ownShear);
            c4d::Node& object = node->IsGeomObject()
                                    ? ExportGeometry(*node, parentObject, placement, ownShear)
                                    : AddObject(parentObject, c4d::TYPE_NULL, node->GetName(), placement);
            ExportVisibility(*node, object);
            if (!ExportChildren(node, object, ownShear.value_or(c4d::Matrix()), depth + 1)) return false;
            object.Pack();
        }
        return true;
    }

private:
    c4d::Node& ExportGeometry(const C3DSceneNode& node, c4d::Node& parent, const c4d::Placement& placement,
                              const std::optional<c4d::Matrix>& shear) {
        // An instance shows its target unsheared, with the target's children, and only if that is visible.
        CTarget& target = m_targetOfObject[node.GetBaseObject()];
        // The first node with a given base object is written in full, and later ones link to it if
        // they can.
        if (target.object && !shear && (node.IsFlagSet(NODE_HIDDEN) || !target.isHidden)) {
            c4d::Node& instance = AddObject(parent, c4d::TYPE_INSTANCE, node.GetName(), placement);
            instance.Set(c4d::INSTANCE_LINK, target.object->MakeLink());
            return instance;
        }
        const bool isCurve = node.GetObjectKindOf() == OBJECT_CURVE;
        c4d::Node& object =
            AddObject(parent, isCurve ? c4d::TYPE_SPLINE : c4d::TYPE_POLYGON, node.GetName(), placement);
        const CRef<C3DGeomObject> mesh = GetMovedMesh(node, shear ? std::optional(ToScene(*shear)) : std::nullopt);
        if (isCurve)
            ExportSpline(*mesh, object);
        else
            ExportMesh(m_scene, *mesh, object, m_context, m_warnings);
        // A later full export replaces the target. If three nodes share a mesh and the first is
        // hidden, a visible second one is written in full and then serves the third as its target.
        if (!shear && !m_scene.GetChildNode(&node)) target = {&object, node.IsFlagSet(NODE_HIDDEN)};
        return object;
    }

    const C3DScene& m_scene;
    CinemaDocContext& m_context;
    CWarnings& m_warnings;
    struct CTarget {
        c4d::Node* object = nullptr;
        bool isHidden = false;
    };
    // Points into the document, so its objects must keep their addresses until the export is done.
    std::unordered_map<const C3DBaseObject*, CTarget> m_targetOfObject;
};

void ExportUnits(const C3DScene& scene, c4d::Document& document) {
    // The division undoes the multiplication in the import's ImportUnits, so a scale that is read
    // and written again means the same size.
    document.SetUnitScale(
        {scene.GetScaleFactor() / C3DScene::GetUnitFactor(scene.GetUnit()), ToDocumentUnit(scene.GetUnit())});
}

/// The object keeps its matrix. Where the node has got another one since, as by a change to global coordinates, this is
/// the difference, which the points must take.
std::optional<CMatrix> GetMoveToObject(const C3DSceneNode& node, const c4d::Node& object) {
    // Relative to the column's length: one of length 1000 may be off by 0.01, one of length 0 not
    // at all.
    constexpr double kRoundingError = 1e-5;
    const CMatrix ofObject = ToScene(GetWorldMatrix(object));
    CMatrix ofNode, toObject;
    node.GetNodeTM(0, ofNode);
    bool isSame = true;
    for (int i = 0; i < 4; i++)
        isSame &=
            Distance(ofNode.GetColumn(i), ofObject.GetColumn(i)) <= kRoundingError * ofObject.GetColumn(i).Length();
    // An object matrix that is not finite or has no inverse allows no difference to be worked out,
    // so the points then stay as they are.
    if (isSame || !IsFinite(ofObject) || !ofObject.GetInverse(toObject)) return {};
    // From the node's space to the world, then into the object's space.
    return toObject * ofNode;
}

}

bool ExportScene(const C3DScene& scene, const CString& fileName, CinemaDocContext& context, CWarnings& warnings) {
    for (const C3DMaterial* material : GetMaterials(scene)) {
        ExportMaterial(scene, *material, fileName, context);
        // ExportMaterial must have entered the material under its ID by now, as at() throws for a
        // missing one.
        context.materialOfId.at(material->GetMaterialID())->Pack();
    }
    ExportUnits(scene, *context.document);
    return CSceneExport(scene, context, warnings).ExportChildren(nullptr, context.document->GetRoot(), {}, 0);
}

bool IsSceneStored(const C3DScene& scene, const CinemaDocContext& context) {
    for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH)) {
        // The second value is the hidden state noted at the end of the import, so a node whose
        // flag differs has been changed since.
        const auto source = context.sourceObjects.find(node->GetCustomData().GetPtr(kSourceObjectKey));
        if (source == context.sourceObjects.end() || node->IsFlagSet(NODE_HIDDEN) != source->second ||
            !IsStoredMesh(*mesh) || GetMoveToObject(*node, *static_cast<const c4d::Node*>(source->first)))
            return false;
    }
    return true;
}

bool UpdateScene(const C3DScene& scene, CinemaDocContext& context, CWarnings& warnings) {
    std::unordered_set<const void*> done;
    bool isChanged = false;
    for (const auto& [node, mesh] : WalkGeometry(scene)) {
        void* pointer = node->GetCustomData().GetPtr(kSourceObjectKey);
        const auto source = context.sourceObjects.find(pointer);
        // An object can take one mesh only. The first node that names it wins, and further ones
        // are reported like meshes without a source.
        if (source == context.sourceObjects.end() || !done.insert(pointer).second) {
            warnings.List(TEXT_NOT_IN_DOCUMENT, node->GetName());
            continue;
        }
        // The custom data points to the original document, and copyOfNode leads from there to the
        // object that may be changed.
        c4d::Node& object = *context.copyOfNode.at(static_cast<const c4d::Node*>(pointer));
        // An object without a name stays so, whatever its node is called.
        if (const CString name = object.GetName(); !name.IsEmpty() && name != node->GetName()) {
            object.SetName(node->GetName());
            isChanged = true;
        }
        if (node->IsFlagSet(NODE_HIDDEN) != source->second) {
            ExportVisibility(*node, object);
            isChanged = true;
        }
        if (object.GetType() != c4d::TYPE_POLYGON && !c4d::IsPrimitive(object.GetType())) continue; // instance, spline
        const std::optional<CMatrix> move = GetMoveToObject(*node, object);
        if (!move && IsStoredMesh(*mesh) && HasStoredSmoothAngle(*mesh)) continue;
        isChanged = true;
        if (c4d::IsPrimitive(object.GetType())) {
            // Has to come before MakePolygonObject, since it goes by the primitive's type and
            // parameters.
            warnings.List(IsRicherThanBuilt(object) ? TEXT_DETAIL_LOST : TEXT_NOW_POLYGONS, GetLabel(object));
            MakePolygonObject(object);
        }
        ExportMesh(scene, *GetMovedMesh(*node, move), object, context, warnings);
    }
    return isChanged;
}

}
