#pragma once

#include "formats/common/ParserFile.h"
#include "formats/formatpack/vrml/syntax/VrmlTokenizer.h"

/// The text of a file. One of another version is not read beyond its first bytes.
class CVrmlFile {
public:
    /// Throws `CFileException`.
    CVrmlFile(const CString& fileName, VrmlVersion version);

    /// Whether the header is one of this version. Only VRML97 may be compressed, so that is taken for one too.
    bool HasVersion() const;
    /// Valid while the file lives. Throws `CVrmlError` for another header, and for damaged compressed data.
    std::string_view ReadText();
    uint64_t GetLength() const { return m_file.FileGetLength(); }

private:
    CParserFile m_file;
    VrmlVersion m_version;
    std::string m_start;
    std::string m_inflated;
};
