#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// Reads Softimage pictures: an RGB layer and, if the file has a matte, an alpha layer.
class PicIO : public CByteParser {
public:
    using CByteParser::CByteParser;

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
