/*
 * Implements files over POSIX descriptors, and a file in memory with the same operations. CFile
 * holds one descriptor, negative while closed, and reports failing system calls as CFileException.
 * CMemFile reads borrowed bytes in place and copies them into m_own before the first change.
 */
#include "platform/core/File.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

CFile::CFile(const CString& path, uint32_t flags) {
    CFileException reason(CFileException::none);
    if (!Open(path, flags, &reason)) throw reason;
}

// Abort ignores a failing close, whereas Close would throw out of the destructor.
CFile::~CFile() { CFile::Abort(); }

bool CFile::Open(const CString& path, uint32_t flags, CFileException* reason) {
    // The old file is closed first, so a failed Open leaves the object without a file.
    Close();
    int how = O_CLOEXEC;
    how |= flags & modeReadWrite ? O_RDWR : flags & modeWrite ? O_WRONLY : O_RDONLY;
    if (flags & modeCreate) how |= O_CREAT | (flags & modeNoTruncate ? 0 : O_TRUNC);
    int descriptor = ::open(ToUtf8(path).c_str(), how, 0666);
    struct stat info {};
    // POSIX lets a directory be opened for reading, so it is refused here and not at the first
    // read. errno is set after the close, which could change it.
    if (descriptor >= 0 && ::fstat(descriptor, &info) == 0 && S_ISDIR(info.st_mode)) {
        ::close(descriptor);
        descriptor = -1;
        errno = EISDIR;
    }
    if (descriptor < 0) {
        if (reason) *reason = CFileException::FromSystem(errno, path);
        return false;
    }
    m_descriptor = descriptor;
    m_path = path;
    return true;
}

size_t CFile::Read(void* bytes, size_t count) {
    size_t done = 0;
    // One read may deliver less than asked or be interrupted by a signal, so a short result from
    // here means the end of the file.
    while (done < count) {
        const ssize_t part = ::read(m_descriptor, static_cast<char*>(bytes) + done, count - done);
        if (part == 0) break;
        if (part > 0)
            done += static_cast<size_t>(part);
        else if (errno != EINTR)
            throw CFileException::FromSystem(errno, m_path);
    }
    return done;
}

void CFile::Write(const void* bytes, size_t count) {
    for (size_t done = 0; done < count;) {
        const ssize_t part = ::write(m_descriptor, static_cast<const char*>(bytes) + done, count - done);
        if (part >= 0)
            done += static_cast<size_t>(part);
        else if (errno != EINTR)
            throw CFileException::FromSystem(errno, m_path);
    }
}

uint64_t CFile::Seek(int64_t offset, SeekPosition from) {
    const off_t at = ::lseek(m_descriptor, offset, from == begin ? SEEK_SET : from == current ? SEEK_CUR : SEEK_END);
    if (at < 0) throw CFileException::FromSystem(errno, m_path);
    return static_cast<uint64_t>(at);
}

uint64_t CFile::GetPosition() const { return static_cast<uint64_t>(::lseek(m_descriptor, 0, SEEK_CUR)); }

uint64_t CFile::GetLength() const {
    struct stat info {};
    if (::fstat(m_descriptor, &info) != 0) throw CFileException::FromSystem(errno, m_path);
    return static_cast<uint64_t>(info.st_size);
}

void CFile::SetLength(uint64_t length) {
    if (::ftruncate(m_descriptor, static_cast<off_t>(length)) != 0) throw CFileException::FromSystem(errno, m_path);
}

void CFile::Close() {
    if (m_descriptor < 0) return;
    const int descriptor = m_descriptor;
    // Forgotten before the close, so that a failure is not followed by a second close of a number
    // that may belong to another file by then.
    m_descriptor = -1;
    if (::close(descriptor) != 0) throw CFileException::FromSystem(errno, m_path);
}

void CFile::Abort() {
    if (m_descriptor >= 0) ::close(m_descriptor);
    m_descriptor = -1;
}

size_t CMemFile::Read(void* bytes, size_t count) {
    const std::span<const std::byte> all = GetBytes();
    // The position may lie behind the end after a Seek; the inner minimum then gives 0 bytes and
    // keeps the subtraction from wrapping.
    const size_t part = std::min(count, all.size() - std::min(m_position, all.size()));
    if (part) std::memcpy(bytes, all.data() + m_position, part);
    m_position += part;
    return part;
}

void CMemFile::Write(const void* bytes, size_t count) {
    if (count == 0) return;
    Own();
    // A gap left by seeking past the end is filled with zeros.
    if (m_position > m_own.size()) m_own.resize(m_position);
    const auto* in = static_cast<const std::byte*>(bytes);
    // With 10 bytes, position 8 and 5 to write, 2 are replaced and 3 appended.
    const size_t over = std::min(count, m_own.size() - m_position); // what replaces older bytes
    std::copy_n(in, over, m_own.begin() + static_cast<ptrdiff_t>(m_position));
    m_own.insert(m_own.end(), in + over, in + count);
    m_position += count;
}

uint64_t CMemFile::Seek(int64_t offset, SeekPosition from) {
    const auto start = static_cast<int64_t>(from == begin ? 0 : from == current ? m_position : GetLength());
    // Places before the start are refused with the position unchanged; places behind the end are
    // allowed.
    if (offset < -start) throw CFileException(CFileException::genericException);
    return m_position = static_cast<size_t>(start + offset);
}

void CMemFile::SetLength(uint64_t length) {
    Own();
    m_own.resize(length);
}

void CMemFile::Own() {
    // Once m_borrowed is empty, further calls add nothing.
    m_own.insert(m_own.end(), m_borrowed.begin(), m_borrowed.end());
    m_borrowed = {};
}
