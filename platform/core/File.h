#pragma once

#include "platform/core/Exceptions.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// A file on disk. Failures are thrown as `CFileException`, but for `Open`, which answers and keeps the reason.
class CFile {
public:
    enum OpenFlags : uint32_t {
        modeRead = 0,
        modeWrite = 1,
        modeReadWrite = 2,
        modeCreate = 0x1000,     // made when missing, emptied when not
        modeNoTruncate = 0x2000, // with modeCreate: keeps what is there
    };
    enum SeekPosition { begin, current, end };

    CFile() = default;
    CFile(const CString& path, uint32_t flags);
    CFile(const CFile&) = delete;
    CFile& operator=(const CFile&) = delete;
    virtual ~CFile();

    bool Open(const CString& path, uint32_t flags, CFileException* reason = nullptr);
    bool IsOpen() const { return m_descriptor >= 0; }
    const CString& GetFilePath() const { return m_path; }

    /// Returns how many bytes were read: fewer than asked only at the end of the file.
    virtual size_t Read(void* bytes, size_t count);
    virtual void Write(const void* bytes, size_t count);
    virtual uint64_t Seek(int64_t offset, SeekPosition from);
    virtual uint64_t GetPosition() const;
    virtual uint64_t GetLength() const;
    virtual void SetLength(uint64_t length);
    virtual void Flush() {}
    virtual void Close();
    /// Closes without reporting anything.
    virtual void Abort();

    void SeekToBegin() { Seek(0, begin); }

protected:
    int m_descriptor = -1;
    CString m_path;
};

/// A file in memory.
class CMemFile : public CFile {
public:
    CMemFile() = default;
    /// Reads the caller's bytes, which stay his: the first change works on a copy.
    explicit CMemFile(std::span<const std::byte> bytes) : m_borrowed(bytes) {}

    std::span<const std::byte> GetBytes() const { return m_borrowed.empty() ? std::span(m_own) : m_borrowed; }

    size_t Read(void* bytes, size_t count) override;
    void Write(const void* bytes, size_t count) override;
    uint64_t Seek(int64_t offset, SeekPosition from) override;
    uint64_t GetPosition() const override { return m_position; }
    uint64_t GetLength() const override { return GetBytes().size(); }
    void SetLength(uint64_t length) override;
    void Close() override {}
    void Abort() override {}

private:
    void Own();

    std::span<const std::byte> m_borrowed; // empty once there is an own copy
    std::vector<std::byte> m_own;
    size_t m_position = 0;
};
