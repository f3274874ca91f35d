#pragma once

#include "platform/core/Array.h"
#include "platform/core/Time.h"

#include <memory>

struct zip;

/// One entry of a zip archive. Folders inside an archive are separated by "/".
class CZipHeader {
public:
    const CString& GetFileName() const { return m_name; }
    uint64_t GetUncompressedSize() const { return m_size; }
    CTime GetTime() const { return m_time; }
    bool IsDirectory() const { return m_name.Right(1) == L"/"; }

private:
    friend class CZip;
    CString m_name;
    uint64_t m_size = 0;
    CTime m_time;
};

/// A zip archive. Changes are on disk when `Close` returns; until then, and when it throws, the old archive stays.
/// Failures of the archive itself are thrown as `CFileException`.
class CZip {
public:
    enum Mode { OPEN, OPEN_READ_ONLY, CREATE };
    enum Case { CASE_ANY, CASE_SENSITIVE, CASE_INSENSITIVE }; ///< any: an exact match is preferred

    /// Does nothing when an archive is open already.
    void Open(const CString& path, Mode mode = OPEN_READ_ONLY);
    /// With `updateTime` the archive gets the time of its latest entry.
    void Close(bool updateTime = false);
    bool IsClosed() const { return m_archive == nullptr; }
    bool IsReadOnly() const;
    const CString& GetArchivePath() const { return m_path; }

    int GetCount(bool filesOnly = false) const;
    bool GetFileInfo(CZipHeader& header, int index) const;
    /// The index of an entry by its whole name, or by the part behind its folders; −1 when there is none.
    int FindFile(const CString& name, Case letterCase = CASE_ANY, bool nameOnly = false) const;
    /// Fills in the entries whose whole name, or only the part behind the folders, matches a pattern with "*" and "?".
    int FindMatchingFiles(CArray<int>& indices, const CString& pattern, bool fullPath) const;

    /// Adds a file or replaces the entry of that name. The file is read when the archive is closed and must stay until
    /// then. Levels go from 0, stored, to 9; −1 is the usual one.
    bool AddNewFile(const CString& path, const wchar_t* nameInZip, int level = -1);
    /// Named after the file, with its folders if wanted.
    bool AddNewFile(const CString& path, bool fullPath, int level = -1);
    /// Writes an entry into a folder, below its own folders if wanted. Whatever the entry is called, nothing is written
    /// outside that folder. False when the entry is damaged or can't be written.
    bool ExtractFile(int index, const CString& folder, bool fullPath, const CString& newName = {});
    void DeleteFiles(const CStringArray& names);
    /// Renames entries within their folders. The arrays keep the pairs that were renamed.
    bool RenameFiles(CStringArray& oldNames, CStringArray& newNames);

    /// Splits a path that runs through an archive ("a/b.zip/dir/name") into the archive's and the path inside.
    static bool ExtractDirInfo(CString& path, CString& inner, bool slashTerminate);

private:
    struct Discard {
        void operator()(zip* archive) const;
    };
    void Reopen();
    [[noreturn]] void ThrowError(zip* archive) const;

    std::unique_ptr<zip, Discard> m_archive;
    CString m_path;
};
