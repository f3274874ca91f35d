#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// Reads Wavefront RLA and RPF pictures: an RGB layer, an alpha layer, and one for each channel that the renderer
/// added.
class rlaIO : public CByteParser {
public:
    using CByteParser::CByteParser;

    /// Whether the file's header announces channels of all these types.
    static bool HasChannels(const CString& path, unsigned types);
    /// Makes depths positive that were stored negative.
    static void CleanRlaChannel(Bitmap* depths);

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;
};
