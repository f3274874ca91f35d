#pragma once

// What the plug-ins of formats made of blocks (platform/blocks) share.

#include "3dzor/scene/materials/Material.h"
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

// The alpha of a material's diffuse colour is its opacity. Many writers leave 0 there and mean an opaque one, so what
// is quite clear is written with a trace of colour.

inline void SetOpacity(C3DMaterial& material, float alpha) {
    if (alpha > 0 && alpha < 1) material.SetTransparencyFactor(0, 1 - alpha);
}
inline float GetOpacity(const C3DMaterial& material) {
    constexpr float kTrace = 0.001f;
    return std::max(material.GetDiffuseColor().a / 255.f * (1 - material.GetTransparencyFactor()), kTrace);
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
