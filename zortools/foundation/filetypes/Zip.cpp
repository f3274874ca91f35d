/*
 * Reads, changes and unpacks zip archives through libzip, using one handle that `Open` fills and
 * `Close` gives up. Additions, deletions and renames are only noted in that handle; libzip writes
 * them when it is closed, and dropping the handle discards them. Lookups walk the entries by index
 * through `GetFileInfo`, which returns false behind the last entry and also for a closed archive,
 * so those loops need no check of their own. Entry names pass through `ToPathBelow` before they
 * become paths on the disk.
 */
#include "zortools/foundation/filetypes/Zip.h"

#include "platform/core/LibZip.h"
#include "platform/core/Numbers.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"

#include <set>
#include <vector>

namespace {

// The two parts of an entry's name; what lies on the disk has no say in them.
CString GetFolders(const CString& name) { return name.Left(name.ReverseFind(L'/') + 1); }
// "a/b.txt" gives "b.txt". Without a slash the search yields −1, so the name is taken from 0,
// whole. A folder entry such as "a/" gives an empty string.
CString WithoutFolders(const CString& name) { return name.Mid(name.ReverseFind(L'/') + 1); }

/// The path below a folder that an entry's name stands for; what would lead out of the folder is left out.
CString ToPathBelow(const CString& name) {
    CString path;
    int start = 0;
    // Tokenizing skips empty parts, so leading, doubled and trailing slashes vanish too:
    // "/../a//./b/" becomes "a/b".
    for (CString part = name.Tokenize(L"/\\", start); !part.IsEmpty(); part = name.Tokenize(L"/\\", start))
        if (part != L"." && part != L"..") path += path.IsEmpty() ? part : L"/" + part;
    return path;
}

CFileException ToException(const zip_error_t& error, const CString& path) {
    // A system error keeps its own code; of libzip's own codes only the missing file is told
    // apart.
    if (LIBZIP(zip_error_system_type)(&error) == ZIP_ET_SYS)
        return CFileException::FromSystem(LIBZIP(zip_error_code_system)(&error), path);
    const bool missing = LIBZIP(zip_error_code_zip)(&error) == ZIP_ER_NOENT;
    return CFileException(missing ? CFileException::fileNotFound : CFileException::genericException, path);
}

}

// Runs whenever `m_archive` is reset or destroyed, so an archive that is dropped without `Close`
// loses its pending changes.
void CZip::Discard::operator()(zip* archive) const { LIBZIP(zip_discard)(archive); }

void CZip::ThrowError(zip* archive) const { throw ToException(*LIBZIP(zip_get_error)(archive), m_path); }

void CZip::Open(const CString& path, Mode mode) {
    if (!IsClosed()) return;
    // With no flags the archive must exist already. `CREATE` starts empty even if there is a file
    // at that path.
    const int flags = mode == OPEN_READ_ONLY ? ZIP_RDONLY : mode == CREATE ? ZIP_CREATE | ZIP_TRUNCATE : 0;
    int code = 0;
    m_archive.reset(LIBZIP(zip_open)(ToUtf8(path).c_str(), flags, &code));
    if (m_archive) {
        m_path = path;
        return;
    }
    zip_error_t error;
    // Picks up `errno` for system errors, so no call that could change it may come between this
    // and `zip_open`.
    LIBZIP(zip_error_init_with_code)(&error, code);
    // The exception is built first because the next call frees what the error holds, and throwing
    // would skip that call.
    const CFileException failure = ToException(error, path);
    LIBZIP(zip_error_fini)(&error);
    throw failure;
}

void CZip::Close(bool updateTime) {
    if (IsClosed()) return;
    CTime latest;
    CZipHeader header;
    // The entries can be read only while the handle lives, so the latest time is gathered before
    // closing.
    for (int i = 0; updateTime && GetFileInfo(header, i); i++) latest = std::max(latest, header.GetTime());
    // When closing fails, libzip keeps the handle valid. It stays in `m_archive`, which lets the
    // error be read from it.
    if (LIBZIP(zip_close)(m_archive.get()) != 0) ThrowError(m_archive.get());
    // `zip_close` has freed the handle; `reset` would discard it a second time.
    m_archive.release();
    if (updateTime) fileSetLastWriteDate(m_path, latest);
}

/// Brings the entries and their indices up to date.
void CZip::Reopen() {
    Close();
    int code = 0;
    m_archive.reset(
        LIBZIP(zip_open)(ToUtf8(m_path).c_str(), ZIP_CREATE, &code)); // an archive without entries has no file
    if (!m_archive) throw CFileException(CFileException::genericException, m_path);
}

bool CZip::IsReadOnly() const {
    // A closed archive counts as read-only.
    return !m_archive || LIBZIP(zip_get_archive_flag)(m_archive.get(), ZIP_AFL_RDONLY, 0) == 1;
}

int CZip::GetCount(bool filesOnly) const {
    int count = 0;
    CZipHeader header;
    for (int i = 0; GetFileInfo(header, i); i++) count += !filesOnly || !header.IsDirectory();
    return count;
}

bool CZip::GetFileInfo(CZipHeader& header, int index) const {
    zip_stat_t info;
    // A negative index would turn into a huge unsigned one, so it is refused before the cast.
    if (!m_archive || index < 0 ||
        LIBZIP(zip_stat_index)(m_archive.get(), static_cast<zip_uint64_t>(index), 0, &info) != 0)
        return false;
    header.m_name = FromUtf8(info.name);
    // Some archives use backslashes. The code that splits names or recognises folders looks for
    // "/" alone, so names are unified here, and callers must search with "/".
    header.m_name.Replace(L'\\', L'/');
    header.m_size = info.size;
    header.m_time = CTime(info.mtime);
    return true;
}

int CZip::FindFile(const CString& name, Case letterCase, bool nameOnly) const {
    // The first entry that differs only in case. With entries "A.txt" and "a.txt", a search for
    // "a.txt" notes 0 here under `CASE_ANY` but goes on and returns 1; `CASE_INSENSITIVE` returns
    // 0.
    int similar = -1;
    CZipHeader header;
    for (int i = 0; GetFileInfo(header, i); i++) {
        const CString entry = nameOnly ? WithoutFolders(header.GetFileName()) : header.GetFileName();
        if (letterCase != CASE_INSENSITIVE && entry == name) return i;
        if (letterCase != CASE_SENSITIVE && similar < 0 && entry.CompareNoCase(name) == 0) similar = i;
    }
    return similar;
}

int CZip::FindMatchingFiles(CArray<int>& indices, const CString& pattern, bool fullPath) const {
    indices.RemoveAll();
    CZipHeader header;
    for (int i = 0; GetFileInfo(header, i); i++) {
        const CString& name = header.GetFileName();
        if (fileMatchWilcards(fullPath ? name : WithoutFolders(name), pattern)) indices.Add(i);
    }
    return indices.GetSize();
}

bool CZip::AddNewFile(const CString& path, const wchar_t* nameInZip, int level) {
    // Checked now because libzip reads the file only on closing, where a missing one would make
    // the whole `Close` fail.
    if (!m_archive || !fileCheckAccess(path, ACCESS_READ)) return false;
    zip* archive = m_archive.get();
    zip_source_t* source = LIBZIP(zip_source_file)(archive, ToUtf8(path).c_str(), 0, -1);
    if (!source) ThrowError(archive);
    // Case matters here: adding "a.txt" beside "A.txt" makes a second entry instead of replacing
    // the first.
    zip_int64_t index = FindFile(nameInZip, CASE_SENSITIVE);
    const bool added =
        index < 0 ? (index = LIBZIP(zip_file_add)(archive, ToUtf8(nameInZip).c_str(), source, ZIP_FL_ENC_UTF_8)) >= 0
                  : LIBZIP(zip_file_replace)(archive, static_cast<zip_uint64_t>(index), source, 0) == 0;
    if (!added) {
        // The archive takes over the source only when adding or replacing succeeds; otherwise it
        // must be freed here, before `ThrowError` leaves.
        LIBZIP(zip_source_free)(source);
        ThrowError(archive);
    }
    const zip_int32_t method = level == 0 ? ZIP_CM_STORE : ZIP_CM_DEFLATE;
    // Level −1 becomes 0, which libzip takes as the default strength of the method; 1 to 9 pass
    // unchanged.
    const auto strength = static_cast<zip_uint32_t>(std::max(level, 0));
    return LIBZIP(zip_set_file_compression)(archive, static_cast<zip_uint64_t>(index), method, strength) == 0;
}

bool CZip::AddNewFile(const CString& path, bool fullPath, int level) {
    // The raw pointer selects the overload that takes a name. The temporary string behind it lives
    // until that call returns.
    return AddNewFile(path, (fullPath ? ToPathBelow(path) : fileStripPath(path)).GetString(), level);
}

bool CZip::ExtractFile(int index, const CString& folder, bool fullPath, const CString& newName) {
    CZipHeader header;
    if (!GetFileInfo(header, index)) return false;
    const CString name = ToPathBelow(header.GetFileName());
    CString target = folder;
    fileSlashTerminate(target);
    if (fullPath) target += GetFolders(name);
    // `ToPathBelow` has removed the closing slash, so for "a/b/" the last part is "b" and the
    // folder is made under that name.
    if (header.IsDirectory()) return fileCreateDirectory(target + WithoutFolders(name), true);
    if (!target.IsEmpty() && !fileCreateDirectory(target, true)) return false;
    target += newName.IsEmpty() ? WithoutFolders(name) : ToPathBelow(newName);

    // Closes the entry on every way out, including the early returns below.
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> entry(
        LIBZIP(zip_fopen_index)(m_archive.get(), static_cast<zip_uint64_t>(index), 0), LIBZIP(zip_fclose));
    if (!entry) return false;
    try {
        CSafeFile file(target);
        std::vector<char> buffer(65536);
        zip_int64_t count;
        uint64_t left = header.GetUncompressedSize(); // more than that could fill the disk
        while ((count = LIBZIP(zip_fread)(entry.get(), buffer.data(), buffer.size())) > 0) {
            // Checked before writing: if 100 bytes are announced and a read brings 120, none of
            // those 120 are written.
            if (static_cast<uint64_t>(count) > left) return false;
            left -= static_cast<uint64_t>(count);
            file.Write(buffer.data(), static_cast<size_t>(count));
        }
        // 0 is the regular end, a negative count a read error, such as a wrong checksum. `Commit`
        // must be reached only after the end.
        if (count < 0) return false;
        file.Commit();
    } catch (const CFileException&) {
        return false;
    }
    // Done after the block above has destroyed `file`, so that no later write changes the date
    // again.
    fileSetLastWriteDate(target, header.GetTime());
    return true;
}

void CZip::DeleteFiles(const CStringArray& names) {
    // All names are resolved before anything is deleted: a deleted entry makes `GetFileInfo` fail,
    // which would end the search loops early. The set also merges names that mean the same entry,
    // and −1 stands for all that weren't found.
    std::set<int> indices;
    for (const CString& name : names) indices.insert(FindFile(name));
    indices.erase(-1);
    for (const int index : indices)
        if (LIBZIP(zip_delete)(m_archive.get(), static_cast<zip_uint64_t>(index)) != 0) ThrowError(m_archive.get());
    // Writes all pending changes, not only the deletions. Indices obtained earlier are void
    // afterwards: once entry 1 is gone, entry 2 has become 1.
    Reopen();
}

bool CZip::RenameFiles(CStringArray& oldNames, CStringArray& newNames) {
    if (oldNames.size() != newNames.size()) return false;
    CStringArray renamedOld, renamedNew;
    for (size_t i = 0; i < oldNames.size(); i++) {
        const int index = FindFile(oldNames[i]);
        // The new name is looked up with its case, so "a.txt" can become "A.txt". Earlier renames
        // already count: with "a" and "b" present, "b" to "c" followed by "a" to "b" works, but in
        // the other order "a" is skipped.
        if (index < 0 || GetFolders(oldNames[i]) != GetFolders(newNames[i]) ||
            FindFile(newNames[i], CASE_SENSITIVE) >= 0)
            continue;
        if (LIBZIP(zip_file_rename)(m_archive.get(), static_cast<zip_uint64_t>(index), ToUtf8(newNames[i]).c_str(),
                                    ZIP_FL_ENC_UTF_8) != 0)
            continue;
        renamedOld.Add(oldNames[i]);
        renamedNew.Add(newNames[i]);
    }
    oldNames = renamedOld;
    newNames = renamedNew;
    return !oldNames.IsEmpty();
}

bool CZip::ExtractDirInfo(CString& path, CString& inner, bool slashTerminate) {
    CStringArray extensions;
    fileGetExtensionArray("ZIP "_4cc, extensions, false);
    // The added slash lets a path that ends with the archive itself match too; `inner` is empty
    // then.
    const CString folders = LowerCaseString(path) + L"/";
    for (const CString& extension : extensions) {
        const int found = folders.Find(extension + L"/");
        // For "a/b.zip/dir/name" and ".zip", `found` is 3 and `end` 7, so `inner` becomes
        // "dir/name" and `path` "a/b.zip". `inner` must be taken before `path` is cut.
        if (found < 0) continue;
        const int end = found + extension.GetLength();
        inner = path.Mid(end + 1);
        path.Truncate(end);
        if (slashTerminate) fileSlashTerminate(path);
        return true;
    }
    return false;
}
