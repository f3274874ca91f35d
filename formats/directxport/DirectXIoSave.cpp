/*
 * Writes a scene as a DirectX file. CSceneWriter walks the tree in its constructor and fills an
 * XScene, which Save then passes to SaveXScene. Materials are numbered when a face first uses
 * them, so those that no written face shows stay out, and they get their final names only after
 * the walk. Texture coordinates and colours are brought down to one value for each point, while
 * normals keep corners of their own. What doesn't fit is noted in the options.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/NodeNames.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/directxport/DirectXIo.h"
#include "platform/core/Words.h"
#include "platform/xfile/XFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <ranges>
#include <unordered_map>

namespace {

XColor ToXColor(const CRGBColor& color) {
    XColor result;
    color.GetColor4(result.data(), 255);
    return result;
}

// The name stays empty here; AddFaces sets it, and the constructor of CSceneWriter makes it an
// identifier.
XMaterial ToXMaterial(const C3DMaterial& material, const C3DScene& scene, const CString& fileName) {
    XMaterial result;
    result.diffuse = ToXColor(GetTint(material, scene));
    // The fourth value is the opacity, whatever alpha the tint had.
    result.diffuse[3] = GetOpacity(material);
    material.GetSpecularColor().Normalize(result.specular[0], result.specular[1], result.specular[2]);
    result.power = material.GetSpecularFactor() * kFullShininess;
    if (const CMaterialMap* map = material.GetDiffuseMaps())
        result.texture = ToNarrowText(GetTextureName(scene, *map, fileName));
    return result;
}

// Leaves only ASCII letters, digits and underscores, with no digit in front: "2 a" becomes "_2_a",
// and an empty name "_". Different names can become equal by this, so they are made unique
// afterwards.
CString ToIdentifier(CString name) {
    const auto isForbidden = [](wchar_t c) {
        // The range is checked before the cast, which keeps just the low byte: 0x141 would pass as
        // 0x41, the letter A.
        return c >= 0x80 || !(IsAsciiLetter(char(c)) || IsAsciiDigit(char(c)) || c == L'_');
    };
    std::ranges::replace_if(name.Str(), isForbidden, L'_');
    return name.IsEmpty() || IsAsciiDigit(char(name[0])) ? L'_' + name : name;
}

// Keeps references to the scene and the options, which must outlive it. The result is complete
// once the constructor returns.
class CSceneWriter {
public:
    CSceneWriter(const C3DScene& scene, CSceneExportOptions& options);

    const XScene& GetResult() const { return m_result; }

private:
    void AddNodes(const C3DSceneNode* parent, std::vector<XFrame>& frames, int depth = 0);
    XMesh MakeMesh(C3DGeomObject& object);
    void AddFaces(XMesh& mesh, const C3DGeomObject& object);
    void AddNormals(XMesh& mesh, C3DGeomObject& object) const;
    void AddChannels(XMesh& mesh, const C3DGeomObject& object) const;
    std::vector<XColor> GetMaterialColors(const XMesh& mesh) const;

    const C3DScene& m_scene;
    CSceneExportOptions& m_options;
    std::unordered_map<const C3DSceneNode*, CString> m_nodeNames;
    // Leads from the scene's id to the place in m_result.materials.
    std::unordered_map<uint32_t, uint32_t> m_materials; // by id
    XScene m_result;
};

CSceneWriter::CSceneWriter(const C3DScene& scene, CSceneExportOptions& options) : m_scene(scene), m_options(options) {
    // The order matters here: AddNodes looks up the node names, and the materials are known only
    // after it. The words of the format itself are entered first, so that no name equals one of
    // them.
    CHashTable<CString> used; // by frames and materials alike
    for (const wchar_t* type : {L"Frame", L"Mesh", L"Material"}) used.Insert(type);
    const auto toIdentifier = [&](const CString& name) {
        // Only characters beyond ASCII are noted as a loss; a space or a dot is replaced without a
        // note.
        if (std::ranges::any_of(name.Str(), [](wchar_t c) { return c >= 0x80; }))
            m_options.m_losses.Note(ELoss::OfNames, name);
        return ToIdentifier(name);
    };
    m_nodeNames = GetUniqueNodeNames(
        scene, used, [&](const C3DSceneNode& node) { return toIdentifier(node.GetName()); }, 0, true);
    AddNodes(nullptr, m_result.frames);
    std::vector<CString> names;
    for (const XMaterial& material : m_result.materials) names.push_back(toIdentifier(FromUtf8(material.name)));
    names = GetUniqueNames(used, std::move(names), 0, true);
    for (size_t i = 0; i < names.size(); i++) m_result.materials[i].name = ToUtf8(names[i]);
}

/// Nodes that are neither meshes nor groups leave their place to those below them, as do those that lie too deep.
/// Nothing moves by that, for all points are in the scene's space.
void CSceneWriter::AddNodes(const C3DSceneNode* parent, std::vector<XFrame>& frames, int depth) {
    // Below this depth children go into the list that their parent goes into, so a node at depth
    // 200 ends up beside its children instead of around them.
    constexpr int kDeepest = 200; // readers allow some more, for the blocks within a mesh
    for (const C3DSceneNode* node = m_scene.GetChildNode(parent); node; node = m_scene.GetRightNode(node)) {
        const unsigned kind = node->GetObjectKindOf();
        if (!(kind & (OBJECT_POLYGON | OBJECT_PATCH | OBJECT_GROUP))) {
            AddNodes(node, frames, depth);
            continue;
        }
        // The frame gets no matrix, so the points must already be in the scene's space;
        // EXPORT_GLOBAL_COORDINATES is forced for that.
        XFrame frame{ToUtf8(m_nodeNames.at(node)), {}, {}};
        if (C3DGeomObject* mesh = node->GetGeomObject(); mesh && mesh->GetFaceNbr() > 0) frame.mesh = MakeMesh(*mesh);
        AddNodes(node, depth < kDeepest ? frame.children : frames, depth + 1);
        // Frames with neither points nor children are dropped. As this happens after the
        // recursion, a branch of empty groups vanishes as a whole, and a scene of nothing else
        // leaves no frames, which Save checks.
        if (!frame.mesh.points.empty() || !frame.children.empty()) frames.push_back(std::move(frame));
    }
}

// The faces come before the channels, because GetMaterialColors needs the corners and material
// numbers that AddFaces fills in.
XMesh CSceneWriter::MakeMesh(C3DGeomObject& object) {
    XMesh mesh;
    for (const C3DTPoint<float>& p : object.GetPointList()->GetPoints()) mesh.points.push_back({p.x, p.y, p.z});
    AddFaces(mesh, object);
    AddNormals(mesh, object);
    AddChannels(mesh, object);
    return mesh;
}

void CSceneWriter::AddFaces(XMesh& mesh, const C3DGeomObject& object) {
    const C3DFaceList& faces = *object.GetFaceList();
    for (const size_t face : WalkValidFaces(faces)) {
        const std::span<const int> corners = faces.GetCorners(face);
        mesh.sizes.push_back(static_cast<uint32_t>(corners.size()));
        // Corners are reversed for the left-handed file: 0, 1, 2 is written as 2, 1, 0. AddNormals
        // must reverse its own likewise and walk the same faces, since both lists are matched by
        // place.
        mesh.corners.insert(mesh.corners.end(), corners.rbegin(), corners.rend());
        const uint32_t id = faces.GetMaterials()[face];
        // The size of the table before the push is the number of the new material. Faces with the
        // ids 7, 3, 7 get 0, 1, 0.
        const auto [number, isNew] = m_materials.try_emplace(id, uint32_t(m_result.materials.size()));
        mesh.attributes.push_back(number->second);
        if (!isNew) continue;
        // An id that the scene doesn't know gets an entry with default values, so that each
        // attribute has a material to point to.
        const C3DMaterial defaults, *own = m_scene.GetMaterialByID(id);
        const C3DMaterial& material = own ? *own : defaults;
        m_result.materials.push_back(ToXMaterial(material, m_scene, m_options.m_fileName));
        m_result.materials.back().name =
            ToUtf8(material.GetName().IsEmpty() ? LoadStringW(TEXT_DEFAULT_MATERIAL) : material.GetName());
    }
}

/// The colours of the materials, at the last face of each point.
std::vector<XColor> CSceneWriter::GetMaterialColors(const XMesh& mesh) const {
    // Points that no face uses stay white.
    std::vector<XColor> colors(mesh.points.size(), {1, 1, 1, 1});
    auto corner = mesh.corners.begin();
    for (size_t face = 0; face < mesh.sizes.size(); face++)
        for (uint32_t i = 0; i < mesh.sizes[face]; i++)
            colors[size_t(*corner++)] = m_result.materials[mesh.attributes[face]].diffuse;
    return colors;
}

/// Each point takes the value of the last corner there that has one.
template <class Value>
std::vector<Value> GetPointValues(const C3DGeomObject& object, const CChannel& channel, std::vector<Value> values,
                                  auto getValue) {
    // `values` comes in with what points keep when no corner gives them one. The result is ordered
    // by point, so the corners needn't be reversed here. If two faces give point 5 different
    // values, the later face wins.
    const CFaceList &mesh = *object.GetFaceList(), &faces = *channel.GetFaceList();
    for (const size_t face : WalkValidFaces(mesh)) {
        if (!faces.IsValid(face)) continue;
        const std::span<const int> points = mesh.GetCorners(face), corners = faces.GetCorners(face);
        for (size_t i = 0; i < std::min(points.size(), corners.size()); i++)
            values[size_t(points[i])] = getValue(channel.GetPointList()->ElementAt(corners[i]));
    }
    return values;
}

/// The format wants a normal at every corner, so missing ones are computed.
void CSceneWriter::AddNormals(XMesh& mesh, C3DGeomObject& object) const {
    if (HasGivenUpNormals(m_scene)) return;
    // A mesh with neither normals of its own nor a smoothing angle is written without any.
    if (!object.GetChannels()->GetSpecNormalChannel() && !HasSmoothAngle(object, m_scene)) return;
    const CRef<CSpecNormalChannel> normals = GetNormalsOfExchangedAxes(object, m_scene);
    for (const C3DTVector<float>& n : normals->GetNormalVectorList()->GetPoints())
        mesh.normals.push_back({n.x, n.y, n.z});
    for (const size_t face : WalkValidFaces(*object.GetFaceList())) {
        const std::span<const int> corners = normals->GetNormalFaceList()->GetCorners(face);
        mesh.normalCorners.insert(mesh.normalCorners.end(), corners.rbegin(), corners.rend());
    }
}

void CSceneWriter::AddChannels(XMesh& mesh, const C3DGeomObject& object) const {
    const auto getCoordinate = [](const CPt* value) {
        return XVector{static_cast<const CUVWPoint*>(value)->u, static_cast<const CUVWPoint*>(value)->v, 0};
    };
    const auto getColor = [](const CPt* value) { return ToXColor(static_cast<const CVCPoint*>(value)->color); };
    const CDependentChannels& channels = *object.GetChannels();
    const std::vector<const CChannel*> textureSets = GetTextureChannels(object);
    // Further sets are dropped from the end, and GetTextureChannels puts that of the whole object
    // first, so this one is kept.
    for (const CChannel* channel : textureSets | std::views::take(XMesh::kMostTextureSets))
        mesh.textureSets.push_back(
            {2, GetPointValues(object, *channel, std::vector<XVector>(mesh.points.size()), getCoordinate)});
    if (const CChannel* channel = channels.GetChannelByIndex(0, CHANNEL_VC, true))
        mesh.colors = GetPointValues(object, *channel, GetMaterialColors(mesh), getColor);

    unsigned lost = 0;
    if (textureSets.size() > XMesh::kMostTextureSets) lost |= CHANNEL_UVW;
    if (channels.GetChannelsNumber(CHANNEL_VC, true) > 1) lost |= CHANNEL_VC;
    ReportLostChannels(object, lost, m_options);
}

}

// GetPointValues has room for one value at each point, so corners that differ at a seam lose
// theirs unless the points there are separated beforehand. That flag is only a default, while the
// forced ones are set apart from it.
void CDirectXIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_swap = SWAP_YZ;
    options.m_forcedFlags = EXPORT_REMOVE_CURVES | EXPORT_GLOBAL_COORDINATES | EXPORT_TRIANGULATE |
                            EXPORT_GLOBAL_CHANNELS | EXPORT_UNIQUE_NAMES;
    options.m_defaultFlags = EXPORT_GENERATE_UV | EXPORT_DISCONNECT_SEAMS;
    options.m_cannotHide = true;
}

bool CDirectXIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    SetScene(scene);
    ReportLostTextures(*scene, options);
    ReportIgnoredAlpha(*scene, options);
    // The whole scene is converted before SaveBlocks gets the file name, so a scene without meshes
    // fails ahead of any writing.
    const CSceneWriter writer(*scene, options);
    if (writer.GetResult().frames.empty()) return Fail(IO_NOTHING_TO_SAVE, options);
    SaveBlocks(fileName, [&](const BlockSink& sink) { SaveXScene(writer.GetResult(), sink); });
    return true;
}
