/*
 * Works out which folder the results of a batch run go to, from the source, the destination mode
 * and the folder text the user entered. GetSrcFolder picks the folder to start from, GetDstFolder
 * joins the entry to it for one file, and the creation and the description of the destination
 * build on these. GetDstFolder quietly puts the default results folder in place of an entry that
 * can't be used, so it is CheckDstFolder that reports such an entry.
 */
#include "zortools/foundation/files/BatchInfo.h"

#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <algorithm>

namespace {

// A bare file name gives "./", so that it can be compared and joined like others; an empty name
// stays empty.
CString GetFolder(const CString& file) {
    const CString folder = fileStripName(file);
    return folder.IsEmpty() && !file.IsEmpty() ? L"./" : folder;
}

/// Short, and fit to stand in a text with markup.
CString ToShownFolder(const CString& folder) {
    constexpr int kMaxChars = 35;
    // Shortened before escaping, since a cut through escaped text could split an escape.
    return EscapeMarkup(fileCompactPath(folder, kMaxChars));
}

/// The folder named from another one, ending with "/".
CString GetFolderFrom(const CString& base, const CString& name) {
    CString folder = fileMakeAbsolutePath(base, name);
    // fileMakeAbsolutePath sees to the slash just for folders on disk, and a results folder may
    // not exist yet.
    fileSlashTerminate(folder);
    return folder;
}

}

BatchInfo::BatchInfo() : m_dstFolder(LoadStringW(TEXT_RESULTS_DIRECTORY)) {}

// An empty list counts as not in one folder, so GetSrcFolder may read files[0] whenever the flag
// is set.
BatchInfo::Files::Files(const CStringArray& list)
    : files(list), inOneFolder(!list.IsEmpty() && std::ranges::all_of(list, [&](const CString& file) {
          return fileCompareDirectory(GetFolder(file), GetFolder(list[0])) == DIR_SAME;
      })) {}

// From here on FOLDER_OR_ALBUM means the album, even if its list is empty.
void BatchInfo::SetAlbumFiles(const CStringArray& files, const CString& name) {
    m_album = Files(files);
    m_albumName = name;
    m_isAlbum = true;
}

// `force` stands in for m_recreateTree alone; the run must still recurse through a folder and
// gather its results in one.
bool BatchInfo::CanRecreateFolderTree(bool force) const {
    return (m_recreateTree || force) && m_recurse && IsFolderMode() && m_destination == ONE_FOLDER;
}

// `sameFolder` tells whether the result holds for the whole run. When it comes back false, the
// result is the folder of `file` for selected files, and empty for an album.
CString BatchInfo::GetSrcFolder(bool& sameFolder, const CString& file) const {
    sameFolder = true;
    if (IsFolderMode()) return m_srcFolder;
    if (m_source == SELECTED_FILES && (m_destination != ONE_FOLDER || !m_isAlbum)) {
        sameFolder = m_selected.inOneFolder;
        return GetFolder(sameFolder ? m_selected.files[0] : file);
    }
    // Album results gathered in one folder start from m_albumName, whether the run takes the album
    // or a selection from it.
    if (m_source == SELECTED_FILES || m_destination == ONE_FOLDER) return m_albumName;
    sameFolder = m_album.inOneFolder;
    return sameFolder ? GetFolder(m_album.files[0]) : CString();
}

bool BatchInfo::IsDstValid(bool silent) const {
    const unsigned rules = NAME_IS_PATH | NAME_MAY_BE_RELATIVE | (silent ? +NAME_CHECK_IS_SILENT : 0);
    // An absolute entry fits ONE_FOLDER alone: joined to a source folder, it would replace that
    // folder instead of extending it.
    return fileIsValidFileName(m_dstFolder, rules) && (m_destination == ONE_FOLDER || fileIsPathRelative(m_dstFolder));
}

CString BatchInfo::GetDstFolder(const CString& sourceFile) const {
    bool sameFolder;
    const CString entry = IsDstValid(true) ? m_dstFolder : LoadStringW(TEXT_RESULTS_DIRECTORY);
    if (m_destination == SUB_FOLDER) return GetFolderFrom(GetFolder(sourceFile), entry);
    CString source = GetSrcFolder(sameFolder, sourceFile);
    if (m_destination == SOURCE_FOLDER) return sourceFile.IsEmpty() ? source : GetFolder(sourceFile);
    if (source.IsEmpty()) return {};
    const CString folder = GetFolderFrom(source, entry);
    // The slash keeps "/a/bc/" from passing as a folder below "/a/b".
    fileSlashTerminate(source);
    const CString sourceOfFile = GetFolder(sourceFile);
    const bool below = CanRecreateFolderTree() && sourceOfFile.Str().starts_with(source.Str());
    // With source "/a/", entry "out" and file "/a/b/c.jpg", the part "b/" is carried over and
    // gives "/a/out/b/".
    return below ? folder + sourceOfFile.Mid(source.GetLength()) : folder;
}

bool BatchInfo::CreateDstFolder(const CString& sourceFile) const {
    return fileCreateDirectory(GetDstFolder(sourceFile), true);
}

bool BatchInfo::CheckDstFolder(bool showMessages) const {
    bool sameFolder;
    if (m_destination == SOURCE_FOLDER) return fileDirectoryExists(GetSrcFolder(sameFolder));
    if (IsDstValid(!showMessages)) return true;
    if (showMessages) CMessageBox(m_destination == SUB_FOLDER ? TEXT_ENTER_RELATIVE_PATH : TEXT_ENTER_PATH);
    return false;
}

CString BatchInfo::GetInformation() const {
    bool sameFolder;
    const CString source = ToShownFolder(GetSrcFolder(sameFolder));
    const CString entry = ToShownFolder(m_dstFolder);
    switch (m_destination) {
    case SOURCE_FOLDER:
        if (CanRecurseFolder()) return FormatString(TEXT_INTO_DIRECTORY_TREE, source);
        return sameFolder ? FormatString(TEXT_INTO_DIRECTORY, source) : LoadStringW(TEXT_INTO_SOURCE_DIRECTORIES);
    case SUB_FOLDER:
        if (CanRecurseFolder()) return FormatString(TEXT_INTO_SUBDIRECTORY_TREE, entry, source);
        return sameFolder ? FormatString(TEXT_INTO_SUBDIRECTORY, entry, source)
                          : FormatString(TEXT_INTO_EACH_SUBDIRECTORY, entry);
    default: {
        // Without a file no subfolder is appended, so a recreated tree is mentioned in a sentence
        // of its own.
        const CString folder = FormatString(TEXT_INTO_DIRECTORY, ToShownFolder(GetDstFolder()));
        return CanRecreateFolderTree() ? folder + L" " + LoadStringW(TEXT_TREE_IS_RECREATED) : folder;
    }
    }
}
