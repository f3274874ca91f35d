#pragma once

#include "platform/core/File.h"

#include <string>

/// Writes a file that replaces the old one only when it is whole: the bytes go into a temporary file beside the
/// target, and `Commit` renames it. Without `Commit` the target stays as it was.
class CSafeFile : public CFile {
public:
    CSafeFile() = default;
    explicit CSafeFile(const CString& path);
    ~CSafeFile() override;

    bool Create(const CString& path, CFileException* reason = nullptr);
    /// Throws when a byte could not be kept; the old file is whole then.
    void Commit();
    void Abort() override;

    /// For a process that is about to end in the middle of its work: removes all temporary files, and from here on
    /// lets no other thread begin a file or put one in its place.
    static void AbandonAll();

private:
    std::string m_target;    // what the temporary file becomes; links are followed
    std::string m_temporary; // empty when the target is no plain file (a pipe, a device) and is written directly
};
