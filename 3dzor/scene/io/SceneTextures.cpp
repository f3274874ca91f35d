#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/tree/Scene.h"
#include "platform/core/Exceptions.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

namespace {

constexpr uint32_t kTextureFolders = "TXTP"_4cc;
constexpr uint32_t kFormerTextureFolders = "SMMO"_4cc; // older scenes; a smoothing mode there is no list

bool HasSameContent(const std::filesystem::path& a, const std::filesystem::path& b) {
    std::error_code error;
    if (std::filesystem::file_size(a, error) != std::filesystem::file_size(b, error) || error) return false;
    std::ifstream first(a, std::ios::binary), second(b, std::ios::binary);
    using Iterator = std::istreambuf_iterator<char>;
    return first && second && std::equal(Iterator(first), Iterator(), Iterator(second), Iterator());
}

/// The first of "wood.png", "wood1.png" and so on that is free, or already what the source is. Another file of that
/// name may belong to somebody.
CString FindTarget(const CString& source, const CString& folder, int longest) {
    const CString name = fileStripPath(source, true);
    const CString extension = fileGetExtension(source);
    for (int number = 0;; number++) {
        const CString end = (number ? FormatString(L"%d", number) : CString()) + extension;
        const CString target = folder + (longest ? name.Left(longest - end.GetLength()) : name) + end;
        if (!fileExists(target) || HasSameContent(ToUtf8(source), ToUtf8(target))) return target;
    }
}

bool IsTemporary(const CString& path) {
    try {
        return path.Find(fileStripName(fileCreateTmpName(L"texture"))) == 0;
    } catch (const CFileException&) {
        return false; // there is no place for temporary files
    }
}

}

CString GetLastingTexturePath(const CString& texture, const CString& folder) {
    if (!IsTemporary(texture)) return texture;
    const CString target = FindTarget(texture, folder, 0);
    std::error_code error;
    if (fileExists(target) || std::filesystem::copy_file(ToUtf8(texture), ToUtf8(target), error)) return target;
    const CFileException failure = CFileException::FromSystem(error.value(), target);
    if (error != std::errc::file_exists) std::filesystem::remove(ToUtf8(target), error); // a part of it
    throw failure;
}

bool C3DScene::AddTexturePath(const CString& folder) {
    if (!fileDirectoryExists(folder)) return false;
    CStringArray folders;
    GetTexturePaths(folders, true);
    for (const CString& listed : folders)
        if (fileCompareDirectory(listed, folder) == DIR_SAME) return false;
    CString added = folder;
    fileSlashTerminate(added);
    folders.Add(added);
    GetCustomData().SetStringArray(kTextureFolders, folders);
    return true;
}

bool C3DScene::GetTexturePath(int index, CString& folder) const {
    CStringArray folders;
    const bool found = index >= 0 && index < GetTexturePaths(folders, true);
    folder = found ? folders.GetAt(index) : CString();
    return found;
}

int C3DScene::GetTexturePaths(CStringArray& folders, bool clear) const {
    if (clear) folders.RemoveAll();
    CStringArray own;
    if (GetCustomData().GetStringArray(kTextureFolders, own) == 0)
        GetCustomData().GetStringArray(kFormerTextureFolders, own);
    folders.Append(own);
    return folders.GetSize();
}

int C3DScene::GetLinkedFiles(CStringArray& files) const {
    files.RemoveAll();
    for (unsigned pos = GetFirstMaterial(); pos != CMaterials::kEnd;) {
        const CMaterialMap* map = GetNextMaterial(pos)->GetDiffuseMaps();
        if (map && !map->GetFileName().IsEmpty()) files.Add(map->GetFileName());
    }
    return files.GetSize();
}

bool C3DScene::MoveTextures(const CString& fileName, const CString& textureFolder, CSceneExportOptions* options) {
    const CString base = fileStripName(fileName);
    const bool beside = options && options->m_texturesBesideFile;
    CString folder = beside ? base : fileMakeAbsolutePath(base, textureFolder);
    fileSlashTerminate(folder);

    std::map<CString, CString> moved; // materials may share a texture
    for (unsigned pos = GetFirstMaterial(); pos != CMaterials::kEnd;) {
        CMaterialMap* map = GetNextMaterial(pos)->GetDiffuseMaps();
        if (!map) continue;
        for (const bool alpha : {false, true}) {
            const CString source = map->GetBitmapPath(this, alpha);
            if (source.IsEmpty()) continue;
            // Only now, so that a scene without textures leaves no empty folder behind.
            if (moved.empty() && !fileCreateDirectory(folder, true)) return false;
            const auto [entry, isNew] = moved.try_emplace(source);
            if (isNew) MoveTextureFile(source, folder, entry->second, options);
            if (entry->second.IsEmpty()) continue;
            if (alpha)
                map->SetAlphaFileName(entry->second, base);
            else
                map->SetFileName(entry->second, base);
        }
    }
    return true;
}

bool C3DScene::MoveTextureFile(const CString& source, const CString& folder, CString& destination,
                               CSceneExportOptions* options) {
    if (!fileExists(source)) return false;
    const CString target =
        FindTarget(source, folder, options ? static_cast<int>(options->m_textureNameLength & NAME_RULE_LENGTH) : 0);
    if (fileIsSameFile(source, target)) return false;
    std::error_code error;
    const bool copied = fileExists(target) || std::filesystem::copy_file(ToUtf8(source), ToUtf8(target), error);
    if (options) {
        const CString shown = fileMakeRelativePath(GetFilepath(), source);
        if (copied)
            options->AddLogInfo(IoLogInfo::information, FormatString(9134, shown, target));
        else
            options->AddLogInfo(IoLogInfo::warning, FormatString(9125, shown));
    }
    if (copied)
        destination = target;
    else if (error != std::errc::file_exists)
        std::filesystem::remove(ToUtf8(target), error); // a part of it
    return copied;
}
