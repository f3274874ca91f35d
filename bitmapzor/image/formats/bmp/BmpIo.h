#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// Reads Windows bitmaps, the images of icons and cursors, and those of an animated cursor's first frame.
class bmpIO : public CByteParser {
public:
    using CByteParser::CByteParser;

    CLayerBitmap* Read(const CString& path, int frame) override;

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;

private:
    unsigned m_frame = 0;
};
