/*
 * Sorts the written faces of an object by material id and stores them either as object groups in
 * the mesh data or as members of Maya shading groups. For the latter it first builds a shader
 * network for each material that has none yet, and remembers its group and file texture in
 * m_shadingGroups and m_textures, so that later objects reuse them. Then the mesh instance, or its
 * faces by groups, is connected to those sets, and the UV set of each texture is linked through a
 * chooser node. Face numbers here are those of the written mesh, not of the object.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "mayaconverter/conversion/MayaConverter.h"
#include "mayaconverter/conversion/TexturePlacement.h"
#include "platform/core/Lookup.h"

namespace {

// Maya's channels run from 0 to 1, so 192 becomes about 0.753; alpha is dropped.
MayaFloat3 FromColor(const CRGBColor& color) { return {color.r / 255.f, color.g / 255.f, color.b / 255.f}; }

// Joins ascending faces into ranges with both ends included: 0, 1, 2, 5 become (0, 2) and (5, 5).
// If `ranges` is not empty, its last range can grow too.
void AppendRanges(const std::vector<int>& faces, std::vector<MayaRange>& ranges) {
    for (const int face : faces) {
        // 1LL makes the sum wider than int, so that it cannot overflow after the largest face
        // number.
        if (ranges.empty() || ranges.back().second + 1LL != face) ranges.emplace_back(face, face);
        ranges.back().second = face;
    }
}

}

void CMayaConverter::AssignMaterials(const C3DGeomObject& object, CMayaNode& mesh) {
    if (!IsSet(MAYA_SHADING_GROUPS | MAYA_OBJECT_GROUPS)) return;
    std::map<unsigned, std::vector<int>> facesOfMaterial;
    // Counts up with each written face, because the mesh has no gaps where faces were left out: if
    // the object's faces 0, 2 and 3 are written, they are 0, 1 and 2 here. It also makes each list
    // ascend, as the ranges need.
    int written = 0;
    for (const int face : GetWrittenFaces(object))
        facesOfMaterial[object.GetFaceList()->GetMaterials()[size_t(face)]].push_back(written++);
    if (IsSet(MAYA_OBJECT_GROUPS)) {
        facesOfMaterial.erase(C3DFaceList::kNoMaterial);
        mesh.mesh->objectGroups = std::move(facesOfMaterial);
        return;
    }

    WriteMaterials(object);
    const size_t instance = m_graph.GetInstanceNumber(GetPath(mesh));
    // Collected once for all materials, since it scans the attributes of the mesh.
    CFaceGroups groups(mesh, instance);
    for (const auto& [material, faces] : facesOfMaterial) {
        CMayaNode* const group = GetValueOr(m_shadingGroups, material, nullptr);
        if (!group) continue;
        // Faces whose material has no shading group count here too. A mesh with one material and
        // some faces without any therefore has two entries and is assigned by faces, not as a
        // whole.
        if (facesOfMaterial.size() == 1) {
            AssignInstanceToSet(*group, mesh, instance);
        } else {
            // The instance must not remain a member of a set as a whole while its faces are
            // divided among several.
            m_graph.Disconnect(mesh, MayaElement("iog", instance));
            AssignFacesToSet(*group, mesh, groups, faces);
        }
        LinkTexture(object, mesh, material);
    }
}

void CMayaConverter::LinkTexture(const C3DGeomObject& object, CMayaNode& mesh, unsigned material) {
    CMayaNode* const texture = GetValueOr(m_textures, material, nullptr);
    if (!m_scene || !texture) return;
    // m_textures has entries just for materials with a diffuse map, which is what lets this line
    // use the map without a test.
    unsigned wanted = m_scene->GetMaterialByID(material)->GetDiffuseMaps()->GetChannelID();
    // A map without a channel of its own uses the one that the object sets for all.
    if (wanted == unsigned(-1)) wanted = object.GetGlobalUVWChannel();
    for (const auto& [uvSet, channel] : m_channelOfUVSet)
        if (channel == wanted) LinkUVSetToTexture(*texture, mesh, uvSet);
}

bool CMayaConverter::WriteMaterials(const C3DGeomObject& object) {
    if (!IsSet(MAYA_SHADING_GROUPS)) return true;
    if (!m_scene || !object.GetFaceList()) return false;
    const std::span<const uint32_t> ids = object.GetFaceList()->GetMaterials();
    for (const unsigned id : std::set(ids.begin(), ids.end())) {
        const C3DMaterial* const material = m_scene->GetMaterialByID(id);
        // Ids that the scene does not know are passed over, and a material that an earlier object
        // brought in keeps its network.
        if (!material || m_shadingGroups.contains(id)) continue;
        CString name = material->GetName();
        // CreateShader appends "SG" again, so "WallSG" gives the shader "Wall" and the group
        // "WallSG" rather than "WallSGSG". A name that is just "SG" stays, as nothing would be
        // left of it.
        if (name.GetLength() > 2 && name.Right(2) == L"SG") name = name.Left(name.GetLength() - 2); // that of its group
        CMayaNode& shader = CreateShader(name);
        const float transparency = material->GetTransparencyFactor();
        shader.SetColor("c", FromColor(GetSeenColor(*material)));
        shader.SetColor("ambc", FromColor(material->GetAmbientColor()));
        shader.SetColor("sc", FromColor(material->GetSpecularColor()));
        // The reverse of reading, where a cosine power is divided by 100: 0.2 is written as 20.
        shader.SetNumber("cp", material->GetSpecularFactor() * 100);
        shader.SetColor("it", {transparency, transparency, transparency});
        m_graph.Rename(shader, MakeMayaName(name, "Mat"));
        const CMaterialMap* const map = material->GetDiffuseMaps();
        if (CMayaNode* const texture = CreateFileTexture(map)) {
            m_graph.Connect(*texture, "oc", shader, "c");
            // A map without keys gets no placement node here; LinkUVSetToTexture makes one if a UV
            // set needs it.
            if (map->GetKeyNbr() > 0) WriteTexturePlacement(*map, CreatePlace2dTexture(*texture));
            m_textures[id] = texture;
        }
        m_shadingGroups[id] = FindShadingGroup(shader);
    }
    return true;
}

CMayaNode& CMayaConverter::CreateShader(const CString& name) {
    CMayaNode& shader = m_graph.Create("phong", ToUtf8(name));
    CMayaNode& group = m_graph.Create("shadingEngine", ToUtf8(name) + "SG");
    group.SetNumber("ro", 1); // renderable
    m_graph.Connect(shader, "oc", group, "ss");
    m_graph.Append(shader, "msg", m_graph.GetBuiltIn(":defaultShaderList1"), "s");
    m_graph.Append(group, "pa", m_graph.GetBuiltIn(":renderPartition"), "st");
    CMayaNode& info = m_graph.Create("materialInfo", "materialInfo"); // viewports find a group's textures by it
    m_graph.Connect(group, "msg", info, "sg");
    m_graph.Connect(shader, "msg", info, "m");
    return shader;
}

CMayaNode* CMayaConverter::FindShadingGroup(const CMayaNode& shader) const {
    // The shader also feeds the shader list and the materialInfo node, so the type of the target
    // decides.
    for (const auto& [plug, connection] : shader.outputs)
        if (connection->target->type == "shadingEngine") return connection->target;
    return nullptr;
}

CMayaNode* CMayaConverter::CreateFileTexture(const CMaterialMap* map) {
    if (!map) return nullptr;
    CMayaNode& texture = m_graph.Create("file", "map");
    texture.SetText("ftn", ToUtf8(WithSlashes(map->GetFileName())));
    m_graph.Append(texture, "msg", m_graph.GetBuiltIn(":defaultTextureList1"), "tx");
    return &texture;
}

CMayaNode& CMayaConverter::CreatePlace2dTexture(CMayaNode& texture) {
    // Output of the placement first, input of the file texture second; some of the names differ,
    // as "o" and "uv" do.
    constexpr std::pair<const char*, const char*> kPlugs[] = {
        {"o", "uv"},  {"ofs", "fs"}, {"vt1", "vt1"}, {"vt2", "vt2"}, {"vt3", "vt3"}, {"vc1", "vc1"},
        {"of", "of"}, {"s", "s"},    {"c", "c"},     {"tf", "tf"},   {"mv", "mv"},   {"mu", "mu"},
        {"wu", "wu"}, {"wv", "wv"},  {"n", "n"},     {"r", "ro"},    {"re", "re"}};
    CMayaNode& placement = m_graph.Create("place2dTexture", "place2dTexture");
    for (const auto& [from, to] : kPlugs) m_graph.Connect(placement, from, texture, to);
    return placement;
}

CMayaNode& CMayaConverter::LinkUVSetToTexture(CMayaNode& texture, CMayaNode& mesh, int uvSet) {
    constexpr std::pair<const char*, const char*> kPlugs[] = {
        {"ouv", "uv"}, {"ov1", "vt1"}, {"ov2", "vt2"}, {"ov3", "vt3"}, {"oc1", "vc1"}};
    // Builds the chain from mesh to chooser to placement to texture, and makes just the links that
    // are missing, so that several meshes can share one texture.
    CMayaNode& placement = texture.GetSource("uv") ? *texture.GetSource("uv") : CreatePlace2dTexture(texture);
    CMayaNode* chooser = placement.GetSource("uv");
    if (!chooser) {
        chooser = &m_graph.Create("uvChooser", "uvChooser");
        for (const auto& [from, to] : kPlugs) m_graph.Connect(*chooser, from, placement, to);
    }
    // arrayEnds gives the element after the last one in use, so the links of other meshes and UV
    // sets stay.
    m_graph.Connect(mesh, MayaElement("uvst", size_t(uvSet)) + ".uvsn", *chooser,
                    MayaElement("uvs", chooser->arrayEnds["uvs"]));
    return *chooser;
}

void CMayaConverter::AssignInstanceToSet(CMayaNode& set, CMayaNode& mesh, size_t instance) {
    m_graph.Disconnect(mesh, MayaElement("iog", instance));
    m_graph.Append(mesh, MayaElement("iog", instance), set, "dsm");
}

CMayaConverter::CFaceGroups::CFaceGroups(const CMayaNode& mesh, size_t instance)
    : array(MayaElement("iog", instance) + ".og") {
    // Looks at the face lists of this instance, such as "iog[0].og[3].gcl". From that one
    // `element` is "iog[0].og[3]", and `end` becomes at least 4.
    for (const auto& [plug, listed] : WithPrefix(mesh.attributes, array + '[')) {
        if (!plug.ends_with(".gcl")) continue;
        const std::string element = plug.substr(0, plug.rfind('.'));
        end = std::max(end, GetFirstIndex(element.substr(array.size())) + 1);
        if (const auto* output = FindValue(mesh.outputs, element)) bySet.emplace((*output)->target, element);
        // Just groups with a connected id are offered for reuse, because AssignFacesToSet follows
        // that connection without a test.
        if (mesh.GetSource(element + ".gid")) byFaces[listed.faces] = element;
    }
}

void CMayaConverter::AssignFacesToSet(CMayaNode& set, CMayaNode& mesh, size_t instance, const std::vector<int>& faces) {
    CFaceGroups groups(mesh, instance);
    AssignFacesToSet(set, mesh, groups, faces);
}

void CMayaConverter::AssignFacesToSet(CMayaNode& set, CMayaNode& mesh, CFaceGroups& groups,
                                      const std::vector<int>& faces) {
    std::vector<MayaRange> ranges;
    AppendRanges(faces, ranges);

    // A group of faces that the set has already takes them too; one of just these faces changes its set.
    if (const std::string* own = FindValue(groups.bySet, &set)) {
        const std::string plug = *own + ".gcl";
        const std::vector<MayaRange>& listed = mesh.Find(plug)->faces;
        // Copied before SetFaces replaces the list that `listed` refers to. The old ranges come
        // first and are not merged with the new ones.
        ranges.insert(ranges.begin(), listed.begin(), listed.end());
        return mesh.SetFaces(plug, ranges);
    }
    // The ranges must be equal one by one: a group listed as (0, 1), (2, 2) is not found for (0,
    // 2).
    std::string element = GetValueOr(groups.byFaces, ranges, "");
    if (element.empty()) {
        while (mesh.outputs.contains(MayaElement(groups.array, groups.end))) groups.end++;
        // The loop above also passes elements that have an output but no face list, which `end`
        // did not count. Raising `end` keeps the next group off this one.
        element = MayaElement(groups.array, groups.end++);
        CMayaNode& id = m_graph.Create("groupId", "groupId");
        id.SetNumber("ihi", 0);
        mesh.SetFaces(element + ".gcl", ranges);
        m_graph.Connect(id, "id", mesh, element + ".gid");
        // A mesh with an input takes its shape from there, so the group has to be in that stream
        // as well. The new node is put between the source and the mesh and carries the same id and
        // faces. `history` must be read before the last Connect gives the input its new source.
        if (const CMayaConnection* const history = mesh.GetInput("i")) {
            CMayaNode& parts = m_graph.Create("groupParts", "groupParts");
            parts.SetFaces("ic", ranges);
            parts.SetNumber("ihi", 0);
            m_graph.Connect(*history->source, history->sourcePlug, parts, "ig");
            m_graph.Connect(id, "id", parts, "gi");
            m_graph.Connect(parts, "og", mesh, "i");
        }
    }

    CMayaNode& id = *mesh.GetSource(element + ".gid");
    m_graph.Connect(set, "mwc", mesh, element + ".gco");
    // A reused group still hangs on its former set; both links are cut before the new ones are
    // made.
    m_graph.Disconnect(id, "msg");
    m_graph.Disconnect(mesh, element);
    // The id and the faces of a group must sit at the same index of the set. If "gn" ends at 2 and
    // "dsm" at 4, both go to 4.
    const size_t index = std::max(set.arrayEnds["gn"], set.arrayEnds["dsm"]);
    m_graph.Connect(id, "msg", set, MayaElement("gn", index));
    m_graph.Connect(mesh, element, set, MayaElement("dsm", index));
}
