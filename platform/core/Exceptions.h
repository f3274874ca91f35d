#pragma once

#include "platform/core/Text.h"

#include <stdexcept>

/// Failures of files; thrown by value, caught by reference.
class CFileException : public std::runtime_error {
public:
    enum Cause { none, genericException, fileNotFound, accessDenied, diskFull, endOfFile, tooManyOpenFiles };
    CFileException(Cause cause, const CString& path = {}, int systemError = 0);
    /// From the system's error number.
    static CFileException FromSystem(int systemError, const CString& path);

    Cause m_cause;
    int m_systemError;
    CString m_path;
};

/// A stream that is not what it claims to be.
class CArchiveException : public std::runtime_error {
public:
    enum Cause { none, genericException, readOnly, endOfFile, writeOnly, badIndex, badClass, badSchema };
    explicit CArchiveException(Cause cause);

    Cause m_cause;
};
