/*
 * Decodes ILBM pictures, whose rows are stored as separate bit planes. ReadChunks gathers header,
 * display mode and palette into a Picture and leaves the reader at the body. Decode picks the
 * layer type from them, and CBodyReader then puts the planes of one row after another together.
 * Hold-and-modify rows pass through a buffer of indices and come out as RGB; others are built in
 * the layer itself.
 */
#include "bitmapzor/image/formats/iff/IffIo.h"
#include "bitmapzor/image/formats/iff/Ilbm.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "platform/core/IffChunk.h"
#include "platform/core/Numbers.h"

namespace {

enum DisplayMode : uint32_t { kHalfBrite = 0x80, kHoldAndModify = 0x800 };

struct Picture {
    int width = 0, height = 0;
    int planes = 0;
    bool hasMaskPlane = false;
    IlbmCompression compression = IlbmCompression::none;
    uint32_t displayMode = 0;
    std::vector<rgbPixel> palette;
};

bool ReadBitmapHeader(CByteReader in, Picture& picture) {
    picture.width = in.U16();
    picture.height = in.U16();
    in.Skip(4); // position
    picture.planes = in.U8();
    // Only the value 1 means that the body holds an extra plane; other kinds of masking add none.
    picture.hasMaskPlane = in.U8() == 1;
    picture.compression = in.Read<IlbmCompression>();
    return !in.Failed() && (picture.planes <= 8 || picture.planes == 24) &&
           picture.compression <= IlbmCompression::byteRun;
}

/// Reads the chunks before BODY, and leaves the reader at its data.
bool ReadChunks(CByteReader& in, Picture& picture) {
    if (in.Text(4) != "FORM" || !in.Skip(4) || in.Text(4) != "ILBM") return false;
    while (in.BytesLeft()) {
        IffChunk chunk = IffChunk::Read(in, IFF_PADDED);
        CByteReader& body = chunk.body;
        // From here on the caller reads through the chunk's own reader. Chunks behind BODY are not
        // looked at, so a palette there has no effect.
        if (chunk.id == "BODY"_4cc) {
            in = body;
            return true;
        }
        if (chunk.id == "BMHD"_4cc && !ReadBitmapHeader(body, picture)) return false;
        if (chunk.id == "CAMG"_4cc) picture.displayMode = body.U32();
        if (chunk.id != "CMAP"_4cc) continue;
        // Three bytes make a colour; an incomplete last one is dropped, as are colours beyond the
        // largest palette.
        picture.palette.resize(std::min<size_t>(body.Size() / 3, indexedBitmap::kMaxColors));
        for (rgbPixel& color : picture.palette) color = {body.U8(), body.U8(), body.U8()};
    }
    return false;
}

/// Gives the palette an entry for every index; returns how many are in use.
int CompletePalette(Picture& picture) {
    std::vector<rgbPixel>& palette = picture.palette;
    const int indices = 1 << std::min(picture.planes, 8);
    if (palette.empty())
        for (int i = 0; i < indices; i++) {
            const auto grey = uint8_t(picture.planes == 8 ? i : 255 * i / indices);
            palette.push_back({grey, grey, grey});
        }
    // The added half holds the first at half brightness: 32 colours become 64, and 200, 100, 51 at
    // index 3 gives 100, 50, 25 at index 35. The loop runs over a copy, because push_back may move
    // the vector's memory.
    if (picture.displayMode & kHalfBrite)
        for (const rgbPixel color : std::vector(palette))
            palette.push_back({uint8_t(color.r / 2), uint8_t(color.g / 2), uint8_t(color.b / 2)});
    // Counted before the padding, so that Decode can give the layer a palette without the unused
    // entries.
    const int used = std::min(int(palette.size()), indexedBitmap::kMaxColors);
    palette.resize(indexedBitmap::kMaxColors);
    return used;
}

bool ReadPlaneRow(CByteReader& in, IlbmCompression compression, std::span<std::byte> row) {
    if (compression == IlbmCompression::none) return std::ranges::copy(in.Bytes(row.size()), row.begin()), !in.Failed();
    while (!row.empty()) {
        const int code = in.Read<int8_t>();
        // This code does nothing and has no data.
        if (code == -128) continue;
        // A code of 2 is followed by three single bytes; -4 repeats the next byte five times. Runs
        // must end with the row of a plane, so a longer one is refused before anything is copied.
        const size_t count = size_t(uint8_t(std::abs(code))) + 1;
        const auto bytes = in.Bytes(code < 0 ? 1 : count);
        if (in.Failed() || count > row.size()) return false;
        code < 0 ? std::fill_n(row.begin(), count, bytes[0]) : std::ranges::copy(bytes, row.begin()).out;
        row = row.subspan(count);
    }
    return true;
}

class CBodyReader {
public:
    CBodyReader(CByteReader& in, const Picture& picture)
        : m_in(in), m_picture(picture), m_plane(GetIlbmRowSize(picture.width)) {}

    /// Reads the planes of a row into zeros: a byte for each pixel, or three for 24 planes.
    bool ReadRow(uint8_t* out) {
        const size_t stride = m_picture.planes == 24 ? 3 : 1;
        for (int plane = 0; plane < m_picture.planes; plane++) {
            if (!ReadPlaneRow(m_in, m_picture.compression, m_plane)) return false;
            // The leftmost pixel is the highest bit of a byte. For x = 10, bit 5 of byte 1 is
            // taken. Plane 3 puts it into bit 3 of the pixel; of 24 planes, plane 17 puts it into
            // bit 1 of the third component. Bits are only added, hence the need for zeros.
            for (size_t x = 0; x < size_t(m_picture.width); x++)
                out[x * stride + plane / 8] |= (uint8_t(m_plane[x / 8]) >> (7 - x % 8) & 1) << plane % 8;
        }
        // The mask is not used, but it has to be read to bring the reader to the next row.
        return !m_picture.hasMaskPlane || ReadPlaneRow(m_in, m_picture.compression, m_plane);
    }

private:
    // Both belong to the caller and must outlive this object. The reader moves on with each row,
    // so rows can only be read in order.
    CByteReader& m_in;
    const Picture& m_picture;
    std::vector<std::byte> m_plane;
};

/// A pixel is a colour of the palette, or its left neighbour with one component replaced.
void DecodeHoldAndModify(std::span<const uint8_t> indices, const Picture& picture, rgbPixel* out) {
    // The bits above the value say what it is for: up to 6 planes leave 4 bits for the value, more
    // leave 6.
    const int valueBits = picture.planes < 7 ? 4 : 6;
    // Each row starts from black, not from the end of the row above.
    rgbPixel color{};
    for (const uint8_t index : indices) {
        const int value = index & ((1 << valueBits) - 1), shifted = value << (8 - valueBits);
        // The top bits are repeated below, so that the full range is reached: of 4 bits, 0xA
        // becomes 0xAA and 0xF becomes 0xFF.
        const auto widened = uint8_t(shifted | shifted >> valueBits);
        switch (index >> valueBits) {
        case 0: color = picture.palette[size_t(value)]; break;
        case 1: color.b = widened; break;
        case 2: color.r = widened; break;
        default: color.g = widened;
        }
        *out++ = color;
    }
}

}

bool iffIO::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    CByteReader in(file, std::endian::big);
    Picture picture;
    if (!ReadChunks(in, picture) ||
        !IsBelievableSize(in, picture.width, picture.height, sizeof(rgbPixel), 2 * size_t(picture.planes)))
        return false;

    const bool modifies = picture.planes != 24 && (picture.displayMode & kHoldAndModify);
    // Has to be settled before CompletePalette, which fills an empty palette and would hide that
    // the picture is grey. With 24 planes the hold-and-modify flag is ignored.
    const BitmapType type = picture.planes == 24 || modifies ? BITMAP_RGB
                            : picture.palette.empty()        ? BITMAP_G8
                                                             : BITMAP_INDEXED;
    const int colors = CompletePalette(picture);
    image.AddLayer(Bitmap::CreateBitmap(type, picture.width, picture.height));
    Bitmap& layer = *image.GetLayer(0);

    CBodyReader body(in, picture);
    std::vector<uint8_t> indices;
    for (int y = 0; y < picture.height; y++) {
        auto* row = static_cast<uint8_t*>(layer.GetLine(y));
        // Cleared for each row, because ReadRow only adds bits. The buffer stays empty when the
        // row goes straight into the layer.
        indices.assign(modifies ? size_t(picture.width) : 0, 0);
        if (!body.ReadRow(modifies ? indices.data() : row)) return false;
        if (modifies) DecodeHoldAndModify(indices, picture, reinterpret_cast<rgbPixel*>(row));
        if (type == BITMAP_G8)
            for (uint8_t& pixel : std::span(row, size_t(picture.width))) pixel = picture.palette[pixel].r;
    }
    if (auto* indexed = dynamic_cast<indexedBitmap*>(&layer)) {
        // Pixels may use indices beyond the file's palette. With 16 colours and a highest index of
        // 20, the layer gets 21 entries, the last five from the padding.
        const int highest = std::ranges::max(indexed->GetPixels(), {}, &indexedPixel::index).index;
        indexed->SetLut(picture.palette.data(), std::max(colors, highest + 1));
    }
    return true;
}
