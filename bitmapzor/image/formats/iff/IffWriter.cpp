/*
 * Saves one layer of the first frame as an ILBM picture. Save picks the layer and the number of
 * planes, then gathers the header, the colour table of an indexed layer and the packed pixels as
 * chunks in one CIffWriter, and opens the file once they are complete. MakeBody takes the pixels
 * apart into planes and packs each plane's row by itself, so no run reaches from one row into the
 * next.
 */
#include "platform/core/IffWriter.h"
#include "bitmapzor/image/formats/iff/IffIo.h"
#include "bitmapzor/image/formats/iff/Ilbm.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/files/IoFile.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kLongestRun = 128;

/// ByteRun1. Two equal bytes are a run only where they interrupt no literal bytes.
void PackRow(std::span<const uint8_t> row, Bytes& out) {
    // The bytes from literalStart up to at wait to be written as literals. Both are equal again
    // after each flush or run.
    size_t literalStart = 0;
    const auto flushLiterals = [&](size_t end) {
        if (end == literalStart) return;
        // The count is stored less one: 5 literal bytes get a 4, and the most, 128, get 127.
        out.push_back(uint8_t(end - literalStart - 1));
        out.insert(out.end(), row.begin() + ptrdiff_t(literalStart), row.begin() + ptrdiff_t(end));
        literalStart = end;
    };
    for (size_t at = 0; at < row.size();) {
        if (at - literalStart == kLongestRun) flushLiterals(at);
        size_t run = 1;
        while (at + run < row.size() && run < kLongestRun && row[at + run] == row[at]) run++;
        // With 125 literal bytes waiting, a run of 3 still ends them. With 126 its bytes fill the
        // literals up to 128 first, and what is left of it may then start as a run.
        const bool noticed = at - literalStart + 3 <= kLongestRun; // before the literal bytes are full
        if (at == literalStart ? run < 2 : run < 3 || !noticed) {
            at++;
            continue;
        }
        flushLiterals(at);
        // A run of 2 is stored as 255 and one of 128 as 129, so the counts stay apart from those
        // of literals.
        out.insert(out.end(), {uint8_t(257 - run), row[at]});
        literalStart = at += run;
    }
    flushLiterals(row.size());
}

Bytes MakeBody(const Bitmap& layer, int planes) {
    const auto pixelSize = size_t(layer.GetPixelMemorySize());
    Bytes body, bits;
    for (int y = 0; y < layer.GetHeight(); y++) {
        const auto* row = static_cast<const uint8_t*>(layer.GetLine(y));
        for (int plane = 0; plane < planes; plane++) {
            bits.assign(GetIlbmRowSize(layer.GetWidth()), 0);
            // The leftmost pixel gets the highest bit: x = 10 sets bit 5 of byte 1. Plane 9 is bit
            // 1 of the pixel's second byte.
            for (size_t x = 0; x < size_t(layer.GetWidth()); x++)
                bits[x / 8] |= (row[x * pixelSize + plane / 8] >> plane % 8 & 1) << (7 - x % 8);
            PackRow(bits, body);
        }
    }
    if (body.size() % 2) body.push_back(0);
    return body;
}

void WriteHeader(CIffWriter& out, const Bitmap& layer, int planes) {
    // The types count, as the fields are written one after the other: kPosition is x and y in one,
    // kSquarePixels the two bytes of the ratio 1 to 1.
    constexpr uint32_t kPosition = 0;
    constexpr uint16_t kTransparentColor = 0, kSquarePixels = 0x0101;
    constexpr uint8_t kNoMask = 0, kFiller = 0;
    // Nothing is cut off here, since Save has turned away sides above 65535.
    const auto width = uint16_t(layer.GetWidth()), height = uint16_t(layer.GetHeight());
    out.Chunk("BMHD"_4cc, width, height, kPosition, uint8_t(planes), kNoMask, uint8_t(IlbmCompression::byteRun),
              kFiller, kTransparentColor, kSquarePixels, width, height);
}

IffBytes AsBytes(const void* data, size_t size) { return {{static_cast<const char*>(data), size}}; }

}

BitmapExport iffIO::CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) {
    if (image.GetLayerByType(BITMAP_RGB | BITMAP_G8 | BITMAP_INDEXED)) return EXPORT_UNCHANGED;
    convertTo = LAYERS_NEED_ONE | BITMAP_RGB;
    neededLayers = 0;
    return EXPORT_CONVERTED;
}

bool iffIO::Save(const CString& path, CFrameBitmap& frames, int) {
    const Bitmap* layer = nullptr;
    // The first type found wins, so an image with both an RGB and an indexed layer is saved with
    // 24 planes.
    for (const BitmapType type : {BITMAP_RGBA, BITMAP_RGB, BITMAP_G8, BITMAP_INDEXED})
        if (!layer && !frames.IsEmpty()) layer = frames.GetFrame(0)->GetLayerByType(type);
    if (!layer || layer->IsEmpty()) return GetIoMgr().SetIoError(IO_NOTHING_TO_SAVE), false;
    if (std::max(layer->GetWidth(), layer->GetHeight()) > UINT16_MAX)
        return GetIoMgr().SetIoError(IO_WRONG_OPTIONS), false;

    // With 24 planes MakeBody reads bytes 0 to 2 of a pixel, so the fourth byte of an RGBA layer
    // is left out.
    const int planes = layer->GetPixelMemorySize() == 1 ? 8 : 24;
    CIffWriter out;
    out.Begin("FORM"_4cc);
    out.Put("ILBM"_4cc);
    WriteHeader(out, *layer, planes);
    if (const auto* indexed = dynamic_cast<const indexedBitmap*>(layer))
        out.Chunk("CMAP"_4cc, AsBytes(indexed->GetLut(), indexedBitmap::kMaxColors * sizeof(rgbPixel)));
    const Bytes body = MakeBody(*layer, planes);
    out.Chunk("BODY"_4cc, AsBytes(body.data(), body.size()));
    const std::string_view bytes = out.Finish();
    // Asked before the file is opened, so a picture that is too large leaves a file of that name
    // as it was.
    if (out.HasOverflowed()) return GetIoMgr().SetIoError(IO_WRONG_OPTIONS), false;
    return WriteFile(path, [&](IoFile& file) { file.FileWrite(bytes.data(), bytes.size()); });
}
