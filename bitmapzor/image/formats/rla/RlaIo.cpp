#include "bitmapzor/image/formats/rla/RlaIo.h"

#include "bitmapzor/image/pixels/FloatBitmaps.h"
#include "zortools/foundation/files/IoFile.h"

#include <cmath>

// Big-endian unless said otherwise: a header, the places of the scanlines from the bottom up, and the scanlines. Each
// is a series of records: colours, matte, then the byte planes of the render channels.

namespace {

constexpr size_t kHeaderSize = 740;
constexpr size_t kRecordBytesPerPixel = 30; // no sound record is that long
constexpr int kFloatBits = 32;
constexpr int kRevisionWithoutWeights = -2;

struct Channel {
    char letter;
    BitmapType type;
    size_t planes;
};
constexpr Channel kChannels[] = {
    {'Z', BITMAP_Z, 4},      {'E', BITMAP_MATERIAL, 1},      {'O', BITMAP_OBJECT, 2},       {'U', BITMAP_UV, 8},
    {'N', BITMAP_NORMAL, 4}, {'R', BITMAP_NONCLAMPED, 4},    {'C', BITMAP_COVERAGE, 1},     {'B', BITMAP_BACKGROUND, 3},
    {'I', BITMAP_OBJECT, 2}, {'G', BITMAP_MATERIALCOLOR, 3}, {'T', BITMAP_TRANSPARENCY, 3}, {'V', BITMAP_VELOCITY, 8},
    {'W', BITMAP_WEIGHT, 3}, {'M', BITMAP_COVERAGE16, 2},
};

struct Header {
    int width, height;
    int colorChannels, matteChannels, revision;
    int colorBits, matteBits;
    std::vector<Channel> channels;
    bool hasLayerData;
};

Header ReadHeader(CByteReader& in) {
    Header header;
    in.Seek(8); // the active window
    const int left = in.I16(), right = in.I16(), bottom = in.I16(), top = in.I16();
    header.width = right - left + 1;
    header.height = top - bottom + 1;
    in.Seek(20);
    header.colorChannels = in.I16();
    header.matteChannels = in.I16();
    in.Seek(26);
    header.revision = in.I16();

    in.Seek(400); // the program's name, and in brackets what it added
    std::string_view letters = in.Text(64);
    letters = letters.substr(0, letters.find('\0'));
    letters.remove_prefix(std::min(letters.find('('), letters.size()));
    for (const Channel& channel : kChannels)
        if (letters.find(channel.letter) != letters.npos) header.channels.push_back(channel);
    header.hasLayerData = letters.find('L') != letters.npos;

    in.Seek(658);
    header.colorBits = in.I16();
    in.Seek(662);
    header.matteBits = header.colorBits == kFloatBits ? kFloatBits : std::min<int>(in.I16(), 16);
    in.Seek(kHeaderSize);
    return header;
}

/// Unpacks run-length data into every `stride`-th byte.
bool Unpack(CByteReader& record, uint8_t* out, size_t count, size_t stride) {
    for (size_t done = 0; done < count;) {
        const int code = record.Read<int8_t>();
        const size_t length = code < 0 ? size_t(-code) : size_t(code) + 1, used = std::min(length, count - done);
        const auto bytes = record.Bytes(code < 0 ? used : 1);
        if (record.Failed()) return false;
        for (size_t i = 0; i < used; i++) out[(done + i) * stride] = uint8_t(bytes[code < 0 ? i : 0]);
        if (code < 0) record.Skip(std::min(length - used, record.BytesLeft()));
        done += used;
    }
    return true;
}

class CScanlineReader {
public:
    CScanlineReader(CByteReader& in, const Header& header)
        : m_in(in), m_header(header), m_width(size_t(header.width)), m_samples(2 * m_width) {}

    /// Fills a row of all layers from the scanline at the reader's position.
    bool Read(CLayerBitmap& image, int y) {
        auto* colors = static_cast<rgbPixel*>(image.GetLayer(0)->GetLine(y));
        for (int channel = 0; channel < m_header.colorChannels; channel++)
            if (!ReadSamples(m_header.colorBits, channel < 3 ? &colors->r + channel : nullptr, sizeof(rgbPixel)))
                return false;
        if (m_header.colorChannels < 3)
            for (rgbPixel& pixel : std::span(colors, m_width)) pixel.g = pixel.b = pixel.r;

        auto* alpha = static_cast<uint8_t*>(image.GetLayer(1)->GetLine(y));
        for (int channel = 0; channel < m_header.matteChannels; channel++)
            if (!ReadSamples(m_header.matteBits, channel == 0 ? alpha : nullptr, 1)) return false;
        if (m_header.matteChannels > 0)
            for (uint8_t& value : std::span(alpha, m_width)) value = 255 - value; // in the file 255 is opaque

        for (unsigned i = 2; Bitmap* layer = image.GetLayer(i); i++) {
            const auto planes = size_t(layer->GetPixelMemorySize());
            for (size_t plane = planes; plane-- > 0;)
                if (CByteReader record = NextRecord(m_in.U16());
                    !Unpack(record, static_cast<uint8_t*>(layer->GetLine(y)) + plane, m_width, planes))
                    return false;
        }
        return !m_header.hasLayerData || SkipLayerData();
    }

private:
    CByteReader NextRecord(size_t length) {
        if (length >= kRecordBytesPerPixel * m_width) m_in.Fail("record too long");
        return m_in.Sub(length);
    }

    /// Reads a record of colour or matte into bytes; without `out` it is passed over.
    bool ReadSamples(int bits, uint8_t* out, size_t stride) {
        CByteReader record = NextRecord(m_in.U16());
        if (!out) return !record.Failed();
        if (bits == kFloatBits) return ReadFloats(record.Bytes(m_width * sizeof(float)), out, stride);
        if (bits < 1 || bits > 16 || bits == 8) return Unpack(record, out, m_width, stride);

        uint8_t *high = m_samples.data(), *low = high + m_width;
        if ((bits > 8 && !Unpack(record, high, m_width, 1)) || !Unpack(record, low, m_width, 1)) return false;
        const unsigned white = (1u << bits) - 1;
        for (size_t x = 0; x < m_width; x++) {
            const unsigned value = std::min(unsigned(bits > 8 ? high[x] << 8 : 0) | low[x], white);
            out[x * stride] = uint8_t((value * 255 + white / 2) / white);
        }
        return true;
    }

    /// Some programs write floats in their machine's byte order. Read in the wrong one, most are absurd.
    bool ReadFloats(std::span<const std::byte> bytes, uint8_t* out, size_t stride) {
        const auto isSensible = [](float value) { return std::abs(value) > 1e-6f && std::abs(value) < 1e6f; };
        for (CByteReader little(bytes), big(bytes, std::endian::big); big.BytesLeft();)
            m_littleEndianLead += isSensible(little.F32()) - isSensible(big.F32());
        CByteReader in(bytes, m_littleEndianLead > 0 ? std::endian::little : std::endian::big);
        for (size_t x = 0; x < m_width; x++) {
            const float value = in.F32();
            out[x * stride] = value > 0 ? uint8_t(std::min(value, 1.0f) * 255 + 0.5f) : 0;
        }
        return !in.Failed();
    }

    /// What lies behind the frontmost surfaces is not kept.
    bool SkipLayerData() {
        const int32_t entries = CByteReader(m_in.Bytes(4)).I32(); // little-endian
        size_t planes = entries > 0 ? 2 : 0;
        for (const Channel& channel : m_header.channels)
            if (entries > 0 && (channel.type != BITMAP_WEIGHT || m_header.revision != kRevisionWithoutWeights))
                planes += channel.planes;
        while (planes-- > 0) NextRecord(m_in.U32());
        return entries >= 0 && !m_in.Failed();
    }

    CByteReader& m_in;
    const Header& m_header;
    size_t m_width;
    std::vector<uint8_t> m_samples;
    int64_t m_littleEndianLead = 0;
};

}

bool rlaIO::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    constexpr int kMostChannels = 4;
    CByteReader in(file, std::endian::big);
    Header header = ReadHeader(in);
    if (header.colorChannels <= 0) header.colorChannels = 3; // not every program fills it in
    size_t pixelSize = sizeof(rgbaPixel);
    for (const Channel& channel : header.channels) pixelSize += channel.planes;
    if (header.colorChannels > kMostChannels || header.matteChannels > kMostChannels ||
        !IsBelievableSize(in, header.width, header.height, pixelSize, sizeof(uint32_t)))
        return false;

    AddNewLayer<rgbBitmap>(image, header.width, header.height);
    AddNewLayer<alphaBitmap>(image, header.width, header.height);
    for (const Channel& channel : header.channels)
        if (channel.type != BITMAP_WEIGHT)
            image.AddLayer(Bitmap::CreateBitmap(channel.type, header.width, header.height));

    // Render information and names may follow the table; its places lead past them.
    CByteReader places = in.Sub(size_t(header.height) * sizeof(uint32_t));
    CScanlineReader scanlines(in, header);
    for (int y = header.height; y-- > 0;)
        if (!in.Seek(places.U32()) || !scanlines.Read(image, y)) return false;
    CleanRlaChannel(image.GetLayerByType(BITMAP_Z));
    return true;
}

bool rlaIO::HasChannels(const CString& path, unsigned types) try {
    IoFile file;
    std::byte bytes[kHeaderSize];
    if (!file.OpenFile(path, true) || !file.FileRead(bytes, sizeof bytes)) return false;
    CByteReader in(bytes, std::endian::big);
    for (const Channel& channel : ReadHeader(in).channels) types &= ~channel.type;
    return types == 0;
} catch (const CFileException&) {
    return false;
}

void rlaIO::CleanRlaChannel(Bitmap* depths) {
    if (auto* floats = dynamic_cast<floatBitmap*>(depths)) floats->CleanFloatBuffer();
}
