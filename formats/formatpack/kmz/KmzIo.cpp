/*
 * Reads a zipped map document together with the models it names and merges them into one scene.
 * The archive is indexed first, its unpacked size is checked, and then all of it goes into a
 * temporary folder, where the document is searched for models and texture aliases. Aliased
 * textures are unpacked once more under the names that the models use, which has to happen before
 * the models are loaded through C3DIo. The folder is owned locally until the scene is complete;
 * then the scene's parser data takes it over, and ReleaseParser gives it up.
 */
#include "formats/formatpack/kmz/KmzIo.h"

#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/TextureFiles.h"
#include "platform/core/Exceptions.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <pugixml.hpp>
#include <unordered_map>
#include <vector>

namespace {

/// What the map document names: models by their paths in the archive, and textures that stand there under another name
/// than the models use. Tags count in any letter case.
class CMapDocument : private pugi::xml_tree_walker {
public:
    struct Alias {
        CString texture, file;
    };

    explicit CMapDocument(std::string_view text) {
        pugi::xml_document document;
        document.load_buffer(text.data(), text.size()); // keeps what stands before a fault
        document.traverse(*this);
    }

    const CStringArray& GetModels() const { return m_models; }
    const std::vector<Alias>& GetAliases() const { return m_aliases; }

private:
    static CString ToPath(const char* text) { return WithSlashes(FromUtf8(text)).Trim(); }
    static CString GetPathIn(const pugi::xml_node& node, const wchar_t* tag) {
        const auto isWanted = [tag](const pugi::xml_node& child) { return IsNamed(child, tag); };
        return ToPath(node.find_child(isWanted).child_value());
    }
    static bool IsNamed(const pugi::xml_node& node, const wchar_t* tag) {
        return CString(FromUtf8(node.name())).CompareNoCase(tag) == 0;
    }

    bool for_each(pugi::xml_node& node) override {
        if (IsNamed(node, L"Alias")) {
            const Alias alias{GetPathIn(node, L"sourceHref"), GetPathIn(node, L"targetHref")};
            if (!alias.texture.IsEmpty() && !alias.file.IsEmpty()) m_aliases.push_back(alias);
        }
        // Elements have no value of their own, so this sees the text between tags, whatever the
        // tag is called. A path that comes up again is dropped by the set, while m_models keeps
        // the order of the document.
        const CString path = ToPath(node.value());
        if (fileGetExtension(path).CompareNoCase(L".dae") == 0 && m_found.Insert(path)) m_models.Add(path);
        // False would end the walk.
        return true;
    }

    CStringArray m_models;
    CHashTable<CExLCString> m_found;
    std::vector<Alias> m_aliases;
};

/// The archive's files, found in any letter case.
class CContent {
public:
    explicit CContent(const CZip& archive) {
        CZipHeader header;
        // The index stored here is the one that GetFileInfo and ExtractFile take. Where two files
        // share a path or a bare name, the first one stays.
        for (int i = 0; archive.GetFileInfo(header, i); i++) {
            m_paths.try_emplace(header.GetFileName(), i);
            m_names.try_emplace(fileStripPath(header.GetFileName()), i);
            // Stops at the largest value instead of wrapping round, as a wrapped sum could look
            // small enough for the limit in Read.
            m_size += std::min(header.GetUncompressedSize(), UINT64_MAX - m_size);
        }
    }
    /// -1 when there is none.
    int FindPath(const CString& path) const { return GetValueOr(m_paths, path, -1); }
    /// In any folder.
    int FindName(const CString& name) const { return GetValueOr(m_names, name, -1); }
    uint64_t GetUnpackedSize() const { return m_size; }

private:
    std::unordered_map<CExLCString, int> m_paths, m_names;
    uint64_t m_size = 0;
};

}

C3DScene* CKmzIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CZip archive;
    try {
        archive.Open(fileName);
    } catch (const CFileException&) {
        // A file that can be read but not opened as an archive has the wrong format; otherwise
        // access itself is the trouble.
        return Fail(fileCheckAccess(fileName, ACCESS_READ) ? IO_BAD_FORMAT : IO_CANNOT_OPEN, options);
    }
    const CContent content(archive);
    constexpr uint64_t kBestPacking = 200; // of models and textures; more would only fill the disk
    const int documentIndex = content.FindPath(L"doc.kml");
    // An archive of 1 MB may unpack to 200 MB at most. The check comes before anything is written.
    uint64_t room = kBestPacking * fileGetSize(fileName);
    if (documentIndex < 0 || content.GetUnpackedSize() > room) return Fail(IO_BAD_FORMAT, options);
    CTextureFolder folder = CreateTextureFolder(L"tmpzip");
    for (int i = 0; i < archive.GetCount() && !ShouldCancelThread(); i++) archive.ExtractFile(i, *folder, true);

    CZipHeader header;
    archive.GetFileInfo(header, documentIndex);
    IoFile documentFile;
    if (!documentFile.OpenFile(*folder + header.GetFileName(), true)) return Fail(IO_CANNOT_OPEN, options);
    const CMapDocument document(documentFile.GetText());
    if (document.GetModels().IsEmpty()) return Fail(IO_NO_INFORMATION, options);

    bool hasAliases = false;
    for (const auto& [texture, file] : document.GetAliases()) {
        const int index = content.FindName(fileStripPath(file));
        // Copies under an alias were not part of the size checked above, so they draw on the room
        // one by one; one that doesn't fit is passed over and the rest go on.
        if (index < 0 || !archive.GetFileInfo(header, index) || header.GetUncompressedSize() > room) continue;
        room -= header.GetUncompressedSize();
        // Goes to the top of the folder under the bare name, which is why the folder itself
        // becomes a texture path further down.
        hasAliases |= archive.ExtractFile(index, *folder, false, fileStripPath(texture));
    }

    CRef<C3DScene> scene;
    CStringArray failures;
    for (const CString& model : document.GetModels()) {
        ThrowIfCancelled();
        const int index = content.FindPath(model);
        if (index < 0) continue;
        archive.GetFileInfo(header, index);
        // The slash put in front lets one search find a leading step up as well: ../a.dae becomes
        // /../a.dae.
        if ((L'/' + header.GetFileName()).Find(L"/../") >= 0) continue; // outside the folder nothing is ours
        const CString path = *folder + header.GetFileName();
        C3DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        const CRef<C3DScene> part(io.Read(false, nullptr));
        if (!part) {
            failures.Add(fileStripPath(path) + L": " + io.GetIoErrorTxt());
            continue;
        }
        // Created with the first model that loads, so a null scene afterwards means that none did.
        if (!scene) scene = CRef(C3DScene::Create());
        scene->AddScene(0, part.Get());
        scene->AddTexturePath(fileStripName(path));
    }
    ThrowIfCancelled();
    // With no scene the first failure becomes the result. If at least one model was read, the
    // failures of the others are mere warnings.
    if (!scene) return failures.IsEmpty() ? Fail(IO_CANNOT_OPEN, options) : Fail(failures[0], options);
    for (const CString& failure : failures) options.AddLogInfo(IoLogInfo::warning, failure);
    if (hasAliases) scene->AddTexturePath(*folder);
    // From here on the scene answers for the folder. Until then the local owner does, so the early
    // returns and exceptions above don't leave it behind.
    scene->SetParserData(true, "KMZI"_4cc, folder.release());
    return scene.Detach();
}

bool CKmzIo::ReleaseParser(bool, void* parserData) {
    // Takes back the pointer that Read released and lets the owner's deleter run.
    CTextureFolder(static_cast<CString*>(parserData)).reset();
    return true;
}
