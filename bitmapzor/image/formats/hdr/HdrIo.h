#pragma once

#include "bitmapzor/image/formats/ByteParser.h"
#include "bitmapzor/image/pixels/Pixels.h"

/// Reads Radiance pictures into an RGB layer, without tone mapping: a radiance of 1 or more is white.
class HDRIo : public CByteParser {
public:
    using CByteParser::CByteParser;

    /// Converts pixels of three mantissas and an exponent.
    static void RGBEToRGBLine(const uint8_t* rgbe, rgbPixel* row, int width);

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
