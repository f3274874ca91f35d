#pragma once

#include "bitmapzor/image/io/2DParser.h"
#include "platform/core/ByteReader.h"

#include <functional>

class IoFile;

/// Base of the library's own parsers of files with one picture, which they read in memory.
class CByteParser : public C2DParser {
public:
    using C2DParser::C2DParser;

    CLayerBitmap* Read(const CString& path, int frame) override;

protected:
    /// Adds the file's layers to the image; false for a file that is damaged or of another format.
    virtual bool Decode(std::span<const std::byte> file, CLayerBitmap& image) = 0;

    /// Replaces the file by what `write` puts into it. On failure the old one stays, and the result is set.
    bool WriteFile(const CString& path, const std::function<void(IoFile&)>& write);
};

/// Whether to believe a size that a file claims: it is not empty, `leastRowBytes` for each row are left to read, and
/// the picture, of `pixelSize` bytes a pixel in memory, stays in proportion to the file.
bool IsBelievableSize(const CByteReader& in, int64_t width, int64_t height, size_t pixelSize, size_t leastRowBytes);

/// Adds a layer of zeros, and returns it.
template <class T> T& AddNewLayer(CLayerBitmap& image, int width, int height) {
    T* layer = new T(width, height);
    image.AddLayer(layer);
    return *layer;
}
