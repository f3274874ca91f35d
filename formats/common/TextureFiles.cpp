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

CString GetTextureName(const C3DScene& scene, const CMaterialMap& map, const CString& fileName) {
    const CString found = map.GetBitmapPath(&scene);
    if (found.IsEmpty()) return WithSlashes(map.GetFileName());
    const CString lasting = GetLastingTexturePath(found, fileStripName(fileName));
    const auto normalize = [](const CString& path) {
        return (std::filesystem::current_path() / ToUtf8(path)).lexically_normal();
    };
    return FromUtf8(normalize(lasting).lexically_proximate(normalize(fileName).parent_path()).native());
}

void TextureFolderRemover::operator()(const CString* folder) const {
    fileRemoveDirectory(*folder, true, true);
    delete folder;
}

CTextureFolder CreateTextureFolder(const CString& name) {
    return CTextureFolder(new CString(fileCreateTmpFolder(name, true)));
}
