#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// Reads and writes IFF ILBM pictures: palettes, half-brite, HAM, greys and 24 planes.
class iffIO : public CByteParser {
public:
    using CByteParser::CByteParser;
    using CByteParser::Save;

    BitmapExport CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) override;
    uint32_t GetStorableLayers() const override { return BITMAP_PICTURE_TYPES; }
    bool Save(const CString& path, CFrameBitmap& frames, int index) override;

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
