/*
 * Finds the picture files that materials name, and copies them into the texture folder of an
 * export. The search goes through the scene's own folder, its listed folders and those of the
 * preferences; moving a scene or its textures builds on that search and writes whole paths into
 * the maps. A copy takes the next number when another file has its name. While a CTextureCopies
 * lives, the copies made on its thread are noted there, to be deleted unless it is told to keep
 * them.
 */
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/PictureFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <unistd.h>

namespace {

constexpr uint32_t kTextureFolders = "TXTP"_4cc;
constexpr uint32_t kFormerTextureFolders = "SMMO"_4cc; // older scenes; a smoothing mode there is no list

bool HasSameContent(const std::filesystem::path& a, const std::filesystem::path& b) {
    // A size that can't be read comes back as the largest number, which differs from the other
    // file's. When both fail the numbers agree, and only `error` tells.
    std::error_code error;
    if (std::filesystem::file_size(a, error) != std::filesystem::file_size(b, error) || error) return false;
    std::ifstream first(a, std::ios::binary), second(b, std::ios::binary);
    using Iterator = std::istreambuf_iterator<char>;
    return first && second && std::equal(Iterator(first), Iterator(), Iterator(second), Iterator());
}

// The innermost collector of this thread, null when nobody collects. CopyTexture reports to this
// one alone.
thread_local CTextureCopies* g_copies = nullptr;

/// Copies a texture to the first of "wood.png", "wood1.png" and so on that is free, or already what the source is.
/// Another file of that name may belong to somebody. `number` is where the search starts and ends.
CString CopyTexture(const CString& source, const CString& folder, int longest, int& number) {
    const CString name = fileStripPath(source, true);
    const CString extension = fileGetExtension(source);
    // No increment follows a hit, so `number` keeps the value that worked. A later call with it
    // meets that file first and reuses it if the content is equal.
    for (;; number++) {
        const CString end = (number ? FormatString(L"%d", number) : CString()) + extension;
        // The number and the extension count toward `longest`, so the name gives way: with 12,
        // "wood_texture" and "1.png" become "wood_te1.png".
        const CString target = folder + (longest ? name.Left(longest - end.GetLength()) : name) + end;
        if (CSafeFile::CopyToFree(source, target)) {
            // Only a file made here is noted; one that was there before must survive the
            // collector.
            if (g_copies) g_copies->Add(target);
            return target;
        }
        if (HasSameContent(ToUtf8(source), ToUtf8(target))) return target; // perhaps of a run that does the same
    }
}

}

// Collectors nest like a stack: each remembers the one before it and puts it back, so they must
// end in reverse order on the thread that made them.
CTextureCopies::CTextureCopies() : m_outer(std::exchange(g_copies, this)) {}

CTextureCopies::~CTextureCopies() {
    for (const CString& path : m_paths) ::unlink(ToUtf8(path).c_str());
    g_copies = m_outer;
}

CString GetLastingTexturePath(const CString& texture, const CString& folder) {
    int number = 0;
    return fileIsTemporary(texture) ? CopyTexture(texture, folder, 0, number) : texture;
}

void CopyTextures(C3DScene& scene, CSceneExportOptions& options) {
    // False means that the folder could not be made. Pictures that were skipped are merely logged.
    if (scene.MoveTextures(options.m_fileName, options.m_textureFolder, &options)) return;
    const CString folder = fileMakeAbsolutePath(fileStripName(options.m_fileName), options.m_textureFolder);
    throw std::runtime_error(ToUtf8(FormatString(TEXT_NO_TEXTURE_FOLDER, folder)));
}

CString CMaterialMap::GetFilePath(const C3DScene* scene, bool alpha) const {
    const CString& name = alpha ? m_alphaFileName : m_fileName;
    if (name.IsEmpty()) return {};
    const CString sceneFolder = scene ? scene->GetFilepath() : CString();
    CStringArray folders;
    folders.Add(L"."); // the scene's own
    if (scene) {
        // Some programs put the pictures into a folder that they name after the scene.
        const CString sceneName = fileStripPath(scene->GetFilename().GetFileName(), true);
        // For "car.fbx" these are "car.fbm" and then "car".
        for (const wchar_t* ending : {L".fbm", L""}) folders.Add(sceneName + ending);
        scene->GetTexturePaths(folders, false);
    }
    folders.Append(C3DPreferences::Get3DPreferences().GetTexturePaths());

    // A file of that name in another folder is the last resort: names such as "color.png" are common.
    for (const bool withFolders : {true, false})
        for (const CString& folder : folders)
            if (CString found = fileFindNamed(fileMakeAbsolutePath(sceneFolder, folder), name, withFolders);
                !found.IsEmpty())
                return found;
    return {};
}

CString CMaterialMap::GetBitmapPath(const C3DScene* scene, bool alpha) const {
    CString found = GetFilePath(scene, alpha);
    return fileIsPicture(found) ? found : CString();
}

bool C3DScene::AddTexturePath(const CString& folder) {
    if (!fileDirectoryExists(folder)) return false;
    const CString added = fileMakeAbsolutePath(fileGetCurrentDirectory(), folder); // or only we would find it
    CStringArray folders;
    // Reads the former key too when the present one is empty, so the first folder added carries an
    // old list over to kTextureFolders.
    GetTexturePaths(folders, true);
    for (const CString& listed : folders)
        if (fileCompareDirectory(listed, added) == DIR_SAME) return false;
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
    // The former key counts only while the present one yields nothing. The result below is the
    // size of the whole array, with what `folders` held before if it wasn't cleared.
    if (GetCustomData().GetStringArray(kTextureFolders, own) == 0)
        GetCustomData().GetStringArray(kFormerTextureFolders, own);
    folders.Append(own);
    return folders.GetSize();
}

int C3DScene::GetLinkedFiles(CStringArray& files) const {
    files.RemoveAll();
    for (const C3DMaterial* material : WalkMaterials(*this)) {
        const CMaterialMap* map = material->GetDiffuseMaps();
        if (map && !map->GetFileName().IsEmpty()) files.Add(map->GetFileName());
    }
    return files.GetSize();
}

void C3DScene::KeepTextures(const C3DMaterial& material, const C3DScene& source) const {
    for (CMaterialMap* map : WalkMaps(material))
        for (const bool alpha : {false, true}) {
            CString path = map->GetFilePath(&source, alpha);
            // A path is written only where the two scenes find different files, so names that
            // still work stay as they are.
            if (path.IsEmpty() || path == map->GetFilePath(this, alpha)) continue;
            path = fileMakeAbsolutePath(fileGetCurrentDirectory(), path);
            alpha ? map->SetAlphaFileName(path) : map->SetFileName(path);
        }
}

void C3DScene::MoveToFile(const CFileNameSpec& file) {
    // Stands for the scene at its former place; it has to be made before SetFilename, or
    // KeepTextures would compare the new folder with itself.
    const CRef<C3DScene> before(new C3DScene);
    before->Inherit(this);
    m_settings.SetUInt("SNAX"_4cc, GetAxesFormat());
    SetFilename(file);
    for (const C3DMaterial* material : WalkMaterials(*this)) KeepTextures(*material, *before);
}

bool C3DScene::MoveTextures(const CString& fileName, const CString& textureFolder, CSceneExportOptions* options) {
    const CString base = fileMakeAbsolutePath(fileGetCurrentDirectory(), fileStripName(fileName));
    const bool beside = options && options->m_texturesBesideFile;
    CString folder = beside ? base : fileMakeAbsolutePath(base, textureFolder);
    fileSlashTerminate(folder);

    std::map<CString, CString> moved; // materials may share a texture
    std::map<CString, int> numbers;
    bool hasFolder = true;
    // The whole path, as a relative one would be searched from the folder of the scene's own file; empty for one that
    // stays.
    const auto move = [&](const CString& source) {
        // The entry is made before the copy, so a source that fails stays in the map with an empty
        // path and isn't tried or logged again.
        const auto [entry, isNew] = moved.try_emplace(source);
        if (source.IsEmpty() || !isNew) return entry->second;
        // Only now, so that a scene without textures leaves no empty folder behind.
        hasFolder = hasFolder && fileCreateDirectory(folder, true);
        if (hasFolder) MoveTextureFile(source, folder, entry->second, options, numbers);
        return entry->second;
    };
    const unsigned named = options ? options->m_namedPictures : ~0u;
    for (C3DMaterial* const material : WalkMaterials(*this)) {
        for (CMaterialMap* const map : WalkMaps(*material)) {
            // The shift binds before the `&`. Bit 0 is left for alpha pictures, as the slots of a
            // material begin with type 1.
            if (named >> map->GetType() & 1)
                if (const CString path = move(map->GetFilePath(this, false)); !path.IsEmpty()) map->SetFileName(path);
            if (named & 1)
                if (const CString path = move(map->GetFilePath(this, true)); !path.IsEmpty())
                    map->SetAlphaFileName(path);
        }
        CMaterialExtras extras = material->GetExtras();
        if (!options || !extras.format || extras.format != options->m_extrasFormat) continue;
        for (CMaterialExtras::CStatement& statement : extras.statements) {
            if (statement.keyword.IsEmpty() || statement.file.IsEmpty()) continue;
            // A map for the moment, so that the file of a statement is searched just as that of a
            // map.
            const CMaterialMap picture(statement.file, unsigned(-1), MAP_DIFFUSE, PROJECTION_UV);
            if (const CString path = move(picture.GetFilePath(this, false)); !path.IsEmpty()) statement.file = path;
        }
        material->SetExtras(std::move(extras));
    }
    return hasFolder;
}

bool C3DScene::MoveTextureFile(const CString& source, const CString& folder, CString& destination,
                               CSceneExportOptions* options, std::map<CString, int>& numbers) {
    const CString shown = fileMakeRelativePath(GetFilepath(), fileMakeAbsolutePath({}, source), true);
    const auto log = [&](IoLogInfo::loglevel level, const CString& text) {
        if (options) options->AddLogInfo(level, text);
    };
    if (!fileIsPicture(source) || !fileCheckAccess(source, ACCESS_READ)) {
        log(IoLogInfo::warning,
            FormatString(fileIsPicture(source) ? TEXT_CANNOT_MOVE_TEXTURE : TEXT_IS_NO_PICTURE, shown));
        return false;
    }
    const int longest = options ? static_cast<int>(options->m_textureNameLength & NAME_RULE_LENGTH) : 0;
    // With 12, "wood_texture.png" and "wood_texture2.png" both count under "wood_tex.png"; the
    // second starts where the first ended and gets "wood_te1.png" if its content differs and that
    // name is free.
    const CString extension = fileGetExtension(source), name = fileStripPath(source, true);
    // Names that are cut to the same one share their numbers.
    int& number = numbers[(longest ? name.Left(longest - extension.GetLength()) : name) + extension];
    const CString target = CopyTexture(source, folder, longest, number);
    // A source that lies in the folder already can meet itself in CopyTexture. Nothing moved then,
    // and `destination` stays empty so that the map keeps its name.
    if (fileIsSameFile(source, target)) return false;
    log(IoLogInfo::information, FormatString(TEXT_COPYING_TEXTURE, shown, target));
    destination = target;
    return true;
}
