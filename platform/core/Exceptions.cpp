/*
 * Turns failure causes and system error numbers into exceptions with a readable text. FromSystem
 * picks the cause for an errno value, and the constructors build the message before the members
 * are set, from their parameters alone.
 */
#include "platform/core/Exceptions.h"

#include <cerrno>
#include <cstring>

namespace {

std::string Message(CFileException::Cause cause, const CString& path, int systemError) {
    // Indexed by Cause, so the order must follow the enum; the same holds for the stream texts
    // below.
    static constexpr const char* kTexts[] = {"no error",  "cannot use the file", "file not found",     "access denied",
                                             "disk full", "file ends too early", "too many open files"};
    // The system's own text is more exact and wins over the general one whenever an error number
    // is given.
    std::string text = systemError ? std::strerror(systemError) : kTexts[cause];
    return path.IsEmpty() ? text : ToUtf8(path) + ": " + text;
}

const char* Message(CArchiveException::Cause cause) {
    static constexpr const char* kTexts[] = {"no error",
                                             "damaged stream",
                                             "stream is open for reading",
                                             "stream ends too early",
                                             "stream is open for writing",
                                             "stream refers to a missing object",
                                             "stream names an unknown class",
                                             "stream holds another version of a class"};
    return kTexts[cause];
}

} // namespace

CFileException::CFileException(Cause cause, const CString& path, int systemError)
    : std::runtime_error(Message(cause, path, systemError)), m_cause(cause), m_systemError(systemError), m_path(path) {}

CFileException CFileException::FromSystem(int systemError, const CString& path) {
    const auto cause = [&] {
        switch (systemError) {
        case ENOENT:
        case ENOTDIR: return fileNotFound;
        case EACCES:
        case EPERM:
        case EROFS: return accessDenied;
        case ENOSPC:
        case EDQUOT:
        case EFBIG: return diskFull;
        case EMFILE:
        case ENFILE: return tooManyOpenFiles;
        // The number is still passed on, so EISDIR from CFile::Open, for example, ends up here but
        // keeps its own message.
        default: return genericException;
        }
    }();
    return CFileException(cause, path, systemError);
}

CArchiveException::CArchiveException(Cause cause) : std::runtime_error(Message(cause)), m_cause(cause) {}
