/*
 * Takes a path apart once, in `Init`, and keeps the parts. `Init` first settles whether the path
 * is a folder, because a folder ends there with no name, extension or registered format. For a
 * file it then picks a format from the registry, and `TryNextParser` walks on through the others
 * of the same extension. The free functions at the end build a temporary object, so they too may
 * ask the disk.
 */
#include "zortools/foundation/filetypes/FileInfo.h"

#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/Shortcut.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"

#include <cstdlib>
#include <memory>

namespace {

/// The folder's absolute path, with links resolved; the folder itself when it does not exist.
CString ResolveFolder(const CString& folder) {
    // With a null buffer `realpath` allocates the result by `malloc`, hence `free` as the deleter.
    const std::unique_ptr<char, decltype(&std::free)> path(::realpath(ToUtf8(folder).c_str(), nullptr), &std::free);
    CString resolved = path ? CString(FromUtf8(path.get())) : folder;
    fileSlashTerminate(resolved);
    return resolved;
}

/// The folder's path without its last component and without the "/" at its end.
int LastComponent(const CString& folder) { return folder.Left(folder.GetLength() - 1).ReverseFind(L'/') + 1; }

}

void CFileInfo::Init(const CFileNameSpec& spec, _FILEINFO_TYPE type) {
    *this = CFileInfo();
    m_completeName = spec.GetFileName();
    m_format.m_class = spec.GetClass();
    if (m_completeName.IsEmpty()) return;

    const int nameStart = m_completeName.ReverseFind(L'/') + 1;
    m_root = fileGetRoot(m_completeName);
    // A bare name has `nameStart` 0 and counts as a file without a look at the disk, unless the
    // caller asks for a folder.
    m_isDirectory = type == FILEINFO_DIRECTORY ||
                    (type != FILEINFO_FILE && nameStart > 0 && fileIsDirectory(m_completeName, false));
    m_folder = m_isDirectory ? m_completeName : m_completeName.Left(nameStart);
    fileSlashTerminate(m_folder);
    if (type == FILEINFO_ANY && !m_folder.IsEmpty() && fileIsPathRelative(m_folder)) m_folder = ResolveFolder(m_folder);
    if (m_isDirectory) {
        m_completeName = m_folder;
        m_format.m_class = kDirectoryClass;
        return;
    }

    const CString name = m_completeName.Mid(nameStart);
    m_extension = fileGetExtension(name);
    m_name = fileRemoveExtension(name);
    const unsigned classCode = m_format.m_class;
    if (!classCode || !fileGetExtensionInfo(classCode, m_format)) fileGetFileExt(m_extension, m_format);
    // The fallback by extension overwrites the whole record, so the class asked for is put back,
    // even when no registered format has it.
    m_format.m_class = classCode;
    m_canTryAnother = spec.IsDefaultParserChoice() && GetParserNbr() > 1;
}

// In "/a/b/" the last component starts at 3, so this returns 5 - 3 - 1 = 1 character, "b", and the
// parent is the first 3 characters, "/a/".
CString CFileInfo::GetTopDirectory() const {
    return m_folder.Mid(LastComponent(m_folder), m_folder.GetLength() - LastComponent(m_folder) - 1);
}

CString CFileInfo::GetParentDirectory() const { return m_folder.Left(LastComponent(m_folder)); }

unsigned CFileInfo::GetParserNbr() const { return fileGetParserCount(m_extension); }

void CFileInfo::TryNextParser() {
    if (!m_canTryAnother) return;
    // With three formats the first call goes to index 1 and leaves one more to try; the second
    // goes to index 2, where 2 + 1 < 3 fails, and further calls do nothing.
    const bool found = fileGetFileExt(m_extension, m_format, ++m_parserIndex);
    m_canTryAnother = found && m_parserIndex + 1 < GetParserNbr();
}

bool CFileInfo::IsShortcut() const { return fileIsShortcut(m_completeName); }

CString CFileInfo::ResolveShortcut() const {
    CShortcut shortcut;
    return shortcut.Init(m_completeName) ? shortcut.GetLinkPath() : m_completeName;
}

bool CFileInfo::IsSameFile(const CString& other) const { return fileIsSameFile(m_completeName, other); }

bool CFileInfo::IsSameDir(const CString& other) const { return fileIsSameDir(m_completeName, other); }

int CFileInfo::GetDigitInfo(CString& sequenceName, CString& digits, bool star) const {
    // Digits in the extension, as in ".mp3", do not count.
    return FindLastNumber(m_name, sequenceName, digits, star);
}

CString fileTopDirectory(const CString& path) { return CFileInfo({path, 0}).GetTopDirectory(); }

// Leaves the path alone when it returns false, so a caller can climb in a loop: "/a/" becomes "/",
// and the next call stops.
bool fileGetParentDirectory(CString& path) {
    const CString parent = CFileInfo({path, 0}).GetParentDirectory();
    if (parent.IsEmpty() || fileCompareDirectory(path, parent) == DIR_SAME) return false;
    path = parent;
    return true;
}

CString fileCutName(const CString& path, int maxLength) {
    if (maxLength == -1) return path;
    const CFileInfo info({path, 0});
    // For ".tga" a limit of 20 leaves 16 characters for the name; a limit of 10 would leave 6, so
    // 8 are kept and the result has 12. The folder is not counted.
    const int room = maxLength - info.GetExtension().GetLength();
    return info.GetPath() + info.GetNameWithoutExt().Left(room < 9 ? 8 : room) + info.GetExtension();
}
