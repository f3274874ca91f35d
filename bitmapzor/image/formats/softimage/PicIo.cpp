#include "bitmapzor/image/formats/softimage/PicIo.h"

#include "bitmapzor/image/pixels/TypedBitmaps.h"

// All is big-endian: a header, a chain of packets, then for each row, from the top, the data of each packet.

namespace {

constexpr uint32_t kMagic = 0x5380F634;
constexpr uint8_t kColorChannels = 0xE0, kAlphaChannel = 0x10;
constexpr size_t kMostPackets = 8; // there are no more channels

enum class Compression : uint8_t { raw, pureRuns, mixedRuns };

struct Packet {
    Compression compression;
    uint8_t channels; // one bit each

    size_t GetPixelSize() const { return size_t(std::popcount(channels)); }
};

/// Empty when the chain is not sound.
std::vector<Packet> ReadPackets(CByteReader& in) {
    std::vector<Packet> packets;
    for (bool chained = true; chained;) {
        chained = in.U8();
        const uint8_t bits = in.U8();
        const Packet packet{in.Read<Compression>(), in.U8()};
        if (bits != 8 || packet.compression > Compression::mixedRuns || packets.size() == kMostPackets) return {};
        if (packet.channels) packets.push_back(packet);
    }
    return packets;
}

bool DecodeRow(CByteReader& in, const Packet& packet, std::byte* out, size_t width) {
    const size_t pixelSize = packet.GetPixelSize();
    while (width > 0) {
        size_t count = width;
        bool repeated = false;
        if (packet.compression != Compression::raw) {
            count = in.U8();
            repeated = packet.compression == Compression::pureRuns || count >= 128;
            if (packet.compression == Compression::mixedRuns)
                count = count < 128 ? count + 1 : count == 128 ? in.U16() : count - 127;
        }
        const auto bytes = in.Bytes((repeated ? 1 : count) * pixelSize);
        if (in.Failed() || count > width) return false;
        for (size_t i = 0; i < (repeated ? count : 1); i++) out = std::ranges::copy(bytes, out).out;
        width -= count;
    }
    return true;
}

}

bool PicIO::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    CByteReader in(file, std::endian::big);
    if (in.U32() != kMagic || !in.Skip(4 + 80) /* version, comment */ || in.Text(4) != "PICT") return false;
    const int width = in.U16(), height = in.U16();
    in.Skip(8); // pixel ratio, fields, padding
    const std::vector<Packet> packets = ReadPackets(in);
    const auto has = [&](uint8_t channels) { return std::ranges::count(packets, channels, &Packet::channels) > 0; };
    if (!has(kColorChannels) || !IsBelievableSize(in, width, height, sizeof(rgbaPixel), sizeof(rgbPixel))) return false;

    Bitmap& colors = AddNewLayer<rgbBitmap>(image, width, height);
    alphaBitmap* alpha = has(kAlphaChannel) ? &AddNewLayer<alphaBitmap>(image, width, height) : nullptr;
    std::vector<std::byte> unused(size_t(width) * kMostPackets);
    for (int y = 0; y < height; y++)
        for (const Packet& packet : packets) {
            void* row = packet.channels == kColorChannels  ? colors.GetLine(y)
                        : packet.channels == kAlphaChannel ? static_cast<void*>(alpha->GetLine(y))
                                                           : unused.data();
            if (!DecodeRow(in, packet, static_cast<std::byte*>(row), size_t(width))) return false;
        }
    if (alpha)
        for (g8Pixel& pixel : alpha->GetPixels()) pixel.g = 255 - pixel.g; // in the file 255 is opaque
    return true;
}
