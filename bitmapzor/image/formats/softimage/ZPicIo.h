#pragma once

#include "bitmapzor/image/formats/ByteParser.h"

/// The options of `zPicIO`, which lie in the user's settings.
enum ZPicOptions : unsigned {
    ZPIC_DELETE = 0x1,  ///< the file goes once it is converted
    ZPIC_CONVERT = 0x2, ///< a ".zor" file is written beside it
    ZPIC_LITTLE_ENDIAN = 0x4,
};
unsigned LoadZPicOptions();
void StoreZPicOptions(unsigned options);

/// Reads Softimage depths. The file does not tell its size: the caller does, with `SetNeededBitmapSize`.
class zPicIO : public CByteParser {
public:
    using CByteParser::CByteParser;
    using CByteParser::LoadOptionsDialog;

    void SetNeededBitmapSize(int width, int height) override { m_size = {width, height}; }
    CLayerBitmap* Read(const CString& path, int frame) override;
    /// Lets the user change the options, unless silent. The front end does not ask: that is left to the caller.
    bool LoadOptionsDialog(CWnd* parent);

protected:
    bool Decode(std::span<const std::byte> file, CLayerBitmap& image) override;

private:
    CSize m_size;
    unsigned m_options = LoadZPicOptions();
};
