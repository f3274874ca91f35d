#pragma once

#include "zortools/foundation/files/IoFile.h"

/// The file of a parser, which lets all its failures out as `CFileException`.
class CParserFile : public IoFile {
public:
    enum Mode : bool { WRITE, READ };

    CParserFile(const CString& fileName, Mode mode, unsigned flags = 0) : IoFile(flags | QUIET) {
        CFileException reason(CFileException::none);
        if (!OpenFile(fileName, mode == READ, &reason)) throw reason;
    }
    /// Puts a written file in the old one's place.
    void Finish() {
        CFileException reason(CFileException::none);
        if (!CloseFile(&reason)) throw reason;
    }
};
