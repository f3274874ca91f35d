/*
 * Gives the faces of an object their material ids, either straight from the object groups of the
 * evaluated mesh or from the shading sets that the mesh instance belongs to. In the second case
 * the surface shader of a set becomes a scene material with colours, highlight, transparency and
 * at most one diffuse map. Finished materials stay in m_materials, so meshes that share a set and
 * a texture channel share the material too. The channel is looked up in m_channelOfUVSet, which
 * has to describe the present mesh before its materials are read.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "mayaconverter/conversion/TexturePlacement.h"
#include "platform/core/Lookup.h"

namespace {

CRGBColor ToColor(const MayaVector& color) { return {float(color[0]), float(color[1]), float(color[2]), 255.f}; }

}

bool CMayaConverter::ReadMaterials(CMayaNode& mesh, C3DGeomObject& object) {
    if (!IsSet(MAYA_SHADING_GROUPS | MAYA_OBJECT_GROUPS)) return true;
    const Readable* const readable = Evaluate(mesh);
    if (!readable || !object.GetFaceList()) return false;
    const std::span<uint32_t> materials = object.GetFaceList()->GetMaterials();
    // The cast turns a negative face into a huge number, so the one comparison rejects indices at
    // both ends.
    const auto assign = [&](const std::vector<int>& faces, unsigned id) {
        for (const int face : faces)
            if (size_t(face) < materials.size()) materials[size_t(face)] = id;
    };
    if (IsSet(MAYA_OBJECT_GROUPS)) {
        for (const auto& [id, faces] : readable->shape.mesh.objectGroups) assign(faces, id);
        return true;
    }
    if (!m_scene) return false;
    std::map<const CMayaNode*, C3DMaterial*> made;
    for (const auto& [set, faces] :
         GetMayaSets(m_graph, mesh, readable->shape, m_graph.GetInstanceNumber(GetPath(mesh)))) {
        if (faces.empty()) continue;
        // A null result is kept as well, so a set without a usable shader is tried once for this
        // mesh, and its faces keep the ids they had.
        const auto [place, isNew] = made.try_emplace(set);
        if (isNew) place->second = ReadMaterial(*set, mesh);
        if (place->second) assign(faces, place->second->GetMaterialID());
    }
    return true;
}

C3DMaterial* CMayaConverter::ReadMaterial(const CMayaNode& set, const CMayaNode& mesh) {
    const CMayaNode* const shader = GetMayaSurfaceShader(m_graph, set);
    if (!shader) return nullptr;
    const std::optional<CMayaLambert> lambert = GetMayaLambert(*shader);
    if (!lambert) return m_graph.NoteLoss(MayaLoss::shader, shader->GetName()), nullptr;
    const CMayaNode* const texture = FindMayaColorTexture(m_graph, *shader);
    const int uvSet = texture ? GetMayaUVSetOfTexture(m_graph, *texture, mesh) : -1;
    // A UV set that is not in the map gives unsigned(-1). Because the channel is part of the key,
    // one set used by two meshes whose UV sets lie in channels 1 and 2 becomes two materials.
    const unsigned channel = GetValueOr(m_channelOfUVSet, uvSet, unsigned(-1));
    C3DMaterial*& material = m_materials[{&set, channel}];
    if (material) return material;
    const std::string file = texture ? texture->GetText("ftn") : "";
    constexpr uint64_t kMaterialWeight = 100;
    m_graph.budget.Spend(kMaterialWeight + set.name.size() + file.size());
    material = m_scene->CreateNewMaterial();
    if (!material) return nullptr;

    material->SetName(FromNarrowText(set.GetName()));
    material->SetAmbientColor(0, ToColor(lambert->ambient));
    // A colour that comes from elsewhere is left black.
    const auto isConnected = [&](const char* plug) { return shader->GetInput(plug) != nullptr; };
    // Black counts as unseen just when something is connected as well; a shader that is plainly
    // black stays black.
    const bool isUnseen = lambert->color == MayaVector{} && std::ranges::any_of(kMayaColorPlugs, isConnected);
    material->SetDiffuseColor(0, isUnseen ? CRGBColor(192, 192, 192) : ToColor(lambert->color));
    material->SetSpecularColor(0, ToColor(lambert->specular.value_or(MayaVector{})));
    // An eccentricity of 0.3 gives 100 - 29.4 = 70.6 and so a factor of 0.706; a cosine power of
    // 20 gives 0.2.
    const double power = lambert->eccentricity ? 100 - *lambert->eccentricity * 98 : lambert->cosinePower.value_or(0);
    material->SetSpecularFactor(0, float(power / 100));
    // The scene has one factor for the three channels, so (0.2, 0.4, 0.6) becomes their mean, 0.4.
    const auto [r, g, b] = lambert->transparency;
    material->SetTransparencyFactor(0, float((r + g + b) / 3));
    if (texture) {
        material->SetFlag(MATERIAL_UNTINTED);
        CMaterialMap* const map = material->AddMaterialMap(FromNarrowText(file), channel, MAP_DIFFUSE, PROJECTION_UV);
        if (const CMayaNode* const placement = texture->GetSource("uv"); map && placement)
            ReadTexturePlacement(*placement, *map);
    }
    return material;
}
