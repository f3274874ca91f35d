/*
 * Takes paths apart, joins, compares and shortens them, mostly as text with "/" between the parts.
 * A closing slash marks a folder without a look at the disk; without one, the splitting functions
 * ask the disk whether the path is a folder. Comparisons by prefix first close the folder with a
 * slash, so that they match whole components. Wildcard matching and the check of entered names
 * work on the text alone.
 */
#include "zortools/foundation/files/FilePath.h"

#include "zortools/foundation/files/FileSet.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <filesystem>

namespace {

/// Where the last component starts.
int NameStart(const CString& path) { return path.ReverseFind(L'/') + 1; }

/// Where the extension starts; the length when there is none. That of a compressed model says what is in it.
int ExtensionStart(const CString& path) {
    constexpr std::wstring_view kCompressed = L".wrl.gz";
    int dot = path.ReverseFind(L'.');
    // For "a.wrl.gz" this moves the start from ".gz" back to ".wrl.gz".
    if (path.Right(int(kCompressed.size())).CompareNoCase(kCompressed) == 0)
        dot = path.GetLength() - int(kCompressed.size());
    // A dot in a folder's name, as in "a.b/c", lies before the last component and doesn't count,
    // nor does the -1 for no dot. A name like ".x" is all extension.
    return dot >= NameStart(path) ? dot : path.GetLength();
}

}

CString fileGetExtension(const CString& path) { return path.Mid(ExtensionStart(path)); }

CString fileRemoveExtension(const CString& path) { return path.Left(ExtensionStart(path)); }

CString fileStripName(const CString& path) {
    // If "/a/b" is a folder on disk the result is "/a/b/", otherwise "/a/".
    if (!fileIsDirectory(path, false)) return path.Left(NameStart(path));
    CString folder = path;
    fileSlashTerminate(folder);
    return folder;
}

CString fileStripPath(const CString& path, bool removeExtension) {
    // Matches fileStripName, which counts the whole of such a path as folder.
    if (fileIsDirectory(path, false)) return {};
    const CString name = path.Mid(NameStart(path));
    return removeExtension ? fileRemoveExtension(name) : name;
}

CString fileStripPathAndExtension(const CString& path) { return fileStripPath(path, true); }

CString fileGetRoot(const CString& path) { return path.Left(fileIsPathRelative(path) ? 0 : 1); }

void fileSlashTerminate(CString& path) {
    if (!path.IsEmpty() && !fileIsSlashTerminated(path)) path += L'/';
}

void fileRemoveSlashTermination(CString& path) {
    // The length test spares "/", which would otherwise become an empty, relative path.
    if (path.GetLength() > 1 && fileIsSlashTerminated(path)) path.Truncate(path.GetLength() - 1);
}

bool fileIsSlashTerminated(const CString& path) { return path.Right(1) == L"/"; }

bool fileIsPathRelative(const CString& path) { return path.Left(1) != L"/"; }

bool fileDirectoryExists(const CString& path) {
    std::error_code ignored;
    // With an error code the call doesn't throw for a file system error; a path that can't be
    // examined counts as no folder.
    return std::filesystem::is_directory(ToUtf8(path), ignored);
}

// Without `checkDisk` a closing slash settles the question, but a path that lacks one is still
// looked up on disk.
bool fileIsDirectory(const CString& path, bool checkDisk) {
    return (!checkDisk && fileIsSlashTerminated(path)) || fileDirectoryExists(path);
}

bool fileIsSameFile(const CString& a, const CString& b) {
    // Equal text is enough, whether or not the file exists.
    if (a == b) return true;
    CFileSet file;
    file.Add(a);
    return file.Contains(b);
}

bool fileIsSameDir(const CString& a, const CString& b) {
    const auto folder = [](const CString& path) {
        const CString name = fileStripName(path);
        return name.IsEmpty() ? CString(L"./") : name;
    };
    return fileIsSameFile(folder(a), folder(b));
}

// Judges the text only: links and ".." are not resolved. "/a" and "/a/b" give DIR_CONTAINS, while
// "/a/b" and "/a/bc" are different thanks to the added slashes.
DirCompare fileCompareDirectory(CString a, CString b) {
    fileSlashTerminate(a);
    fileSlashTerminate(b);
    if (a == b) return DIR_SAME;
    // Where a relative path lies depends on the current directory, so its text can't prove that
    // one folder holds the other.
    if (fileIsPathRelative(a) || fileIsPathRelative(b)) return DIR_DIFFERENT;
    if (b.Str().starts_with(a.Str())) return DIR_CONTAINS;
    return a.Str().starts_with(b.Str()) ? DIR_IS_INSIDE : DIR_DIFFERENT;
}

CString fileMakeAbsolutePath(const CString& base, const CString& path) {
    CString result = path;
    if (fileIsPathRelative(path)) {
        CString folder = base;
        fileSlashTerminate(folder);
        // Resolves "." and ".." by text, so "/a/b" and "../c" give "/a/c". A relative base leaves
        // the result relative.
        result = FromUtf8(std::filesystem::path(ToUtf8(folder + path)).lexically_normal().native());
    }
    if (fileDirectoryExists(result)) fileSlashTerminate(result);
    return result;
}

CString fileMakeRelativePath(const CString& base, const CString& path, bool noPrefix, bool plainFile) {
    CString folder = base;
    fileSlashTerminate(folder);
    // Every path starts with an empty base, so an absolute one is sorted out separately and
    // returned whole.
    if (!path.Str().starts_with(folder.Str()) || (folder.IsEmpty() && !fileIsPathRelative(path))) return path;
    const CString rest = path.Mid(folder.GetLength());
    // From base "/a", "/a/b.txt" gives "./b.txt", or "b.txt" with `plainFile`; "/a/c/b.txt" keeps
    // its "./" unless `noPrefix` is set.
    return noPrefix || (plainFile && rest.Find(L'/') < 0) ? rest : L"./" + rest;
}

CString fileCompactPath(const CString& path, int maxChars) {
    if (path.GetLength() <= maxChars) return path;
    const int room = maxChars - 4; // beside the "..."
    // Takes the slash before the name along. For 20 characters, "/home/user/pictures/cat.jpg" has
    // a room of 16, of which "/cat.jpg" uses 8, and becomes "/home/us.../cat.jpg".
    const CString name = path.Mid(std::max(NameStart(path) - 1, 0));
    if (name.GetLength() >= room) return L"..." + name.Left(room);
    return path.Left(room - name.GetLength()) + L"..." + name;
}

bool fileMatchWilcards(std::wstring_view name, std::wstring_view pattern, bool caseSensitive) {
    size_t n = 0, p = 0;
    size_t star = pattern.npos, retry = 0; // behind the last "*", and the name's part it does not cover yet
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == L'*') {
            star = ++p;
            retry = n;
        } else if (p < pattern.size() && (pattern[p] == L'?' || pattern[p] == name[n] ||
                                          (!caseSensitive && ToLower(pattern[p]) == ToLower(name[n])))) {
            n++;
            p++;
        } else if (star != pattern.npos) {
            // Lets the last star cover one more character and tries again behind it; earlier stars
            // need no second try. With "*ab" and "aab", "b" fails on the second "a", the star
            // takes the first "a", and the rest fits.
            p = star;
            n = ++retry;
        } else {
            return false;
        }
    }
    // Once the name is used up, only stars may be left, since they can cover nothing.
    return pattern.find_first_not_of(L'*', p) == pattern.npos;
}

bool fileIsValidFileName(const CString& name, unsigned rules) {
    // Returns false in each case, so a check can return it directly; the message depends on the
    // silent rule.
    const auto refuse = [&](unsigned textId) {
        if (!(rules & NAME_CHECK_IS_SILENT)) CMessageBox(textId, MB_OK);
        return false;
    };
    if (name.IsEmpty() && !(rules & NAME_MAY_BE_EMPTY)) return refuse(TEXT_NAME_IS_EMPTY);
    if (rules & NAME_IS_FILE) return name.Find(L'/') < 0 || refuse(TEXT_NAME_HAS_SLASH);
    // NAME_IS_PATH without NAME_MAY_BE_RELATIVE demands a leading slash. NAME_IS_FILE was dealt
    // with above and wins if both are set.
    if (!(rules & NAME_IS_PATH) || !fileIsPathRelative(name) || (rules & NAME_MAY_BE_RELATIVE)) return true;
    return refuse(TEXT_NO_SUCH_DIRECTORY);
}
