/*
 * Gives a file one movable window in memory, through which reading, writing and seeking pass.
 * Small reads and writes stay in the window; the Across methods take over at its edge, where
 * LoadMore fetches bytes and StoreWindow puts changed ones back. Open picks a CSafeFile for a file
 * that is written anew, which Close commits, and a CReadFile otherwise. UTF-16 text is converted
 * as a whole on opening, after which the window stands for the entire file and the disk is no
 * longer read.
 */
#include "zortools/foundation/files/StdioFileEx.h"

#include "platform/core/CodePage.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/threads/Parallel.h"

#include <atomic>
#include <cerrno>
#include <string>
#include <unistd.h>

namespace {

constexpr size_t kWindowSize = 1 << 18;

class CReadFile : public CFile {
public:
    /// Reads what follows a place, on all cores. False when there is less than that.
    bool ReadAt(uint64_t place, char* bytes, size_t count) const {
        std::atomic<bool> isComplete = true;
        ParallelFor(count, 4 << 20, [&](size_t begin, size_t end) {
            while (begin < end) {
                // pread takes its own offset and leaves the file position alone, so the threads
                // can share the descriptor and `m_diskPosition` stays true.
                const ssize_t read =
                    ::pread(m_descriptor, bytes + begin, end - begin, static_cast<off_t>(place + begin));
                if (read <= 0) break;
                begin += static_cast<size_t>(read);
            }
            // The read stopped early, by an error or at the end of the file. The bytes then have
            // gaps, and the caller must not count them.
            if (begin < end) isComplete = false;
        });
        return isComplete;
    }
};

std::string GetEncodingName(unsigned codePage) { return "CP" + std::to_string(codePage); }

std::string Encode(std::wstring_view text, unsigned codePage) {
    constexpr char kMissing = '#';
    if (codePage == CStdioFileEx::kWindows1252) return ToCodePage1252(text, kMissing);
    // A code page that ToCodePage cannot serve falls through to UTF-8.
    if (codePage != 0 && codePage != CStdioFileEx::kUtf8)
        if (auto bytes = ToCodePage(text, GetEncodingName(codePage), kMissing)) return *bytes;
    return ToUtf8(text);
}

/// The number of bytes of a byte-order mark at the start of the text.
size_t GetMarkLength(std::string_view text) {
    if (text.starts_with("\xEF\xBB\xBF")) return 3;
    return text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF") ? 2 : 0;
}

}

CStdioFileEx::CStdioFileEx() = default;

CStdioFileEx::CStdioFileEx(const CString& path, uint32_t flags) {
    CFileException reason(CFileException::none);
    if (!Open(path, flags, &reason)) throw reason;
}

CStdioFileEx::~CStdioFileEx() = default;

bool CStdioFileEx::Open(const CString& path, uint32_t flags, CFileException* reason) {
    // Whatever an earlier file had not yet stored is dropped here, not written; call Close first
    // to keep it.
    Abort();
    const uint32_t access = flags & (modeWrite | modeReadWrite);
    if ((flags & modeCreate) && !(flags & modeNoTruncate) && access) {
        auto disk = std::make_unique<CSafeFile>();
        if (!disk->Create(path, reason)) return false;
        m_disk = std::move(disk);
    } else {
        auto disk = std::make_unique<CReadFile>();
        // Only the flags that CFile knows are passed on; `typeText` and `writeUtf16` are this
        // class's own.
        if (!disk->Open(path, flags & (modeWrite | modeReadWrite | modeCreate | modeNoTruncate), reason)) return false;
        m_disk = std::move(disk);
    }
    m_path = path;
    m_flags = flags;
    Reserve(kWindowSize);
    if (access || !(flags & typeText)) return true;
    try {
        LoadMore();
        const std::string_view start(m_window.data(), m_end);
        // Reading starts behind the mark: at byte 3 for UTF-8, at 0 without a mark. A length of 2
        // means UTF-16, big-endian when 0xFE comes first.
        m_at = m_markLength = GetMarkLength(start);
        if (m_at == 2) ConvertUtf16(start[0] == '\xFE');
    } catch (const CFileException& failure) {
        if (reason) *reason = failure;
        Abort();
        return false;
    }
    return true;
}

void CStdioFileEx::Close() {
    if (!m_disk) return;
    // An exception here skips the commit, so the old file stays in place.
    StoreWindow();
    if (auto* safe = dynamic_cast<CSafeFile*>(m_disk.get()))
        safe->Commit();
    else
        m_disk->Close();
    Abort();
}

// Drops the window without storing it. The flags and the code page stay, so a code page set before
// Open still holds afterwards.
void CStdioFileEx::Abort() {
    m_disk.reset();
    m_window = {};
    m_capacity = m_at = m_end = 0;
    m_start = m_diskPosition = m_markLength = m_charCount = 0;
    m_changed = m_whole = m_isUnicode = false;
}

bool CStdioFileEx::IsFileUnicode(const CString& path) {
    try {
        char mark[2] = {};
        CFile file(path, modeRead);
        return file.Read(mark, 2) == 2 && mark[0] == '\xFF' && mark[1] == '\xFE';
    } catch (const CFileException&) {
        return false;
    }
}

uint64_t CStdioFileEx::GetCharCount() const {
    if (!IsOpen()) return 0;
    return m_isUnicode ? m_charCount : GetLength();
}

CFile& CStdioFileEx::GetDisk() const {
    if (!m_disk) throw CFileException::FromSystem(EBADF, m_path);
    return *m_disk;
}

// --- The window

void CStdioFileEx::Reserve(size_t capacity) {
    // Only grows. The bytes move to new memory, so views and pointers into the window end here.
    if (capacity <= m_capacity) return;
    CLargeArray<char> window(capacity);
    if (m_end) std::memcpy(window.data(), m_window.data(), m_end);
    m_window = std::move(window);
    m_capacity = capacity;
}

/// Writes the window's bytes to the disk when they are newer.
void CStdioFileEx::StoreWindow() {
    if (!m_changed) return;
    // Skips the seek when the disk already stands at the window's start, as it does when a file is
    // written in order.
    if (m_diskPosition != m_start) m_diskPosition = m_disk->Seek(static_cast<int64_t>(m_start), begin);
    m_disk->Write(m_window.data(), m_end);
    m_diskPosition += m_end;
    // Cleared only after the write, so that a failed one leaves the window marked as changed.
    m_changed = false;
}

/// Adds bytes of the disk to the window, which forgets what lies before the current position when it is full. False at
/// the end of the file.
bool CStdioFileEx::LoadMore() {
    // The window holds converted text, whose positions have nothing to do with the bytes on the
    // disk.
    if (m_whole) return false;
    CFile& disk = GetDisk();
    StoreWindow();
    // With `m_at` at 0 there is nothing to forget, so the window doubles; this is how a line
    // longer than the window fits. Otherwise the unread rest moves to the front: with 262144 bytes
    // and `m_at` at 262000, 144 bytes move and 262000 become free.
    if (m_end == m_capacity) {
        if (m_at == 0) Reserve(m_capacity * 2);
        std::memmove(m_window.data(), m_window.data() + m_at, m_end - m_at);
        m_start += m_at;
        m_end -= m_at;
        m_at = 0;
    }
    const uint64_t from = m_start + m_end;
    if (m_diskPosition != from) m_diskPosition = disk.Seek(static_cast<int64_t>(from), begin);
    const size_t count = disk.Read(m_window.data() + m_end, m_capacity - m_end);
    m_diskPosition += count;
    m_end += count;
    return count > 0;
}

/// Reads over the window's end.
size_t CStdioFileEx::ReadAcross(void* bytes, size_t count) {
    auto* out = static_cast<char*>(bytes);
    size_t left = count;
    while (left > 0) {
        // The end of the file ends the loop, and the caller gets a smaller count instead of an
        // exception.
        if (m_at == m_end && !LoadMore()) break;
        const size_t part = std::min(left, m_end - m_at);
        std::memcpy(out, m_window.data() + m_at, part);
        m_at += part;
        out += part;
        left -= part;
    }
    return count - left;
}

void CStdioFileEx::WriteAcross(const void* bytes, size_t count) {
    // A closed file has a capacity of 0, so a write to it ends up here and not in the window.
    if (!IsOpen()) throw CFileException::FromSystem(EBADF, m_path);
    const auto* in = static_cast<const char*>(bytes);
    while (count > 0) {
        if (m_at == m_capacity) {
            StoreWindow();
            m_start += m_end;
            m_at = m_end = 0;
        }
        const size_t part = std::min(count, m_capacity - m_at);
        // The part is not empty and fits, so Write copies it and does not call back here.
        Write(in, part);
        in += part;
        count -= part;
    }
}

uint64_t CStdioFileEx::Seek(int64_t offset, SeekPosition from) {
    const uint64_t base = from == begin ? 0 : from == current ? GetPosition() : GetLength();
    uint64_t target = base + static_cast<uint64_t>(offset);
    // A negative offset is added modulo 2^64. From 10, −3 gives 7, while −20 wraps to a huge
    // number above the base, which means a place before the start.
    if (offset < 0 && target > base) throw CFileException(CFileException::genericException, m_path);
    // Seeking to 0 lands behind the mark, so that the mark is not read as text.
    target = std::max(target, m_markLength);
    if (target >= m_start && target <= m_start + m_end) {
        m_at = static_cast<size_t>(target - m_start);
    } else if (m_whole) {
        m_at = m_end;
    } else {
        StoreWindow();
        // Leaves an empty window at the target; the disk itself is moved only by the next LoadMore
        // or StoreWindow.
        m_start = target;
        m_at = m_end = 0;
    }
    return GetPosition();
}

uint64_t CStdioFileEx::GetLength() const {
    // Bytes not yet stored may reach beyond what the disk has.
    return m_whole ? m_end : std::max(GetDisk().GetLength(), m_changed ? m_start + m_end : 0);
}

void CStdioFileEx::SetLength(uint64_t length) {
    const uint64_t position = GetPosition();
    StoreWindow();
    GetDisk().SetLength(length);
    // The window may hold bytes that were just cut off, so it is emptied at the same position and
    // read again when needed.
    m_start = position;
    m_at = m_end = 0;
}

void CStdioFileEx::Flush() {
    StoreWindow();
    if (m_disk) m_disk->Flush();
}

// --- Text

/// Turns a UTF-16 file into UTF-8 in the window, so that everything after reads one kind of text.
void CStdioFileEx::ConvertUtf16(bool bigEndian) {
    const std::string_view bytes = ReadAll();
    // An odd last byte is dropped: 5 bytes give 2 units.
    std::u16string units(bytes.size() / 2, u'\0');
    std::memcpy(units.data(), bytes.data(), units.size() * 2);
    if (bigEndian)
        for (char16_t& unit : units) unit = static_cast<char16_t>(unit << 8 | unit >> 8);
    const std::string text = ToUtf8(FromUtf16(units));
    m_isUnicode = true;
    // The converted text has no mark, so position 0 is its first character.
    m_markLength = 0;
    m_charCount = units.size();
    // Emptied before Reserve, which would otherwise copy the old bytes along.
    m_at = m_end = 0;
    m_start = 0;
    Reserve(text.size());
    std::memcpy(m_window.data(), text.data(), text.size());
    m_end = text.size();
    m_whole = true;
}

std::string_view CStdioFileEx::ReadAll() {
    const auto rest = [&] { return std::string_view(m_window.data() + m_at, m_end - m_at); };
    if (m_whole) return rest();
    const uint64_t length = GetLength(), position = GetPosition();
    if (length > position + rest().size()) {
        // The spare byte keeps the window from being full at the end, where LoadMore would shift
        // or double it just to learn that nothing follows.
        Reserve(m_at + static_cast<size_t>(length - position) + 1);
        const size_t more = static_cast<size_t>(length - position) - rest().size();
        const auto* disk = dynamic_cast<const CReadFile*>(m_disk.get());
        // Counted only when complete; otherwise the loop below reads the same bytes again in
        // order. It also picks up what was added to the file meanwhile.
        if (disk && !m_changed && disk->ReadAt(m_start + m_end, m_window.data() + m_end, more)) m_end += more;
    }
    while (LoadMore()) {
    }
    return rest();
}

bool CStdioFileEx::ReadLine(std::string_view& line) {
    for (size_t searched = 0;;) {
        const char* start = m_window.data() + m_at;
        const size_t left = m_end - m_at;
        const void* end = left > searched ? std::memchr(start + searched, '\n', left - searched) : nullptr;
        if (!end) {
            // These bytes hold no line end, so the next round searches only what LoadMore adds.
            searched = left;
            if (LoadMore()) continue;
            if (left == 0) return false;
        }
        // LoadMore may have moved the window even when it found nothing more, so the pointer is
        // taken anew.
        start = m_window.data() + m_at;
        const size_t length = end ? static_cast<size_t>(static_cast<const char*>(end) - start) : left;
        line = {start, length};
        if (line.ends_with('\r')) line.remove_suffix(1);
        // Steps over the "\n" as well, if there was one. "ab\r\ncd" gives "ab" and moves on by 4,
        // then "cd" and 2.
        m_at += length + (end != nullptr);
        return true;
    }
}

bool CStdioFileEx::ReadString(CString& line) {
    std::string_view bytes;
    const bool found = ReadLine(bytes);
    line = Decode(bytes);
    return found;
}

CString CStdioFileEx::Decode(std::string_view bytes) const {
    if (m_isUnicode || m_codePage == kUtf8) return FromUtf8(bytes);
    // Only a UTF-8 mark leaves a length here, and it outranks the code page that was set.
    if (m_markLength > 0) return FromNarrowText(bytes);
    if (m_codePage == kWindows1252) return FromCodePage1252(bytes);
    if (m_codePage != 0)
        if (const auto text = FromCodePage(bytes, GetEncodingName(m_codePage))) return *text;
    return FromNarrowText(bytes);
}

void CStdioFileEx::SkipLines(unsigned count, bool fromCurrent) {
    if (!fromCurrent) Seek(0, begin);
    std::string_view line;
    while (count-- > 0 && ReadLine(line)) {
    }
}

int CStdioFileEx::Scan(std::string_view format, std::initializer_list<ScanField> fields) {
    for (;;) {
        const ScanResult result = ScanText({m_window.data() + m_at, m_end - m_at}, format, fields);
        // A field at the window's end may go on behind it: "12" could be the start of "1234". The
        // scan is repeated from the same position with more bytes until it ends earlier or the
        // file does.
        if (result.reachedEnd && LoadMore()) continue;
        m_at += result.consumed;
        return result.fields;
    }
}

void CStdioFileEx::WriteString(std::wstring_view text) {
    if (m_flags & writeUtf16) {
        std::u16string units = ToUtf16(text);
        // The mark goes in front of the first text only; later calls find the position above 0.
        if (GetPosition() == 0) units.insert(0, 1, u'\xFEFF');
        Write(units.data(), units.size() * sizeof(char16_t));
    } else {
        const std::string bytes = Encode(text, m_codePage);
        Write(bytes.data(), bytes.size());
    }
}
