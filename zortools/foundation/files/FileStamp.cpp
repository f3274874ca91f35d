/*
 * Keeps a file's device, inode, size and modification time from one moment and compares them with
 * a fresh look later, so that replacing the file counts too.
 */
#include "zortools/foundation/files/FileStamp.h"

#include <sys/stat.h>

CFileStamp::CFileStamp(const CString& path) : m_path(path), m_state(GetState(path)) {}

bool CFileStamp::IsOutdated() const {
    const CState now = GetState(m_path);
    // A file that was missing at first and is there now counts as changed.
    return now != CState{} && now != m_state;
}

CFileStamp::CState CFileStamp::GetState(const CString& path) {
    struct stat file;
    if (stat(ToUtf8(path).c_str(), &file) != 0) return {};
    return {int64_t(file.st_dev), int64_t(file.st_ino), file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec};
}
