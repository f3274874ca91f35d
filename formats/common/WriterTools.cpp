/*
 * Helps writers of formats that hold less than a scene does. One part chooses what to write: the
 * material, texture channel, colors and normals that stand for an object when the file has room
 * for one of each. The other part walks the scene and notes in the export options what the file
 * will lose, where possible only if it would be seen. Small functions for text and numbers
 * complete it.
 */
#include "formats/common/WriterTools.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/TextureFiles.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <set>

std::vector<const C3DMaterial*> GetMaterials(const C3DScene& scene) {
    std::vector<const C3DMaterial*> materials;
    for (const C3DMaterial* material : WalkMaterials(scene)) materials.push_back(material);
    return materials;
}

const C3DMaterial* GetMaterialOrDefault(const C3DScene& scene, uint32_t id) {
    const C3DMaterial* material = scene.GetMaterialByID(id);
    return material ? material : scene.GetMaterialByID(0);
}

// A material without maps passes as well.
bool HasOneTextureChannel(const C3DMaterial* material) {
    const CMaterialMap* first = nullptr;
    for (const CMaterialMap* map : WalkMaps(*material)) {
        if (!first) first = map;
        if (map->GetChannelID() != first->GetChannelID()) return false;
    }
    return true;
}

// The object's global channel wins over the one that the map asks for, and the first channel is
// the last resort. The result is null when there is none at all; a null map merely skips the
// second step.
const CUVWChannel* GetTextureChannel(const C3DGeomObject& object, const CMaterialMap* map) {
    const CChannel* channel = object.GetChannelByID(object.GetGlobalUVWChannel(), CHANNEL_UVW);
    if (!channel && map) channel = object.GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
    if (!channel) channel = object.GetChannelByIndex(0, CHANNEL_UVW);
    return static_cast<const CUVWChannel*>(channel);
}

std::vector<const CChannel*> GetTextureChannels(const C3DGeomObject& object) {
    std::vector<const CChannel*> channels;
    // The number of channels found so far is the next index, until there is no channel for it.
    while (const CChannel* channel = object.GetChannels()->GetChannelByIndex(int(channels.size()), CHANNEL_UVW, true))
        channels.push_back(channel);
    std::ranges::stable_partition(
        channels, [&](const CChannel* channel) { return channel->GetChannelID() == object.GetGlobalUVWChannel(); });
    return channels;
}

const CVCChannel* GetColorChannel(const C3DGeomObject& object) {
    float factor;
    // The call demands `factor`, which isn't used here.
    const CChannel* channel = object.GetChannelByID(object.GetGlobalVCChannel(factor), CHANNEL_VC);
    if (!channel) channel = object.GetChannelByIndex(0, CHANNEL_VC);
    return static_cast<const CVCChannel*>(channel);
}

std::vector<CRGBColor> GetPointColors(C3DGeomObject& object, const C3DScene& scene) {
    // This comes before the points are counted and the faces read, as it may change both.
    object.DisconnectBorderFaces(CHANNEL_VC);
    const C3DFaceList& mesh = *object.GetFaceList();
    std::vector<CRGBColor> colors(size_t(object.GetPointNbr()), {255, 255, 255});
    // One entry for each material, so that the tint, which has to look for the texture's file, is
    // worked out once.
    std::map<uint32_t, CRGBColor> ofMaterials;
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++) {
        const C3DMaterial* const material = scene.GetMaterialByID(mesh.GetMaterials()[face]);
        if (!material) continue;
        const auto [color, isNew] = ofMaterials.try_emplace(material->GetMaterialID(), material->GetDiffuseColor());
        if (isNew && material->IsFlagSet(MATERIAL_UNTINTED) && material->GetDiffuseMaps())
            color->second = GetTint(*material, scene); // textures are multiplied by it
        for (const int point : mesh.GetCorners(face)) colors[size_t(point)] = color->second;
    }

    const CVCChannel* const channel = GetColorChannel(object);
    if (!channel) return colors;
    const CVCFaceList& faces = *channel->GetVCFaceList();
    const std::span<const CVCPoint> values = channel->GetVCPointList()->GetPoints();
    // Going backwards lets the first corner of the first face win where several share a point.
    // Points of faces without colors keep that of their material.
    for (size_t face = size_t(mesh.GetSize()); face-- > 0;) {
        if (!mesh.IsValid(face) || !faces.IsValid(face)) continue;
        const std::span<const int> points = mesh.GetCorners(face), corners = faces.GetCorners(face);
        for (size_t i = points.size(); i-- > 0;) colors[size_t(points[i])] = values[size_t(corners[i])].color;
    }
    return colors;
}

bool HasPointColors(const C3DScene& scene) {
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH))
        if (object->GetChannels()->GetChannelsNumber(CHANNEL_VC, true) > 0) return true;
    return false;
}

// Exchanging two axes mirrors the mesh, so normals derived from its faces point the other way. The
// stored ones are turned round to agree with them while the missing ones are completed, and then
// all are turned round: stored normals end as they were, completed ones reversed. The work is done
// on a copy, so the object's channel stays untouched.
CRef<CSpecNormalChannel> GetNormalsOfExchangedAxes(C3DGeomObject& object, const C3DScene& scene) {
    const CSpecNormalChannel* const stored = object.GetChannels()->GetSpecNormalChannel();
    CRef normals(stored ? static_cast<CSpecNormalChannel*>(stored->Copy(CChannel::COPY_ID)) : new CSpecNormalChannel);
    const auto turnRound = [&] {
        for (C3DTVector<float>& normal : normals->GetNormalVectorList()->GetPoints()) {
            // The flags are carried over by hand, since the assignment replaces the whole vector.
            // Subtracting from 0 keeps a zero from becoming -0.
            const unsigned flags = normal.GetFlags();
            normal = {0 - normal.x, 0 - normal.y, 0 - normal.z};
            normal.SetFlags(flags);
        }
    };
    turnRound();
    CompleteNormals(*normals, object, scene);
    turnRound();
    return normals;
}

void ReportLostChannels(const C3DGeomObject& object, unsigned types, CSceneExportOptions& options) {
    // `types` is a mask, so one call can ask for several kinds. Normals that merely express an
    // angle are no loss.
    for (const _Channel3DType type : {CHANNEL_UVW, CHANNEL_VC, CHANNEL_SPEC_NORMAL})
        if (CChannel* channel = types & type ? object.GetChannels()->GetChannelByIndex(0, type, true) : nullptr;
            channel && !SaysOnlyAngle(*channel))
            options.m_losses.Note(ELoss::OfScene, channel->GetTypeString());
}

CRGBColor GetSeenColor(const C3DMaterial& material) {
    const CRGBColor color = material.GetDiffuseColor();
    const float factor = material.GetDiffuseFactor();
    // At full strength the color is returned as it is, and glow isn't looked at.
    if (factor == 1) return color;
    CRGBColor seen = color * factor;
    if (material.IsFlagSet(MATERIAL_GLOWS)) seen = seen + material.GetAmbientColor(0, true);
    // Scaling and adding may have changed the alpha, which is no part of the brightness.
    seen.a = color.a;
    return seen;
}

CRGBColor GetTint(const C3DMaterial& material, const C3DScene& scene) {
    const CMaterialMap* map = material.GetDiffuseMaps();
    if (!map || !material.IsFlagSet(MATERIAL_UNTINTED) || map->GetBitmapPath(&scene).IsEmpty())
        return GetSeenColor(material);
    const float glow = material.IsFlagSet(MATERIAL_GLOWS) ? material.GetAmbientFactor() : 0;
    // The texture brings the color, so what remains is a gray for its brightness: 0.5 with a glow
    // of 0.25 gives three quarters of white, and 0.8 with 0.4 is cut to white.
    return CRGBColor(255, 255, 255) * std::min(material.GetDiffuseFactor() + glow, 1.0f);
}

void ReportSecondCoordinates(const C3DScene& scene, CSceneExportOptions& options) {
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH)) {
        // A set, since several maps may use one channel, which is written once.
        std::set<const CChannel*> written{object->GetChannelByID(object->GetGlobalUVWChannel(), CHANNEL_UVW)};
        for (const C3DMaterial* material : WalkMaterials(scene, *object))
            for (const CMaterialMap* map : WalkMaps(*material))
                written.insert(object->GetChannelByID(map->GetChannelID(), CHANNEL_UVW));
        written.erase(nullptr);
        const int channels = object->GetChannels()->GetChannelsNumber(CHANNEL_UVW, true);
        // One channel counts as written even if no map uses any. Two channels without maps are
        // therefore a loss of one, while two that are each used by a map are none.
        if (channels > std::max(int(written.size()), 1)) options.m_losses.Note(ELoss::OfScene, TEXT_SECOND_COORDINATES);
    }
}

std::string ToLineText(const CString& name, bool keepsTabs) {
    std::string text = ToUtf8(name);
    // Without the cast, bytes of UTF-8 above 127 would be negative where char is signed, and
    // letters with accents would be replaced. A line break becomes "_", so a name can't end its
    // line.
    const auto isForbidden = [&](char c) { return static_cast<unsigned char>(c) < ' ' && !(keepsTabs && c == '\t'); };
    std::ranges::replace_if(text, isForbidden, '_');
    return text;
}

namespace {

/// Whether the object shows one of these textures, given by material, beyond a border where it doesn't repeat.
bool LeavesPicture(const C3DGeomObject& object, const std::map<uint32_t, const CMaterialMap*>& textures) {
    constexpr float kTolerance = 1e-3f;
    const C3DFaceList& mesh = *object.GetFaceList();
    for (size_t face = 0; face < size_t(mesh.GetSize()); face++) {
        const auto texture = textures.find(mesh.GetMaterials()[face]);
        if (texture == textures.end() || !mesh.IsValid(face)) continue;
        const CMaterialMap& map = *texture->second;
        const CUVWChannel* channel = GetTextureChannel(object, &map);
        // The channel may cover fewer faces than the mesh has, hence the check of the range before
        // that of the face.
        if (!channel || face >= size_t(channel->GetFaceList()->GetSize()) || !channel->GetFaceList()->IsValid(face))
            continue;
        const C4x4TMatrix<float> matrix = GetTextureMatrix(map, 0);
        for (const int corner : channel->GetFaceList()->GetCorners(face)) {
            const CUVWPoint& value = channel->GetUVWPointList()->GetPoints()[size_t(corner)];
            // The map's own shift and scale decide what is seen, so they are applied before the
            // borders are tested.
            const C3DTPoint<float> place(C3DTPoint<float>(value.u, value.v, 0), matrix);
            // The picture reaches from 0 to 1, so its middle is 0.5 away from either border.
            // 1.0005 still passes as rounding; 1.01 is 0.51 away and outside.
            const auto isOutside = [](float part) { return std::abs(part - 0.5f) > 0.5f + kTolerance; };
            if ((map.IsFlagSet(MAP_NO_TILING_U) && isOutside(place.x)) ||
                (map.IsFlagSet(MAP_NO_TILING_V) && isOutside(place.y)))
                return true;
        }
    }
    return false;
}

}

void ReportLostTextures(const C3DScene& scene, CSceneExportOptions& options) {
    ReportOtherTextures(scene, options);
    std::map<uint32_t, const CMaterialMap*> textures;
    for (const C3DMaterial* material : WalkMaterials(scene))
        if (const CMaterialMap* map = material->GetDiffuseMaps();
            map && (map->IsFlagSet(MAP_NO_TILING_U) || map->IsFlagSet(MAP_NO_TILING_V)))
            textures.emplace(material->GetMaterialID(), map);
    // Without textures that stop at a border there is no need to go through the faces.
    if (textures.empty()) return;
    for (const auto& [node, object] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH))
        if (LeavesPicture(*object, textures)) return options.m_losses.Note(ELoss::OfMaterials, TEXT_SINGLE_PICTURES);
}

// The flag is asked first, so files are opened just for maps that ignore alpha. One such picture
// is enough for the note.
void ReportIgnoredAlpha(const C3DScene& scene, CSceneExportOptions& options) {
    for (const C3DMaterial* material : WalkMaterials(scene))
        if (const CMaterialMap* map = material->GetDiffuseMaps();
            map && map->IsFlagSet(MAP_IGNORE_ALPHA) && HasAlphaChannel(map->GetBitmapPath(&scene)))
            return options.m_losses.Note(ELoss::OfMaterials, TEXT_IGNORED_ALPHA);
}

void ReportLostMaterials(const C3DScene& scene, CSceneExportOptions& options, bool keepsTexture) {
    for (const C3DMaterial* material : WalkMaterials(scene)) {
        if (material->GetTransparencyFactor() > 0) options.m_losses.Note(ELoss::OfMaterials, TEXT_OPACITY);
        if (!keepsTexture && std::ranges::distance(WalkMaps(*material)) > 0)
            options.m_losses.Note(ELoss::OfMaterials, TEXT_TEXTURES);
    }
    // A format with textures can still lose some of what they show, which is looked at in detail;
    // for one without, the note above has said it.
    if (keepsTexture) ReportLostTextures(scene, options);
}

// The sum gets as many decimals as the shortest text of the coordinate has. 0.1 with an origin of
// 1000 becomes 1000.1, where the float's exact value would add digits of noise. The result points
// past the last character, and no terminating zero is written.
char* WriteFarCoordinate(char* first, char* last, float coordinate, float origin) {
    constexpr std::ptrdiff_t kMostDecimals = 9; // more are beyond double precision
    char digits[64];
    const char* const end = std::to_chars(digits, std::end(digits), coordinate, std::chars_format::fixed).ptr;
    const char* const point = std::find<const char*>(digits, end, '.');
    // Without a point, as in "25", the search stops at the end and the difference is -1, which
    // becomes 0.
    const auto decimals = std::clamp<std::ptrdiff_t>(end - point - 1, 0, kMostDecimals);
    return std::to_chars(first, last, double(coordinate) + double(origin), std::chars_format::fixed, int(decimals)).ptr;
}
