/*
 * Turns the materials of a model into those of the scene, at the first request for each, and
 * unpacks their textures into a folder. `GetMaterialID` creates a material and `AddTextureMap`
 * adds its map, with `WriteTexture` for a picture that has no file yet. Names from the file are
 * kept in the extras of the material, as statements without a keyword, where `GetNameInFile` and
 * `GetTinting` find them again.
 */
#include "formats/sketchport/SkpMaterials.h"

#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/sketchport/Texts.h"
#include "platform/core/PictureMark.h"
#include "platform/skp/Picture.h"
#include "zortools/foundation/files/FilePath.h"

#include <algorithm>

namespace {

const CString kTinting = L"/tinting"; // stands among the names, where no texture is called like that

CString GetTextureFileName(const skp::Texture& texture, size_t textureId) {
    // 55 and 5 characters take up to 240 bytes, which leaves 15 for the hyphen and the number.
    constexpr int kLongestName = 55, kLongestExtension = 5; // a name has 255 bytes, a character up to 4
    CString name = GetPlainName(texture.fileName);
    std::ranges::replace_if(
        name.Str(), [](wchar_t c) { return c < L' '; }, L'_');
    CString extension(GetPictureExtension(*texture.picture));
    if (extension.IsEmpty()) extension = fileGetExtension(name).Left(kLongestExtension);
    // "wood.png" with number 3 becomes "wood-3.png" if the picture doesn't tell its own kind. The
    // number keeps textures of the same name apart.
    return FormatString(L"%s-%d%s", fileRemoveExtension(name).Left(kLongestName), textureId,
                        extension.IsEmpty() ? CString(L".jpg") : extension);
}

}

CString GetNameInFile(const C3DMaterial& material, const CString& nameInScene) {
    for (const auto& [keyword, nameInFile, name] : material.GetExtras().statements)
        if (keyword.IsEmpty() && name == nameInScene) return nameInFile;
    return nameInScene;
}

std::optional<uint32_t> GetTinting(const C3DMaterial& material) {
    // A material flagged as untinted has no tinting, even if the statement is still there.
    for (const auto& [keyword, tinting, name] : material.GetExtras().statements)
        if (keyword.IsEmpty() && name == kTinting && !material.IsFlagSet(MATERIAL_UNTINTED))
            return uint32_t(std::wcstoul(tinting, nullptr, 10));
    return {};
}

unsigned CSkpMaterials::GetMaterialID(skp::Index index, skp::Side side) {
    if (index == skp::kNone) return 0;
    const skp::Material& source = m_model.materials[index];
    // The side matters just for a texture, whose map names the channel of that side. A plain color
    // gives one material for both.
    const auto [entry, isNew] = m_materials.try_emplace({index, source.texture ? side : skp::FRONT});
    if (!isNew) return entry->second;

    // Numbers start at 1, and 0 stands for no texture. The front and back versions of a material
    // share theirs, so both are called "brick-1", say.
    const size_t textureId = source.texture ? m_textureIds.emplace(index, m_textureIds.size() + 1).first->second : 0;
    C3DMaterial& material = AddMatteMaterial(m_scene);
    material.SetName(FormatString(L"%s-%d", source.name, textureId));
    material.SetExtras({0, {{{}, source.name, material.GetName()}}}); // without a keyword nobody else misses it
    material.SetDiffuseColor(0, CRGBColor(source.color.data(), 3));
    material.SetFlag(MATERIAL_UNTINTED, source.type == skp::MATERIAL_TEXTURE);
    material.SetTransparencyFactor(0, float(1 - source.opacity));
    if (source.texture) AddTextureMap(source, material, side, textureId);
    return entry->second = material.GetMaterialID();
}

void CSkpMaterials::AddTextureMap(const skp::Material& source, C3DMaterial& material, skp::Side side,
                                  size_t textureId) {
    const std::string* bytes = source.texture->picture.get();
    // The material stays, with its color but without a map.
    if (!bytes) return m_warnings.AddFailure(TEXT_TEXTURE_NOT_UNPACKED, source.name);
    // Pictures are told apart by the address of their bytes, so materials that share one also
    // share its file.
    Picture& picture = m_pictures[bytes];
    // An empty path means a new entry. `WriteTexture` returns a path even when it fails, so a
    // failed picture is not tried again.
    if (picture.path.IsEmpty()) picture = {WriteTexture(source, textureId), skp::MayUseAlpha(*bytes)};
    CMaterialExtras names = material.GetExtras();
    names.statements.push_back({{}, GetPlainName(source.texture->fileName), GetPlainName(picture.path)});
    if (source.type == skp::MATERIAL_TINTED_TEXTURE)
        names.statements.push_back({{}, FormatString(L"%d", source.tinting), kTinting});
    material.SetExtras(std::move(names));
    material.AddMaterialMap(picture.path, GetUVChannelID(side), MAP_DIFFUSE, PROJECTION_UV)
        ->SetFlag(MAP_IGNORE_ALPHA, !picture.mayUseAlpha);
}

CString CSkpMaterials::WriteTexture(const skp::Material& source, size_t textureId) {
    CString path = GetTextureFileName(*source.texture, textureId);
    try {
        // The folder is made for the first texture, and a model without any leaves none behind.
        if (!m_folder) m_folder = CreateTextureFolder(fileStripPathAndExtension(m_fileName));
        path = *m_folder + path;
        CParserFile file(path, CParserFile::WRITE);
        file.FileWrite(source.texture->picture->data(), source.texture->picture->size());
        file.FinishAnyway();
    } catch (const CFileException&) {
        // The failure is counted and reading goes on; the map will still name the file.
        m_warnings.AddFailure(TEXT_TEXTURE_NOT_UNPACKED, source.name);
    }
    return path;
}
