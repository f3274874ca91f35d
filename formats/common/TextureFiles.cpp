#include "formats/common/TextureFiles.h"

#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/materials/MaterialMap.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

#include <filesystem>

CString WithSlashes(CString path) {
    path.Replace(L'\\', L'/');
    return path;
}

CString GetPlainName(const CString& path) { return path.Mid(WithSlashes(path).ReverseFind(L'/') + 1); }

CString GetNameFrom(const CString& folder, const CString& path) {
    namespace fs = std::filesystem;
    const fs::path here = ToUtf8(fileGetCurrentDirectory()); // empty when somebody has removed it
    const fs::path from = here / ToUtf8(folder), to = here / ToUtf8(path);
    fs::path name = to.lexically_normal().lexically_proximate(from.lexically_normal());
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

void TextureFolderRemover::operator()(const CString* folder) const {
    fileRemoveDirectory(*folder, true, true);
    delete folder;
}

CTextureFolder CreateTextureFolder(const CString& name) {
    return CTextureFolder(new CString(fileCreateTmpFolder(name, true)));
}
