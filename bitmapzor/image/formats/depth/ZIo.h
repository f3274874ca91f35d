#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// The library's own file of depths: one layer of floats, whose rows are run-length coded.
class zIO : public CByteParser {
public:
    using CByteParser::CByteParser;
    using CByteParser::Save;

    BitmapExport CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) override;
    bool Save(const CString& path, CFrameBitmap& frames, int index) override;
    /// Writes depths, given row by row from the top, into an open file. Throws as the file does.
    static void Write(IoFile& file, const float* depths, unsigned width, unsigned height);

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
