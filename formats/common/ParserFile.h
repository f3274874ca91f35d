#pragma once

#include "3dzor/scene/io/3DParser.h"
#include "zortools/foundation/files/IoFile.h"

#include <string_view>

/// The file of a parser, which lets all its failures out as `CFileException`.
class CParserFile : public IoFile {
public:
    enum Mode : bool { WRITE, READ };

    CParserFile(const CString& fileName, Mode mode, unsigned flags = 0) : IoFile(flags | QUIET) {
        CFileException reason(CFileException::none);
        if (!OpenFile(fileName, mode == READ, &reason)) throw reason;
    }
    /// Puts a written file in the old one's place, unless the user has cancelled meanwhile.
    void Finish() {
        ThrowIfCancelled();
        FinishAnyway();
    }
    /// For a file that belongs to one that is finished.
    void FinishAnyway() {
        CFileException reason(CFileException::none);
        if (!CloseFile(&reason)) throw reason;
    }
};

/// Replaces the file by one of these bytes, unless the user has cancelled.
inline void SaveBytes(const CString& fileName, std::string_view bytes) {
    CParserFile file(fileName, CParserFile::WRITE);
    file.FileWrite(bytes.data(), bytes.size());
    file.Finish();
}
