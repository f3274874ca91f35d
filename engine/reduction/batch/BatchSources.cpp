/*
 * Gathers the models of a batch run from named files and searched folders, and keeps earlier
 * results out. The constructor searches once and stores each file or folder as a source;
 * LeaveOutResults then builds the list of files from these sources. It can therefore run again
 * with other settings without a new search, but models dropped during the search stay dropped.
 * Folders are compared as text, so their paths must end with "/".
 */
#include "engine/reduction/batch/BatchSources.h"

#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace {

/// Knows which folders below a root hold results: they would be reduced again and again.
class CResultFolders {
public:
    CResultFolders(const CBatchSettings& settings, const CString& root) : m_settings(settings), m_root(root) {}

    /// Whether results go there, or to a folder around it.
    bool Contains(const CString& folder) {
        // The root itself never counts as a folder of results, and the climb through the parents
        // ends here. So a folder must lie below the root and begin with its exact spelling.
        if (folder == m_root) return false;
        // The recursion below adds further entries, but insertion into a std::map leaves this
        // iterator valid.
        const auto [answer, isNew] = m_known.try_emplace(folder);
        if (isNew) answer->second = Contains(GetParent(folder)) || HasResults(folder);
        return answer->second;
    }

private:
    static CString GetParent(const CString& folder) {
        // "/a/b/" loses its last slash, then all that follows the one before, which leaves "/a/".
        return folder.Left(folder.Left(folder.GetLength() - 1).ReverseFind(L'/') + 1);
    }

    bool HasResults(const CString& folder) const {
        if (!m_settings.besideEach) return fileIsSameFile(folder, m_settings.GetResultFolder(m_root, m_root));
        // The models may lie any number of folders above, as those of "light/small" do.
        const CString parent = GetParent(folder), name = folder.Mid(parent.GetLength());
        // With "light/small" set, /m/light/small/ is first tried for models in /m/light/, which
        // gives /m/light/light/small/, then for those in /m/, which fits. Each step is a prefix of
        // the folder, so its length tells when the root is passed.
        for (CString models = parent; models.GetLength() >= m_root.GetLength(); models = GetParent(models)) {
            const CString results = m_settings.GetResultFolder(models, m_root);
            if (results.Right(name.GetLength()).CompareNoCase(name) == 0 && fileIsSameFile(folder, results))
                return true;
        }
        return false;
    }

    const CBatchSettings& m_settings;
    const CString m_root;
    std::map<CString, bool> m_known;
};

}

CStringArray GetSelectedFiles(const _BatchOmbrevaxOptions& host) {
    CStringArray files = host.files;
    if (host.flags & BATCH_WITH_ALBUM)
        for (const CString& file : host.albumFiles) files.Add(fileMakeAbsolutePath(host.sourceFolder, file));
    return files;
}

CBatchSources::CBatchSources(const CBatchSettings& settings, const CStringArray& names,
                             const std::function<bool(const CString&)>& entersNext) {
    // Shared by all searches: after a cancel, later folders are not entered either, and entersNext
    // is not asked again.
    bool isEnded = false;
    const auto search = [&](const CString& folder) {
        CSource source{folder, folder, {}};
        fileSlashTerminate(source.root);
        const auto enters = [&](const CString& place) {
            if (place == source.root) return !isEnded;
            if (!settings.withSubfolders) return false;
            isEnded = isEnded || !entersNext(place);
            return !isEnded;
        };
        source.files = FindModels(source.root, enters, m_unreadFolders);
        source.files = GetModels(source, settings); // earlier results are none, also when others are to go elsewhere
        for (const CString& file : source.files) m_roots[file] = source.root;
        m_sources.push_back(std::move(source));
    };
    if (!settings.sourceFolder.IsEmpty())
        search(settings.sourceFolder);
    else
        for (const CString& name : names)
            if (fileIsDirectory(name, true))
                search(name);
            else
                m_sources.push_back({name, {}, {name}});
    LeaveOutResults(settings);
}

/// But for those in the folders that the settings name for results.
CStringArray CBatchSources::GetModels(const CSource& source, const CBatchSettings& settings) {
    CStringArray models = source.files;
    const CString& root = source.root;
    // A file that was named itself is kept wherever it lies. Results in one common folder need no
    // check until that folder exists; with besideEach there is no single folder to ask for.
    if (root.IsEmpty() || !(settings.besideEach || fileExists(settings.GetResultFolder(root, root)))) return models;
    CResultFolders results(settings, root);
    std::erase_if(models, [&](const CString& file) { return results.Contains(fileStripName(file)); });
    return models;
}

void CBatchSources::LeaveOutResults(const CBatchSettings& settings) {
    const CStringArray before = std::exchange(m_files, {});
    m_emptyFolders.RemoveAll();
    for (const CSource& source : m_sources) {
        const CStringArray models = GetModels(source, settings);
        // Where some of it could not be read, nobody knows.
        const bool isUnread = std::ranges::any_of(
            m_unreadFolders, [&](const auto& unread) { return unread.first.Find(source.root) == 0; });
        if (models.IsEmpty() && !isUnread) m_emptyFolders.Add(source.name);
        m_files.Append(models);
    }
    // Must come before the comparison, as the earlier list has lost its repeats, too.
    DropRepeatedFiles();
    if (std::ranges::equal(m_files, before)) return;
    m_known = {};
    for (const CString& file : m_files) m_known.Add(file);
}

/// A file may be named twice, or lie in a folder that is named, too. A link of another name is meant for a model
/// itself.
void CBatchSources::DropRepeatedFiles() {
    std::set<std::filesystem::path> known;
    std::erase_if(m_files, [&](const CString& file) {
        std::error_code none;
        const std::filesystem::path path = absolute(std::filesystem::path(ToUtf8(file)), none);
        // Links are resolved in the folder but not in the file name. If /n links to /m, /n/a.obj
        // repeats /m/a.obj, while a link /m/b.obj to that model stays in the list. The first of
        // several equal paths is kept.
        return !known.insert(weakly_canonical(path.parent_path(), none) / path.filename()).second;
    });
}

// A file that was named itself has no entry; GetResultFolder relies on the empty root to tell it
// from one that was found.
CString CBatchSources::GetRoot(const CString& file) const { return GetValueOr(m_roots, file, {}); }

std::vector<std::pair<CString, CString>> CBatchSources::GetFailures() const {
    std::vector<std::pair<CString, CString>> failures(m_unreadFolders.begin(), m_unreadFolders.end());
    for (const CString& folder : m_emptyFolders) failures.push_back({folder, LoadStringW(TEXT_NO_MODELS)});
    return failures;
}
