/*
 * Writes a scene as a dotXSI file. Save reports what will be lost, fills an XsiScene with
 * materials and models, and passes it to the writer block by block. ToXsiModels builds the tree in
 * two passes: forward, it makes a model of each fitting node and picks its parent; backward, it
 * moves each model into that parent. The models get no transforms, which relies on the global
 * coordinates that SaveDefaultOptions forces.
 */
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/xsiport/XsiMeshExport.h"
#include "formats/xsiport/XsiPort.h"
#include "platform/core/WriterName.h"
#include "platform/dotxsi/XsiFile.h"

#include <unordered_map>

namespace {

XsiMaterial ToXsiMaterial(const C3DMaterial& material, const C3DScene& scene, const CString& fileName) {
    XsiPlainMaterial plain;
    GetTint(material, scene).GetColor4(plain.diffuse.data(), 255);
    // Replaces the fourth value from the tint, for the import reads opacity there.
    plain.diffuse[3] = GetOpacity(material);
    material.GetAmbientColor().Normalize(plain.ambient[0], plain.ambient[1], plain.ambient[2]);
    material.GetSpecularColor().Normalize(plain.specular[0], plain.specular[1], plain.specular[2]);
    plain.specularDecay = material.GetSpecularFactor() * kFullShininess;
    if (const CMaterialMap* map = material.GetDiffuseMaps())
        plain.texture = ToNarrowText(GetTextureName(scene, *map, fileName));
    return {ToUtf8(material.GetName()), plain, {}};
}

/// Nodes without a model leave their children to the top level, as do those that lie too deep. Nothing moves by that,
/// for all points are in the scene's space.
std::vector<XsiModel> ToXsiModels(const C3DScene& scene) {
    struct Entry {
        XsiModel model;
        const C3DSceneNode* parent;
        int depth;
    };
    std::unordered_map<const C3DSceneNode*, Entry> entries{{nullptr, {}}}; // null stands for the top level
    std::vector<const C3DSceneNode*> order;
    for (const auto& [node, object] : WalkNodes(scene)) {
        // A node that is passed over gets no entry, which is how its children come to find no
        // parent below.
        if (!(object->GetKindOf() & (OBJECT_POLYGON | OBJECT_PATCH | OBJECT_GROUP))) continue;
        XsiModel model;
        model.name = ToUtf8(node->GetName());
        model.isVisible = !node->IsFlagSet(NODE_HIDDEN);
        auto* mesh = ObjectAs<C3DGeomObject>(object);
        // A group gets an empty mesh rather than none.
        model.mesh = mesh ? ToXsiMesh(*mesh, model.name, scene) : XsiMesh();
        // Finds only parents that the walk has already met. A child of the top level has depth 1,
        // and a parent at kDeepestXsiModel takes no more children.
        auto parent = entries.find(scene.GetParent(node));
        if (parent == entries.end() || parent->second.depth == kDeepestXsiModel) parent = entries.find(nullptr);
        entries.emplace(node, Entry{std::move(model), parent->first, parent->second.depth + 1});
        order.push_back(node);
    }

    // From the last to the first, each model is complete when it goes to its parent.
    for (auto node = order.rbegin(); node != order.rend(); ++node) {
        Entry& entry = entries[*node];
        // Children arrive last first: A and B come in as B, A and are turned back here, before the
        // model is moved away.
        std::ranges::reverse(entry.model.children);
        entries[entry.parent].model.children.push_back(std::move(entry.model));
    }
    std::vector<XsiModel>& models = entries[nullptr].model.children;
    std::ranges::reverse(models);
    return std::move(models);
}

}

void XsiPort::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_swap = 0;
    // Global coordinates are what lets a node move to the top level without shifting. Unique names
    // matter because value lists are named after their model and face lists refer to materials by
    // name.
    options.m_forcedFlags =
        EXPORT_REMOVE_CURVES | EXPORT_GLOBAL_COORDINATES | EXPORT_UNIQUE_NAMES | EXPORT_GLOBAL_CHANNELS;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    options.m_objectNameRule = options.m_materialNameRule = NAME_RULE_IDENTIFIER;
}

bool XsiPort::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    SetScene(scene);
    ReportLostTextures(*scene, options);
    ReportIgnoredAlpha(*scene, options);
    XsiScene result;
    result.originator = WRITER_NAME;
    result.end = static_cast<float>(scene->GetTimeRange().GetLength());
    for (const C3DMaterial* material : GetMaterials(*scene))
        result.materials.push_back(ToXsiMaterial(*material, *scene, fileName));
    result.models = ToXsiModels(*scene);
    SaveBlocks(fileName, [&](const BlockSink& sink) { SaveXsiScene(result, sink); });
    return true;
}
