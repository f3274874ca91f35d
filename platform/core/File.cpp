#include "platform/core/File.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <new>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

CFile::CFile(const CString& path, uint32_t flags) {
    CFileException reason(CFileException::none);
    if (!Open(path, flags, &reason)) throw reason;
}

CFile::~CFile() { CFile::Abort(); }

bool CFile::Open(const CString& path, uint32_t flags, CFileException* reason) {
    Close();
    int how = O_CLOEXEC;
    how |= flags & modeReadWrite ? O_RDWR : flags & modeWrite ? O_WRONLY : O_RDONLY;
    if (flags & modeCreate) how |= O_CREAT | (flags & modeNoTruncate ? 0 : O_TRUNC);
    int descriptor = ::open(ToUtf8(path).c_str(), how, 0666);
    struct stat info {};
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
    while (done < count) {
        const ssize_t part = ::read(m_descriptor, static_cast<char*>(bytes) + done, count - done);
        if (part == 0) break;
        if (part > 0) done += static_cast<size_t>(part);
        else if (errno != EINTR) throw CFileException::FromSystem(errno, m_path);
    }
    return done;
}

void CFile::Write(const void* bytes, size_t count) {
    for (size_t done = 0; done < count;) {
        const ssize_t part = ::write(m_descriptor, static_cast<const char*>(bytes) + done, count - done);
        if (part >= 0) done += static_cast<size_t>(part);
        else if (errno != EINTR) throw CFileException::FromSystem(errno, m_path);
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
    m_descriptor = -1;
    if (::close(descriptor) != 0) throw CFileException::FromSystem(errno, m_path);
}

void CFile::Abort() {
    if (m_descriptor >= 0) ::close(m_descriptor);
    m_descriptor = -1;
}

CMemFile::CMemFile(std::span<const std::byte> bytes)
    : m_buffer(const_cast<std::byte*>(bytes.data())), m_length(bytes.size()), m_owned(false) {}

CMemFile::~CMemFile() {
    if (m_owned) std::free(m_buffer);
}

std::byte* CMemFile::Detach(size_t& length) {
    if (!m_owned) GrowFile(m_length);
    length = m_length;
    m_capacity = m_length = m_position = 0;
    return std::exchange(m_buffer, nullptr);
}

size_t CMemFile::Read(void* bytes, size_t count) {
    const size_t part = std::min(count, m_length - std::min(m_position, m_length));
    if (part) std::memcpy(bytes, m_buffer + m_position, part);
    m_position += part;
    return part;
}

void CMemFile::Write(const void* bytes, size_t count) {
    if (count == 0) return;
    if (count > SIZE_MAX - m_position) throw CFileException(CFileException::diskFull);
    const size_t end = m_position + count;
    if (!m_owned || end > m_capacity) GrowFile(std::max(end, m_length));
    if (m_position > m_length) std::memset(m_buffer + m_length, 0, m_position - m_length);
    std::memcpy(m_buffer + m_position, bytes, count);
    m_length = std::max(m_length, end);
    m_position = end;
}

uint64_t CMemFile::Seek(int64_t offset, SeekPosition from) {
    const auto start = static_cast<int64_t>(from == begin ? 0 : from == current ? m_position : m_length);
    if (offset < -start) throw CFileException(CFileException::genericException);
    return m_position = static_cast<size_t>(start + offset);
}

void CMemFile::SetLength(uint64_t length) {
    if (!m_owned || length > m_capacity) GrowFile(length);
    if (length > m_length) std::memset(m_buffer + m_length, 0, length - m_length);
    m_length = length;
}

void CMemFile::GrowFile(size_t length) {
    const size_t capacity = std::max(length, m_capacity + m_capacity / 2);
    void* grown = std::realloc(m_owned ? m_buffer : nullptr, std::max<size_t>(capacity, 64));
    if (!grown) throw std::bad_alloc();
    if (!m_owned && m_length) std::memcpy(grown, m_buffer, m_length);
    m_buffer = static_cast<std::byte*>(grown);
    m_capacity = std::max<size_t>(capacity, 64);
    m_owned = true;
}
