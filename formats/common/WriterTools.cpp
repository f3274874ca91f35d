#include "formats/common/WriterTools.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

#include <filesystem>

std::vector<CRGBColor> GetPointColors(const C3DGeomObject& object) {
    const CDependentChannels& channels = *object.GetChannels();
    float factor;
    CVCFaceList* faces = nullptr;
    CVCPointList* values = nullptr;
    if (!channels.GetVCChannelByID(object.GetGlobalVCChannel(factor), faces, values) &&
        !channels.GetVCChannelByIndex(0, faces, values))
        return {};

    const C3DFaceList& mesh = *object.GetFaceList();
    std::vector<CRGBColor> colors(size_t(object.GetPointNbr()), {255, 255, 255});
    for (size_t face = size_t(mesh.GetSize()); face-- > 0;) {
        if (!mesh.IsValid(face) || !faces->IsValid(face)) continue;
        const std::span<const int> points = mesh.GetCorners(face), corners = std::as_const(*faces).GetCorners(face);
        for (size_t i = points.size(); i-- > 0;)
            colors[size_t(points[i])] = values->GetPoints()[size_t(corners[i])].color;
    }
    return colors;
}

void ReportLostChannels(const C3DGeomObject& object, unsigned types, CSceneExportOptions& options) {
    CString names;
    for (const _Channel3DType type : {CHANNEL_UVW, CHANNEL_VC, CHANNEL_SPEC_NORMAL}) {
        const CChannel* channel = object.GetChannels()->GetChannelByIndex(0, type, true);
        if (!(types & type) || !channel) continue;
        if (!names.IsEmpty()) names += L", ";
        names += channel->GetTypeString();
    }
    if (!names.IsEmpty()) options.AddLogInfo(IoLogInfo::warning, FormatString(9154, names));
}

CString GetTextureName(const C3DScene& scene, const CMaterialMap& map, const CString& fileName) {
    CString name = map.GetFileName();
    name.Replace(L'\\', L'/');
    const CString found = map.GetBitmapPath(&scene);
    if (found.IsEmpty()) return name;
    const CString lasting = GetLastingTexturePath(found, fileStripName(fileName));
    const auto normalize = [](const CString& path) {
        return (std::filesystem::current_path() / ToUtf8(path)).lexically_normal();
    };
    return FromUtf8(normalize(lasting).lexically_proximate(normalize(fileName).parent_path()).native());
}

std::string ToLineText(const CString& name) {
    std::string text = ToUtf8(name);
    std::replace_if(
        text.begin(), text.end(), [](char c) { return static_cast<unsigned char>(c) < ' '; }, '_');
    return text;
}
