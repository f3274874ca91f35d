/*
 * Translates between bitmaps and the blocks in which pictures are exchanged, and makes thumbnails
 * through a silent `C2DIo`. `ToBlock` and `FromBlock` mirror each other: one completes the colour
 * table and opens the gap, the other checks the length and closes the gap. Both let `BlockHeader`
 * work out the sizes.
 */
#include "bitmapzor/image/io/ExchangePictures.h"

#include "bitmapzor/image/dib/Dib.h"
#include "bitmapzor/image/io/2DIo.h"
#include "platform/core/ByteReader.h"
#include "zortools/foundation/user/PictureHooks.h"

namespace {

// A block is a packed DIB with a gap behind its header, and a colour table that is always whole.
constexpr size_t kHeader = 40, kGap = 4, kTable = 1024;
constexpr size_t kImageSizeAt = 20;

struct BlockHeader {
    explicit BlockHeader(std::span<const std::byte> bytes) {
        CByteReader in(bytes);
        const uint32_t size = in.U32();
        const int64_t width = in.I32(), height = in.I32();
        in.Skip(2);
        bits = in.U16();
        const uint32_t compression = in.U32();
        isValid = !in.Failed() && size == kHeader && width > 0 && bits <= 32 && compression == 0;
        // Rows are padded to 4 bytes: 3 pixels of 24 bits are 72 bits, (72 + 31) / 32 = 3 units,
        // so 12 bytes. A negative height means rows from the top down and counts by its absolute
        // value.
        rows = isValid ? uint64_t(width * bits + 31) / 32 * 4 * uint64_t(std::abs(height)) : 0;
        table = bits < 16 ? kTable : 0;
    }

    bool isValid;
    unsigned bits;
    uint64_t rows, table; // bytes
};

class CExchangePictures final : public CPictureHooks {
    Bitmap* ReadThumbnail(const CString& path, int width, int height) override {
        C2DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        const std::unique_ptr<CLayerBitmap> image(io.PrepareReading() == IO_BITMAP_READY ? io.Read(0) : nullptr);
        if (!image) return nullptr;
        image->MakeRGBALayer(false);
        CRef<Bitmap> layer(image->DetachStandardLayer(true));
        if (layer) layer->Resize(width, height, true);
        return layer.Detach();
    }

    std::vector<std::byte> ToBlock(const Bitmap& bitmap) override {
        std::vector<std::byte> block = MakePackedDib(bitmap, true, false);
        const BlockHeader header(block);
        if (!header.isValid) return {};
        // The table is filled up with zeros just before the rows: one of 16 colours has 64 bytes
        // and gets 960 more. This comes before the gap is opened, as the sum leaves the gap out.
        block.insert(block.end() - ptrdiff_t(header.rows), kHeader + header.table + header.rows - block.size(), {});
        block.insert(block.begin() + kHeader, kGap, {});
        std::fill(block.begin() + kImageSizeAt, block.begin() + kHeader, std::byte());
        const uint32_t imageSize = uint32_t(header.rows);
        std::memcpy(&block[kImageSizeAt], &imageSize, sizeof imageSize);
        return block;
    }

    Bitmap* FromBlock(std::span<const std::byte> block, bool& hasAlpha) override {
        const BlockHeader header(block);
        if (!header.isValid || block.size() < kHeader + kGap + header.table + header.rows) return nullptr;
        std::vector<std::byte> dib(block.begin(), block.end());
        dib.erase(dib.begin() + kHeader, dib.begin() + kHeader + kGap);
        hasAlpha = header.bits == 32;
        CByteReader in(dib);
        // The place of the pixels is passed on because the padded table may be longer than the
        // header's colours need.
        return ReadDib(in, BITMAP_NONE, kHeader + header.table);
    }

    void Release(Bitmap* bitmap) override { bitmap->DeleteBitmap(); }
};

}

CPictureHooks& GetExchangePictures() {
    static CExchangePictures pictures;
    return pictures;
}
