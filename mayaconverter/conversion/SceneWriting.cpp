/*
 * Puts a scene into a Maya graph, either as new nodes with WriteScene or into the meshes it was
 * read from with UpdateScene. Both ways take the geometry from MakeGeometry, set it on the node
 * and end in WriteAttributes, which needs it there. New transforms are noted in m_transforms,
 * where the nodes below look up their parent, so parents have to be written first. A mesh that
 * can't be written or updated is logged, and the work goes on with the next.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "mayaconverter/conversion/MayaTexts.h"
#include "platform/core/Lookup.h"
#include "platform/core/Words.h"
#include "zortools/foundation/text/UserTexts.h"

// Maya names can't be empty or begin with a digit, so such names get the prefix: with "Obj", the
// name "2 wheels" becomes "Obj2_wheels" and an empty one "Obj".
std::string CMayaConverter::MakeMayaName(const CString& name, const char* prefix) {
    std::string text = ToUtf8(name);
    std::ranges::replace(text, ' ', '_');
    int64_t number = 0;
    return ParseLeadingNumber(text, number) || text.empty() ? prefix + text : text;
}

void CMayaConverter::WriteScene(C3DScene& scene) {
    m_scene = CRef<C3DScene>::Share(&scene);
    m_shadingGroups.clear();
    m_textures.clear();
    m_transforms.clear();
    for (const auto& [node, object] : WalkNodes(scene, OBJECT_GROUP | OBJECT_POLYGON)) {
        if (object->GetKindOf() == OBJECT_GROUP)
            WriteGroup(*node);
        else if (!WriteMeshNode(*node))
            m_log.AddLogInfo(IoLogInfo::warning, FormatString(kCannotWriteText, node->GetName()));
    }
    m_scene = {};
}

CMayaNode& CMayaConverter::CreateTransform(const C3DSceneNode& node, const char* prefix) {
    const C3DSceneNode* parent = node.GetScene() ? node.GetScene()->GetParent(&node) : nullptr;
    return m_graph.Create("transform", MakeMayaName(node.GetName(), prefix), GetValueOr(m_transforms, parent, nullptr));
}

void CMayaConverter::WriteGroup(const C3DSceneNode& node) {
    CMayaNode& transform = CreateTransform(node, "Group");
    m_transforms[&node] = &transform;
    transform.SetNumber("v", !node.IsFlagSet(NODE_HIDDEN));
}

bool CMayaConverter::WriteMeshNode(const C3DSceneNode& node) {
    const C3DGeomObject* const object = node.GetGeomObject();
    if (!object || !object->GetFaceList()) return false;
    CMayaNode& transform = CreateTransform(node, "Obj");
    CMayaNode* const mesh = CreateMesh(*object, transform);
    if (!mesh) return false;
    m_transforms[&node] = &transform;
    // A hidden mesh is read only if it is its transform that hides it, which would hide what is below, too.
    const bool hasNodesBelow = node.GetScene() && node.GetScene()->GetChildNode(&node);
    (hasNodesBelow ? *mesh : transform).SetNumber("v", !node.IsFlagSet(NODE_HIDDEN));
    return true;
}

CMayaNode* CMayaConverter::CreateMesh(const C3DGeomObject& object, CMayaNode& transform) {
    // The inverse takes the points of the object into the space of the new transform. A matrix
    // that has none, for example with a scale of zero, gives no mesh.
    const std::optional<CMayaMatrix> toMesh = GetMatrix(transform).GetInverse();
    std::optional<CMayaMesh> geometry = toMesh ? MakeGeometry(object, *toMesh) : std::nullopt;
    // Tested before the node is created, so a failure adds no mesh without geometry.
    if (!geometry) return nullptr;
    CMayaNode& mesh = m_graph.Create("mesh", transform.name + "Shape", &transform);
    mesh.SetMesh(std::move(*geometry));
    WriteAttributes(object, mesh);
    return &mesh;
}

void CMayaConverter::UpdateScene(C3DScene& scene) {
    m_scene = CRef<C3DScene>::Share(&scene);
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON)) {
        CString name;
        // ReadMeshNode and ReadTransform store this path through MakeNode. A node without it has
        // no counterpart to update and is passed over without a warning.
        if (!node->GetCustomData().GetString(kMayaDagPath, name)) continue;
        // Makes this instance the current one, so that GetMatrix and GetPath answer for it. If the
        // path is not found, there is no mesh and nothing is logged.
        SetDagPath(m_graph.Find(ToUtf8(name)));
        CMayaNode* const mesh = m_path.GetNode();
        if (mesh && !(mesh->type == "mesh" && UpdateMesh(*object, *mesh)))
            m_log.AddLogInfo(IoLogInfo::warning, FormatString(kCannotUpdateText, name));
    }
    m_path = {};
    m_scene = {};
}

bool CMayaConverter::UpdateMesh(const C3DGeomObject& object, CMayaNode& mesh) {
    const std::optional<CMayaMatrix> toMesh = GetMatrix(mesh).GetInverse();
    std::optional<CMayaMesh> geometry = toMesh ? MakeGeometry(object, *toMesh) : std::nullopt;
    // Nothing has been changed up to here, so a refused mesh stays as it was.
    if (!geometry || mesh.origin == CMayaNode::inReference) return false;

    // Textures are linked to UV sets by their index, so the sets stay, empty.
    for (const auto& [plug, value] : WithPrefix(mesh.attributes, "uvst["))
        if (plug.ends_with("].uvsn")) geometry->uvSets[int(GetFirstIndex(plug))].name = value.text;
    // These names come second and replace those from the attributes. They must be taken before
    // SetMesh puts the new geometry in place of the old. WriteUVSets then finds the sets by name
    // and fills them at the same index.
    if (mesh.hasNewMesh)
        for (const auto& [index, set] : mesh.mesh->uvSets) geometry->uvSets[index].name = set.name;
    mesh.SetMesh(std::move(*geometry));
    // Evaluate would otherwise go on returning the old geometry.
    m_evaluated.erase(&mesh);

    // A Maya mesh with connected history takes its shape from there and not from its stored data,
    // so the new geometry counts only once these links are gone.
    for (const char* history : {"i", "twl", "pt"}) m_graph.Disconnect(mesh, history, true);
    // Each instance has its own face sets, so the number is that of the current path.
    const std::string faceSets = MayaElement("iog", m_graph.GetInstanceNumber(GetPath(mesh))) + ".og";
    m_graph.Disconnect(mesh, faceSets, true); // they count on the old faces
    m_graph.Disconnect(mesh, "ciog", true);
    mesh.Erase(faceSets);
    WriteAttributes(object, mesh);
    return true;
}

void CMayaConverter::WriteAttributes(const C3DGeomObject& object, CMayaNode& mesh) {
    // Indexes noted for the previous mesh have to go, because WriteUVSets chooses the current set
    // from this map.
    m_channelOfUVSet.clear();
    WriteUVSets(object, mesh);
    WriteColorSets(object, mesh);
    WriteNormals(object, mesh);
    AssignMaterials(object, mesh);
    WriteSelectionFlags(object, mesh);
}
