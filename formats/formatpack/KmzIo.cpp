/*
 * Reads a KMZ archive by unpacking it into a temporary folder and loading the models that its map
 * document names. The document and an index of the archive's files are searched in any letter
 * case, and each model found in both is loaded through the general scene reader and merged into
 * one scene. The folder must outlive the reading, since the scene gets texture paths into it. On
 * success the scene's parser data takes it over until ReleaseParser removes it; on failure it goes
 * when Read returns.
 */
#include "formats/formatpack/KmzIo.h"

#include "3dzor/scene/3DIo.h"
#include "3dzor/scene/Scene.h"
#include "platform/core/Exceptions.h"
#include "zortools/foundation/FilePath.h"
#include "zortools/foundation/FileSystem.h"
#include "zortools/foundation/IoFile.h"
#include "zortools/foundation/StringTools.h"
#include "zortools/foundation/ThreadMarks.h"
#include "zortools/foundation/Zip.h"

#include <memory>
#include <unordered_map>

namespace {

/// Removes the folder, unless somebody takes its path over.
struct FolderRemover {
    void operator()(const CString* folder) const {
        fileRemoveDirectory(*folder, true, true);
        delete folder;
    }
};
using CFolder = std::unique_ptr<CString, FolderRemover>;

/// What the map document names. Tags count in any letter case.
class CMapDocument {
public:
    // Only the letters A to Z change and the length stays, so a position found in m_lower also
    // holds in m_text, from which paths are cut in their own letter case. m_text must be declared
    // before m_lower, which is built from it, and the file must outlive this object.
    explicit CMapDocument(IoFile& file) : m_file(file), m_text(file.GetText()), m_lower(m_text) {
        std::ranges::transform(m_lower, m_lower.begin(),
                               [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    }

    /// The paths of the models in the archive, each once.
    CStringArray GetModels() const {
        CStringArray models;
        CHashTable<CExLCString> found;
        // Looks at the text between each > and the next <, whatever the tag is. In
        // <href>a/b.dae</href> the first > gives the text a/b.dae, and the search goes on from the
        // < behind it.
        for (size_t start = 0, end = 0; (start = m_lower.find('>', end)) != m_lower.npos;) {
            end = m_lower.find('<', ++start);
            if (end == m_lower.npos) break;
            if (std::string_view(m_lower).substr(start, end - start).find(".dae") == m_lower.npos) continue;
            const CString model = GetPath(start, end);
            if (found.Insert(model)) models.Add(model);
        }
        return models;
    }

    /// Calls body(texture, file) for textures that stand in the archive under another name than the models use.
    template <class Body> void ForEachAlias(const Body& body) const {
        for (size_t at = 0; (at = m_lower.find("<alias>", at)) != m_lower.npos;) {
            // An alias without an end tag ends the search.
            const size_t end = m_lower.find("</alias>", at);
            if (end == m_lower.npos) return;
            const CString texture = FindElement("sourcehref>", at, end), file = FindElement("targethref>", at, end);
            if (!texture.IsEmpty() && !file.IsEmpty()) body(texture, file);
            at = end;
        }
    }

private:
    CString GetPath(size_t start, size_t end) const {
        CString path = m_file.GetTextFile().Decode(m_text.substr(start, end - start));
        path.Trim().Replace(L'\\', L'/');
        return path;
    }
    CString FindElement(const std::string& tag, size_t start, size_t end) const {
        // Cutting only the end off keeps positions equal to those in the whole text, which GetPath
        // expects.
        const std::string_view part = std::string_view(m_lower).substr(0, end);
        const size_t first = part.find('<' + tag, start), last = part.find("</" + tag, start);
        if (first == part.npos || last == part.npos || first > last) return {};
        // The tag comes with its > but without its <, hence the 1: for sourcehref> the content
        // begins 12 characters behind the start of the element.
        return GetPath(first + 1 + tag.size(), last);
    }

    IoFile& m_file;
    std::string_view m_text;
    std::string m_lower;
};

/// The archive's files, found in any letter case.
class CContent {
public:
    explicit CContent(const CZip& archive) {
        CZipHeader header;
        for (int i = 0; archive.GetFileInfo(header, i); i++) {
            // The first file counts when paths, or names in different folders, are the same.
            m_paths.try_emplace(header.GetFileName(), i);
            m_names.try_emplace(fileStripPath(header.GetFileName()), i);
            // The sum stops at the largest number instead of wrapping round to a small one, which
            // would pass the size check in Read.
            m_size += std::min(header.GetUncompressedSize(), UINT64_MAX - m_size);
        }
    }
    /// -1 when there is none.
    int FindPath(const CString& path) const { return Find(m_paths, path); }
    /// In any folder.
    int FindName(const CString& name) const { return Find(m_names, name); }
    uint64_t GetUnpackedSize() const { return m_size; }

private:
    using CIndices = std::unordered_map<CExLCString, int>;

    static int Find(const CIndices& indices, const CString& name) {
        const auto found = indices.find(name);
        return found == indices.end() ? -1 : found->second;
    }

    CIndices m_paths, m_names;
    uint64_t m_size = 0;
};

}

C3DScene* CKmzIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CZip archive;
    try {
        archive.Open(fileName);
    } catch (const CFileException&) {
        // A file that can be read but not opened as an archive has the wrong format.
        return Fail(fileCheckAccess(fileName, ACCESS_READ) ? IO_BAD_FORMAT : IO_CANNOT_OPEN, options);
    }
    const CContent content(archive);
    constexpr uint64_t kBestPacking = 200; // of models and textures; more would only fill the disk
    const int documentIndex = content.FindPath(L"doc.kml");
    // Checked before anything is unpacked: an archive of 1 MB may claim about 200 MB of content,
    // not more.
    if (documentIndex < 0 || content.GetUnpackedSize() / kBestPacking > fileGetSize(fileName))
        return Fail(IO_BAD_FORMAT, options);
    // From here on each return removes the folder, until release() at the end. documentFile is
    // declared later and so is destroyed before that.
    CFolder folder(new CString(fileCreateTmpFolder(L"tmpzip", true)));
    for (int i = 0; i < archive.GetCount() && !ShouldCancelThread(); i++) archive.ExtractFile(i, *folder, true);

    CZipHeader header;
    archive.GetFileInfo(header, documentIndex);
    IoFile documentFile(IoFile::QUIET | IoFile::TEXT);
    if (!documentFile.OpenFile(*folder + header.GetFileName(), true)) return Fail(IO_CANNOT_OPEN, options);
    const CMapDocument document(documentFile);
    const CStringArray models = document.GetModels();
    if (models.IsEmpty()) return Fail(IO_NO_INFORMATION, options);

    bool hasAliases = false;
    document.ForEachAlias([&](const CString& texture, const CString& file) {
        const int index = content.FindName(fileStripPath(file));
        // The texture goes straight into the folder under the name the models use, without any
        // path. A missing file is passed over, and one success is enough to make the folder a
        // texture path below.
        hasAliases |= index >= 0 && archive.ExtractFile(index, *folder, false, fileStripPath(texture));
    });

    CRef<C3DScene> scene;
    for (const CString& model : models) {
        if (ShouldCancelThread()) return Fail(IO_CANCELLED, options);
        const int index = content.FindPath(model);
        if (index < 0) continue;
        archive.GetFileInfo(header, index);
        // The slash in front lets the test also catch a name that begins with ../ itself.
        if ((L'/' + header.GetFileName()).Find(L"/../") >= 0) continue; // outside the folder nothing is ours
        const CString path = *folder + header.GetFileName();
        C3DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        const CRef<C3DScene> part(io.Read(false, nullptr));
        if (!part) {
            // A model that fails costs only a warning, and the others are still loaded.
            options.AddLogInfo(IoLogInfo::warning, fileStripPath(path) + L": " + io.GetIoErrorTxt());
            continue;
        }
        // Created with the first model that loads, so no scene after the loop means that none did.
        if (!scene) scene = CRef(C3DScene::Create());
        scene->AddScene(0, part.Get());
        scene->AddTexturePath(fileStripName(path));
    }
    if (!scene) return Fail(ShouldCancelThread() ? IO_CANCELLED : IO_CANNOT_OPEN, options);
    if (hasAliases) scene->AddTexturePath(*folder);
    scene->SetParserData(true, "KMZI"_4cc, folder.release());
    return scene.Detach();
}

bool CKmzIo::ReleaseParser(bool, void* parserData) {
    // Takes back the path that Read released, which removes the folder and frees the string.
    // Nothing happens for null, as unique_ptr then skips its deleter.
    CFolder(static_cast<CString*>(parserData)).reset();
    return true;
}
