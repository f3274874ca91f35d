#pragma once

// What the plug-ins of formats made of blocks (platform/blocks) share.

#include "formats/common/ParserFile.h"
#include "formats/common/Warnings.h"
#include "platform/blocks/BlockError.h"
#include "platform/blocks/BlockWriter.h"

#include <set>

/// One warning that names what a reader left out, if there is any.
inline void ReportLeftOut(const std::set<std::string>& names, CIoOptions& log) {
    CWarnings warnings(log);
    for (const std::string& name : names) warnings.List(unsigned(BlockFault::LeftOut), FromUtf8(name));
    warnings.Report();
}

/// Writes what `save(sink)` gives; the old file stays unless all of it could be written.
inline void SaveBlocks(const CString& fileName, const std::function<void(const BlockSink&)>& save) {
    CParserFile file(fileName, CParserFile::WRITE);
    save([&file](std::string_view piece) {
        ThrowIfCancelled();
        file.FileWrite(piece.data(), piece.size());
    });
    file.Finish();
}
