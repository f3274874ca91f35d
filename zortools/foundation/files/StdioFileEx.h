#pragma once

#include "platform/core/File.h"
#include "platform/core/Text.h"
#include "zortools/foundation/containers/LargeArray.h"
#include "zortools/foundation/text/ScanText.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>

/// The text file of every reader and writer, with a buffer of its own.
///
/// Text is read as its byte-order mark says, else as UTF-8 where a line is valid UTF-8, else as Windows-1252; it is
/// written as UTF-8 with "\n". A file opened with `modeCreate | modeWrite` replaces the old one when `Close` returns;
/// an exception there, `Abort` or the destructor leave the old file as it was.
class CStdioFileEx : public CFile {
public:
    // Beside the flags of `CFile`:
    static constexpr uint32_t typeText = 0x4000;       ///< heeds the byte-order mark when reading
    static constexpr uint32_t writeUtf16 = 0x10000000; ///< writes text as UTF-16 with a byte-order mark
    static constexpr unsigned kUtf8 = 65001, kWindows1252 = 1252;

    CStdioFileEx();
    /// Throws `CFileException` when the file cannot be opened.
    CStdioFileEx(const CString& path, uint32_t flags);
    ~CStdioFileEx() override;

    bool Open(const CString& path, uint32_t flags, CFileException* reason = nullptr);
    bool IsOpen() const { return m_disk != nullptr; }
    void Close() override;
    void Abort() override;

    /// True when the file starts with the little-endian UTF-16 mark; false also when it cannot be read.
    static bool IsFileUnicode(const CString& path);
    bool IsFileUnicodeText() const { return m_isUnicode; }

    /// The next line without its end; false at the end of the file.
    bool ReadString(CString& line);
    /// The same as bytes (UTF-8 or whatever the file holds), valid until the next call. The fast way to parse.
    bool ReadLine(std::string_view& line);
    /// Everything from the current position to the end; valid until the file is closed or read on. The position stays.
    std::string_view ReadAll();
    /// A line's or a name's bytes as text, by this file's code page.
    CString Decode(std::string_view bytes) const;
    /// Reads and drops lines, from the start of the file when `fromCurrent` is false.
    void SkipLines(unsigned count, bool fromCurrent);
    /// Reads fields from the current position as `ScanText` does; −1 at the end of the file.
    template <class... Fields> int FScanfS(std::string_view format, Fields&... fields) {
        return Scan(format, {ScanField(&fields)...});
    }

    /// Writes the text without adding a line end.
    void WriteString(std::wstring_view text);

    /// Code page of text without a mark: 0, the default, is UTF-8 as described above. So is one that the system
    /// does not know. Characters that a code page lacks are written as "#".
    void SetCodePage(unsigned codePage) { m_codePage = codePage; }
    /// Length in characters of a UTF-16 file, in bytes of any other; 0 when closed.
    uint64_t GetCharCount() const;

    size_t Read(void* bytes, size_t count) override {
        if (count == 0 || count > m_end - m_at) return ReadAcross(bytes, count);
        std::memcpy(bytes, m_window.data() + m_at, count);
        m_at += count;
        return count;
    }
    void Write(const void* bytes, size_t count) override {
        if (count == 0 || count > m_capacity - m_at) return WriteAcross(bytes, count);
        std::memcpy(m_window.data() + m_at, bytes, count);
        m_at += count;
        m_end = std::max(m_end, m_at);
        m_changed = true;
    }
    uint64_t Seek(int64_t offset, SeekPosition from) override;
    uint64_t GetPosition() const override { return m_start + m_at; }
    uint64_t GetLength() const override;
    void SetLength(uint64_t length) override;
    void Flush() override;

private:
    /// Throws when the file is not open.
    CFile& GetDisk() const;
    size_t ReadAcross(void* bytes, size_t count);
    void WriteAcross(const void* bytes, size_t count);
    void Reserve(size_t capacity);
    bool LoadMore();
    void StoreWindow();
    void ConvertUtf16(bool bigEndian);
    int Scan(std::string_view format, std::initializer_list<ScanField> fields);

    // The window: `m_end` bytes of the file, which start at its byte `m_start`. Reading and writing happen at `m_at`.
    std::unique_ptr<CFile> m_disk;
    CLargeArray<char> m_window;
    size_t m_capacity = 0;
    size_t m_at = 0;
    size_t m_end = 0;
    uint64_t m_start = 0;
    uint64_t m_diskPosition = 0;
    bool m_changed = false; // the window holds bytes that the disk has not
    bool m_whole = false;   // the window is all there is

    uint32_t m_flags = 0;
    unsigned m_codePage = 0;
    bool m_isUnicode = false;
    uint64_t m_markLength = 0; // a text starts behind its byte-order mark
    uint64_t m_charCount = 0;
};
