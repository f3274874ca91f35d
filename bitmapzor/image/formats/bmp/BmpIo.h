#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// Reads Windows bitmaps, and the first image of icons, cursors and animated cursors.
class bmpIO : public CByteParser {
public:
    using CByteParser::CByteParser;

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
