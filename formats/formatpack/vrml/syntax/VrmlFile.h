#pragma once

#include "formats/common/ParserFile.h"
#include "formats/formatpack/vrml/syntax/VrmlTokenizer.h"

#include <optional>

/// The text of a file. One of another version is not read beyond its first bytes.
class CVrmlFile {
public:
    /// Throws `CFileException`.
    CVrmlFile(const CString& fileName, VrmlVersion version);

    /// Whether the header is one of this version. A compressed file counts as VRML97 until it is unpacked.
    bool HasVersion() const;
    /// If it is compressed. Throws `CVrmlError` when it is damaged.
    void Unpack();
    /// Unpacked, and valid while the file lives. Throws `CVrmlError` for another header.
    std::string_view ReadText();
    uint64_t GetLength() const { return m_file.FileGetLength(); }

private:
    CParserFile m_file;
    VrmlVersion m_version;
    std::string m_start;
    std::optional<std::string> m_inflated;
};
