#pragma once

#include "zortools/foundation/files/StdioFileEx.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>

/// Reverses the order of `count` bytes in place.
void ReverseBuffer(void* bytes, size_t count);

/// The file of a format's reader or writer.
///
/// Failures to open or to finish a file are told to the user unless the object is quiet, and answered with false.
/// Failures in between throw `CFileException`. A written file replaces the old one in `CloseFile`; without that call,
/// or when it fails, the old file stays.
class IoFile {
public:
    enum Flags : unsigned {
        QUIET = 1,
        STRICT = 4, ///< a read past the end throws `CFileException` with cause `endOfFile`
        TEXT = 8,   ///< heeds the byte-order mark of a text file
    };

    explicit IoFile(unsigned flags = QUIET) : m_flags(flags) {}
    IoFile(bool quiet, unsigned flags) : m_flags(quiet ? flags | QUIET : flags) {}

    bool OpenFile(const CString& path, bool forReading, CFileException* reason = nullptr);
    bool CloseFile(CFileException* reason = nullptr);
    /// Closes the file and deletes it. What was being written is dropped; the file that it would have replaced stays.
    void CloseAndDeleteFile();
    /// Shows the user why this file failed.
    void ReportError(const std::exception& failure) const;

    /// The rest of the file from the current position, for readers that parse in memory. Valid until the file is read
    /// on or closed; the position stays.
    std::span<const std::byte> GetBytes() { return std::as_bytes(std::span(m_file.ReadAll())); }
    std::string_view GetText() { return m_file.ReadAll(); }

    /// False when the file ends before `count` bytes.
    bool FileRead(void* bytes, size_t count) { return CheckRead(m_file.Read(bytes, count) == count); }
    /// Returns how many bytes there were.
    size_t FileBufferRead(void* bytes, size_t count);
    /// One value, or several, stored in the other byte order.
    bool FileReverseRead(void* value, size_t size) { return FileReverseRead(value, 1, size); }
    bool FileReverseRead(void* values, size_t count, size_t size);
    bool ReadString(CString& line) { return CheckRead(m_file.ReadString(line)); }

    void FileWrite(const void* bytes, size_t count) { m_file.Write(bytes, count); }
    void FileReverseWrite(const void* value, size_t size) { FileReverseWrite(value, 1, size); }
    void FileReverseWrite(const void* values, size_t count, size_t size);
    void WriteChar(int8_t value) { Put(value); }
    void WriteUChar(uint8_t value) { Put(value); }
    void WriteShort(int16_t value) { Put(value); }
    void WriteUShort(uint16_t value) { Put(value); }
    void WriteInt(int32_t value) { Put(value); }
    void WriteUInt(uint32_t value) { Put(value); }
    void WriteLong(int32_t value) { Put(value); }
    void WriteULong(uint32_t value) { Put(value); }
    void WriteFloat(float value) { Put(value); }
    void WriteString(std::wstring_view text) { m_file.WriteString(text); }

    uint64_t FileGetLength() const { return m_file.GetLength(); }
    uint64_t FileGetPosition() const { return m_file.GetPosition(); }
    void FileSeek(int64_t offset, CFile::SeekPosition from = CFile::begin) { m_file.Seek(offset, from); }

    void Flush() { m_file.Flush(); }

    /// The file itself, for archives and for reading and writing text lines.
    CStdioFileEx& GetTextFile() { return m_file; }
    const CString& GetFileName() const { return m_path; }
    /// Its folder, and its name without that.
    CString GetFilePath() const;
    CString GetName() const;
    bool IsWriting() const { return m_writing; }
    bool IsBinaryMode() const { return !(m_flags & TEXT); }

private:
    template <class T> void Put(T value) { m_file.Write(&value, sizeof value); }
    bool CheckRead(bool complete) const;
    bool Fail(const CFileException& failure, CFileException* reason);

    CStdioFileEx m_file;
    CString m_path;
    unsigned m_flags;
    bool m_writing = false;
    CExWaitCursor m_waitCursor{false}; // while the file is open, unless quiet
};
