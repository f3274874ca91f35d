#include "platform/core/SafeFile.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// Read before there are threads, since it can only be read by changing it.
const mode_t creationMask = [] {
    const mode_t mask = ::umask(0);
    ::umask(mask);
    return mask;
}();

/// The temporary files of all threads. They are made, renamed and removed under the lock.
struct CUnfinishedFiles {
    std::mutex lock;
    std::set<std::string> paths;
};
CUnfinishedFiles& unfinished = *new CUnfinishedFiles; // lives as long as the process

}

CSafeFile::CSafeFile(const CString& path) {
    CFileException reason(CFileException::none);
    if (!Create(path, &reason)) throw reason;
}

CSafeFile::~CSafeFile() { CSafeFile::Abort(); }

bool CSafeFile::Create(const CString& path, CFileException* reason) {
    Abort();
    m_path = path;
    m_target = ToUtf8(path);
    if (const std::unique_ptr<char, decltype(&std::free)> real(::realpath(m_target.c_str(), nullptr), &std::free); real)
        m_target = real.get();
    struct stat old {};
    const bool exists = ::stat(m_target.c_str(), &old) == 0;
    if (exists && S_ISDIR(old.st_mode)) {
        errno = EISDIR;
    } else if (exists && !S_ISREG(old.st_mode)) {
        m_descriptor = ::open(m_target.c_str(), O_WRONLY | O_CLOEXEC);
    } else if (exists ? ::access(m_target.c_str(), W_OK) == 0 : errno == ENOENT) { // not a name that is too long
        // The name has its own folder's length limit, so it does not grow from the target's.
        const std::lock_guard lock(unfinished.lock);
        m_temporary = m_target.substr(0, m_target.rfind('/') + 1) + ".ombrevax-XXXXXX";
        m_descriptor = ::mkostemp(m_temporary.data(), O_CLOEXEC);
        if (m_descriptor < 0)
            m_temporary.clear();
        else
            unfinished.paths.insert(m_temporary);
    }
    if (m_descriptor < 0) {
        if (reason) *reason = CFileException::FromSystem(errno, path);
        return false;
    }
    if (!m_temporary.empty()) {
        ::fchmod(m_descriptor, exists ? old.st_mode & 07777 : 0666 & ~creationMask);
    }
    return true;
}

void CSafeFile::Commit() {
    Flush();
    Close();
    if (m_temporary.empty()) return;
    const std::lock_guard lock(unfinished.lock);
    if (::rename(m_temporary.c_str(), m_target.c_str()) != 0) throw CFileException::FromSystem(errno, m_path);
    unfinished.paths.erase(m_temporary);
    m_temporary.clear();
}

void CSafeFile::Abort() {
    CFile::Abort();
    if (m_temporary.empty()) return;
    const std::lock_guard lock(unfinished.lock);
    ::unlink(m_temporary.c_str());
    unfinished.paths.erase(m_temporary);
    m_temporary.clear();
}

void CSafeFile::AbandonAll() {
    unfinished.lock.lock(); // for good
    for (const std::string& path : unfinished.paths) ::unlink(path.c_str());
}
