#include "bitmapzor/image/formats/iff/IffIo.h"
#include "bitmapzor/image/formats/iff/Ilbm.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "zortools/foundation/files/IoFile.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kLongestRun = 128;

/// ByteRun1. Two equal bytes are a run only where they interrupt no literal bytes.
void PackRow(std::span<const uint8_t> row, Bytes& out) {
    size_t literalStart = 0;
    const auto flushLiterals = [&](size_t end) {
        if (end == literalStart) return;
        out.push_back(uint8_t(end - literalStart - 1));
        out.insert(out.end(), row.begin() + ptrdiff_t(literalStart), row.begin() + ptrdiff_t(end));
        literalStart = end;
    };
    for (size_t at = 0; at < row.size();) {
        if (at - literalStart == kLongestRun) flushLiterals(at);
        size_t run = 1;
        while (at + run < row.size() && run < kLongestRun && row[at + run] == row[at]) run++;
        const bool noticed = at - literalStart + 3 <= kLongestRun; // before the literal bytes are full
        if (at == literalStart ? run < 2 : run < 3 || !noticed) {
            at++;
            continue;
        }
        flushLiterals(at);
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
            for (size_t x = 0; x < size_t(layer.GetWidth()); x++)
                bits[x / 8] |= (row[x * pixelSize + plane / 8] >> plane % 8 & 1) << (7 - x % 8);
            PackRow(bits, body);
        }
    }
    if (body.size() % 2) body.push_back(0);
    return body;
}

Bytes MakeHeader(const Bitmap& layer, int planes) {
    const int width = layer.GetWidth(), height = layer.GetHeight();
    const int planesAndMasking = planes << 8, compression = int(IlbmCompression::byteRun) << 8, squarePixels = 0x0101;
    Bytes header;
    for (const int word : {width, height, 0, 0, planesAndMasking, compression, 0, squarePixels, width, height})
        header.insert(header.end(), {uint8_t(word >> 8), uint8_t(word)});
    return header;
}

}

BitmapExport iffIO::CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) {
    if (image.GetLayerByType(BITMAP_RGB | BITMAP_G8 | BITMAP_INDEXED)) return EXPORT_UNCHANGED;
    convertTo = LAYERS_NEED_ONE | BITMAP_RGB;
    neededLayers = 0;
    return EXPORT_CONVERTED;
}

bool iffIO::Save(const CString& path, CFrameBitmap& frames, int) {
    const Bitmap* layer = nullptr;
    for (const BitmapType type : {BITMAP_RGBA, BITMAP_RGB, BITMAP_G8, BITMAP_INDEXED})
        if (!layer && !frames.IsEmpty()) layer = frames.GetFrame(0)->GetLayerByType(type);
    if (!layer || layer->IsEmpty()) return GetIoMgr().SetIoError(IO_NOTHING_TO_SAVE), false;
    if (std::max(layer->GetWidth(), layer->GetHeight()) > UINT16_MAX)
        return GetIoMgr().SetIoError(IO_WRONG_OPTIONS), false;

    const int planes = layer->GetPixelMemorySize() == 1 ? 8 : 24;
    std::vector<std::pair<const char*, Bytes>> chunks{{"BMHD", MakeHeader(*layer, planes)}};
    if (const auto* indexed = dynamic_cast<const indexedBitmap*>(layer)) {
        const auto* palette = reinterpret_cast<const uint8_t*>(indexed->GetLut());
        chunks.emplace_back("CMAP", Bytes(palette, palette + indexedBitmap::kMaxColors * sizeof(rgbPixel)));
    }
    chunks.emplace_back("BODY", MakeBody(*layer, planes));

    return WriteFile(path, [&](IoFile& file) {
        const auto startChunk = [&](const char* name, size_t length) {
            const auto field = uint32_t(length);
            file.FileWrite(name, 4);
            file.FileReverseWrite(&field, sizeof field);
        };
        size_t formLength = 4;
        for (const auto& [name, data] : chunks) formLength += 8 + data.size();
        startChunk("FORM", formLength);
        file.FileWrite("ILBM", 4);
        for (const auto& [name, data] : chunks) {
            startChunk(name, data.size());
            file.FileWrite(data.data(), data.size());
        }
    });
}
