/*
 * Finds out under which names a written file can reach its pictures. Paths are compared as seen
 * from the folder of that file, by their text first and through the file system where links make
 * the text misleading. For a file that is rewritten elsewhere, a scratch scene placed at the
 * source resolves the old names, and the ones that change are returned. The rest looks at picture
 * headers and handles temporary folders.
 */
#include "formats/common/TextureFiles.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/materials/Material.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"

#include <filesystem>

CString WithSlashes(CString path) {
    path.Replace(L'\\', L'/');
    return path;
}

// The slashes are changed in a copy of the same length, so the position fits the path itself.
// Without a slash it is -1, and the whole path is the name.
CString GetPlainName(const CString& path) { return path.Mid(WithSlashes(path).ReverseFind(L'/') + 1); }

CString GetNameFrom(const CString& folder, const CString& path) {
    namespace fs = std::filesystem;
    const fs::path here = ToUtf8(fileGetCurrentDirectory()); // empty when somebody has removed it
    // An absolute path replaces `here`, a relative one is appended to it.
    const fs::path from = here / ToUtf8(folder), to = here / ToUtf8(path);
    fs::path name = to.lexically_normal().lexically_proximate(from.lexically_normal());
    // With an error code these calls don't throw. A file that doesn't exist counts as not
    // equivalent, so its name takes the second way, too.
    std::error_code failure;
    // The ".." of a folder that is a link leads elsewhere.
    if (!equivalent(from / name, to, failure))
        name = weakly_canonical(to, failure).lexically_proximate(weakly_canonical(from, failure));
    return FromUtf8(name.native());
}

CString GetTextureName(const C3DScene& scene, const CMaterialMap& map, const CString& fileName) {
    const CString found = map.GetBitmapPath(&scene), folder = fileStripName(fileName);
    return found.IsEmpty() ? WithSlashes(map.GetFileName()) : GetNameFrom(folder, GetLastingTexturePath(found, folder));
}

std::map<CString, CString> GetMovedTextureNames(const C3DScene& scene, const CString& source,
                                                const std::set<CString>& names, CSceneExportOptions& options) {
    std::map<CString, CString> moved;
    const bool areCopied = options.m_flags & EXPORT_MOVE_TEXTURES;
    if (fileIsSameFile(source, options.m_fileName) || (!areCopied && fileIsSameDir(source, options.m_fileName)))
        return moved;
    // One with the pictures that the file names, as the scene does not know all of them.
    const CRef<C3DScene> former(C3DScene::Create());
    former->Inherit(&scene);
    // Relative names are looked up from where the source lies, so this must come before any path
    // is asked for.
    former->SetFilename(CFileNameSpec(source, 0));
    std::map<CString, const CMaterialMap*> maps;
    for (const CString& name : names)
        if (const CMaterialMap* map = former->CreateNewMaterial()->AddMaterialMap(name, 0, MAP_DIFFUSE, PROJECTION_UV);
            map && !map->GetBitmapPath(former.Get()).IsEmpty())
            maps[name] = map;
    // The names are compared after this, as copying may change the maps.
    if (areCopied) CopyTextures(*former, options);
    for (const auto& [name, map] : maps)
        if (map->GetFileName() != name || map->GetBitmapPath(former.Get()) != name) // a whole path still leads there
            moved[name] = GetTextureName(*former, *map, options.m_fileName);
    return moved;
}

bool HasAlphaChannel(const CString& path) {
    constexpr size_t kPngColorType = 25, kTargaDescriptor = 17;
    constexpr char kPngAlphaBit = 0x4, kTargaAlphaBits = 0xF;
    char header[kPngColorType + 1];
    IoFile file;
    if (path.IsEmpty() || !file.OpenFile(path, true) || !file.FileRead(header, sizeof header)) return false;
    // Color types 4 and 6 have the alpha bit. Targa files have no signature at their start, so
    // there the extension decides.
    if (std::string_view(header, 4) == "\x89PNG") return header[kPngColorType] & kPngAlphaBit;
    return fileGetExtension(path).CompareNoCase(L".tga") == 0 && header[kTargaDescriptor] & kTargaAlphaBits;
}

void TextureFolderRemover::operator()(const CString* folder) const {
    fileRemoveDirectory(*folder, true, true);
    delete folder;
}

CTextureFolder CreateTextureFolder(const CString& name) {
    return CTextureFolder(new CString(fileCreateTmpFolder(name, true)));
}
