#include "formats/cinemaport/MaterialExport.h"

#include "3dzor/scene/tree/Scene.h"
#include "formats/cinemaport/Conversions.h"
#include "formats/common/TextureFiles.h"
#include "platform/c4d/Material.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

namespace cinema {
namespace {

/// A name that begins with the folder "./tex" or ".tex" becomes absolute, beside the written file.
CString FixTexturePath(const CString& path, const CString& fileName) {
    const CString slashed = WithSlashes(path);
    const bool isInTex = slashed.Left(5).CompareNoCase(L".tex/") == 0 ||
                         (path.Left(2) == L"./" && slashed.Left(6).CompareNoCase(L"./tex/") == 0);
    const CString folder = fileMakeAbsolutePath(fileGetCurrentDirectory(), fileStripName(fileName));
    return isInTex ? fileMakeAbsolutePath(folder, slashed) : path;
}

/// A picture that is found gets the name that leads to it from the written file.
CString GetPictureName(const C3DScene& scene, const CString& name, const CString& fileName) {
    const CMaterialMap map(name, 0, MAP_DIFFUSE, PROJECTION_UV);
    return map.GetBitmapPath(&scene).IsEmpty() ? FixTexturePath(name, fileName) : GetTextureName(scene, map, fileName);
}

void ExportChannels(const C3DMaterial& material, c4d::Node& written) {
    const auto setColor = [&](int32_t key, const CRGBColor& color) {
        written.Set(key, c4d::Value(c4d::Vector{color.r / 255.0, color.g / 255.0, color.b / 255.0}));
    };
    setColor(c4d::MATERIAL_COLOR, material.GetDiffuseColor());
    written.Set(c4d::MATERIAL_COLOR_STRENGTH, c4d::Real(material.GetDiffuseFactor()));
    setColor(c4d::MATERIAL_SPECULAR, material.GetSpecularColor());
    written.Set(c4d::MATERIAL_SPECULAR_STRENGTH, c4d::Real(material.GetSpecularFactor()));
    if (material.IsFlagSet(MATERIAL_GLOWS)) {
        setColor(c4d::MATERIAL_LUMINANCE, material.GetAmbientColor());
        written.Set(c4d::MATERIAL_LUMINANCE_STRENGTH, c4d::Real(material.GetAmbientFactor()));
        SetChannelOn(written, c4d::LUMINANCE, true);
    }
    written.Set(c4d::MATERIAL_TRANSPARENCY, c4d::Real(material.GetTransparencyFactor()));
    written.Set(c4d::MATERIAL_BUMP_STRENGTH, c4d::Real(material.GetBumpFactor()));
    written.Set(c4d::MATERIAL_NORMAL_MAP_STRENGTH, c4d::Real(material.GetBumpFactor()));
    written.Set(c4d::MATERIAL_USE_NORMAL_MAP, c4d::Int(1));
    for (const c4d::Channel channel : {c4d::COLOR, c4d::SPECULAR, c4d::TRANSPARENCY, c4d::BUMP})
        SetChannelOn(written, channel, true);
}

}

void ExportMaterial(const C3DScene& scene, const C3DMaterial& material, const CString& fileName,
                    CinemaDocContext& context) {
    c4d::Node& written = AddMaterial(*context.document, material.GetName());
    context.materialOfId[material.GetMaterialID()] = &written;
    ExportChannels(material, written);

    constexpr std::pair<int32_t, MapType> kMaps[] = {{c4d::SHADER_COLOR, MAP_DIFFUSE},
                                                     {c4d::SHADER_TRANSPARENCY, MAP_TRANSPARENCY},
                                                     {c4d::SHADER_SPECULAR, MAP_SPECULAR},
                                                     {c4d::SHADER_LUMINANCE, MAP_AMBIENT},
                                                     {c4d::SHADER_BUMP, MAP_BUMP}};
    for (const auto& [key, type] : kMaps)
        if (const CMaterialMap* map = material.GetMaterialMap(type);
            map && (type != MAP_AMBIENT || material.IsFlagSet(MATERIAL_GLOWS)))
            AddBitmapShader(written, key, GetPictureName(scene, map->GetFileName(), fileName));

    const CMaterialMap* diffuse = material.GetDiffuseMaps();
    if (!diffuse) return;
    CString alpha = diffuse->GetAlphaFileName();
    if (alpha.IsEmpty() && !diffuse->IsFlagSet(MAP_IGNORE_ALPHA) && HasAlphaChannel(diffuse->GetBitmapPath(&scene)))
        alpha = diffuse->GetFileName();
    if (alpha.IsEmpty()) return;
    AddBitmapShader(written, c4d::SHADER_ALPHA, GetPictureName(scene, alpha, fileName));
    SetChannelOn(written, c4d::ALPHA, true);
}

bool MoveTextureNames(const C3DScene& scene, CinemaDocContext& copy, CSceneExportOptions& options) {
    std::map<CString, std::vector<c4d::Node*>> shaders; // also those of lights, and others that scenes don't have
    std::set<CString> names;
    for (const auto& [node, shader] : copy.copyOfNode) {
        if (shader->GetType() != c4d::TYPE_BITMAP_SHADER) continue;
        const CString name = shader->Get(c4d::BITMAP_FILE).GetText();
        names.insert(name);
        shaders[name].push_back(shader);
    }
    const auto moved = GetMovedTextureNames(scene, copy.fileName, names, options);
    for (const auto& [name, newName] : moved)
        for (c4d::Node* shader : shaders[name])
            shader->Set(c4d::BITMAP_FILE, c4d::Text(newName, shader->Get(c4d::BITMAP_FILE).kind));
    return !moved.empty();
}

}
