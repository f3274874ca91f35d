/*
 * Decodes Radiance pictures one row at a time. ReadHeader goes through the text lines up to the
 * size, ReadRow tells for each row which of two codings it has, and RGBEToRGBLine scales the
 * result to 8 bits. The rows share one buffer, and must: an old-style row may begin by repeating
 * the last pixel of the row above, which is still in there.
 */
#include "bitmapzor/image/formats/hdr/HdrIo.h"

#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "zortools/foundation/text/ScanText.h"

#include <optional>

// Lines of text, an empty one, a line with the size, then the rows. Whatever that line says of the axes, rows are taken
// from the top and pixels from the left.

namespace {

using Rgbe = std::array<uint8_t, 4>;

std::string_view ReadLine(CByteReader& in) {
    // A copy of the reader looks ahead for the line's end, so the original does not move.
    const size_t length = CByteReader(in).Text(in.BytesLeft()).find('\n');
    std::string_view line = in.Text(length); // fails without an end
    in.Skip(1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

std::optional<CSize> ReadHeader(CByteReader& in) {
    bool isRgbe = false;
    for (std::string_view line; !(line = ReadLine(in)).empty();) isRgbe |= line == "FORMAT=32-bit_rle_rgbe";
    std::string sizeLine(ReadLine(in).substr(0, 64));
    // Signs and axis letters become blanks: "-Y 480 +X 640" leaves 480 and 640, the height first.
    std::ranges::replace_if(
        sizeLine, [](char c) { return c == '+' || c == '-' || c == 'X' || c == 'Y'; }, ' ');
    CSize size;
    if (!isRgbe || ScanText(sizeLine, "%d %d", {&size.cy, &size.cx}).fields != 2) return std::nullopt;
    return size;
}

// Braces evaluate from left to right, so the bytes keep the order of the file.
Rgbe ReadPixel(CByteReader& in) { return {in.U8(), in.U8(), in.U8(), in.U8()}; }

/// Whole pixels; (1, 1, 1, n) repeats the one before, which for a row's first is the last of the row above.
bool ReadOldLine(CByteReader& in, std::span<Rgbe> row) {
    // Taken before the row is overwritten; for the picture's first row it is zeros.
    Rgbe previous = row.back();
    for (unsigned shift = 0; !row.empty();) {
        const Rgbe pixel = ReadPixel(in);
        const bool repeats = pixel[0] == 1 && pixel[1] == 1 && pixel[2] == 1;
        // Repeats in succession form one count, lowest byte first: 44 and then 1 give 44 + 256 =
        // 300 pixels. The shift stops at 32, so it stays defined in 64 bits, and a count beyond
        // the row is refused.
        const uint64_t count = repeats ? uint64_t(pixel[3]) << shift : 1;
        if (in.Failed() || count > row.size()) return false;
        shift = repeats ? std::min(shift + 8, 32u) : 0;
        if (!repeats) previous = pixel;
        std::fill_n(row.begin(), count, previous);
        row = row.subspan(count);
    }
    return true;
}

/// One component of all pixels, run-length coded.
bool ReadPlane(CByteReader& in, std::span<Rgbe> row, size_t component) {
    while (!row.empty()) {
        const size_t code = in.U8();
        // Code 131 repeats the next byte 3 times; code 5 is followed by five single bytes. A run
        // may not cross the end of the row.
        const bool repeats = code > 128;
        const size_t count = repeats ? code - 128 : code;
        const auto bytes = in.Bytes(repeats ? 1 : count);
        if (in.Failed() || count > row.size()) return false;
        for (size_t i = 0; i < count; i++) row[i][component] = uint8_t(bytes[repeats ? 0 : i]);
        row = row.subspan(count);
    }
    return true;
}

bool ReadRow(CByteReader& in, std::span<Rgbe> row) {
    const size_t start = in.Position();
    const Rgbe first = ReadPixel(in);
    // The newer coding starts with 2, 2 and the width in 15 bits. In other rows these four bytes
    // are already the first pixel, so the reader goes back.
    if (row.size() < 8 || row.size() > 0x7FFF || first[0] != 2 || first[1] != 2 || (first[2] & 0x80))
        return in.Seek(start) && ReadOldLine(in, row);
    // For 2, 2, 2, 128 the width is 2 * 256 + 128 = 640.
    if (size_t(first[2] << 8 | first[3]) != row.size()) return false;
    for (size_t component = 0; component < first.size(); component++)
        if (!ReadPlane(in, row, component)) return false;
    return true;
}

}

void HDRIo::RGBEToRGBLine(const uint8_t* rgbe, rgbPixel* row, int width) {
    for (int x = 0; x < width; x++, rgbe += 4) {
        // Exponent 128 leaves a mantissa as it is, and 129 doubles it. The clamp loses nothing: at
        // -8 any mantissa gives 0, and at 8 any but 0 gives 255.
        const int shift = std::clamp(rgbe[3] - 128, -8, 8) + 8;
        const auto scale = [&](int mantissa) { return uint8_t(std::min(mantissa << shift >> 8, 255)); };
        row[x] = {scale(rgbe[0]), scale(rgbe[1]), scale(rgbe[2])};
    }
}

bool HDRIo::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    CByteReader in(file);
    const auto size = ReadHeader(in);
    if (!size || !IsBelievableSize(in, size->cx, size->cy, sizeof(Rgbe), sizeof(Rgbe))) return false;
    rgbBitmap& colors = AddNewLayer<rgbBitmap>(image, size->cx, size->cy);
    std::vector<Rgbe> row(size_t(size->cx));
    for (int y = 0; y < size->cy; y++) {
        if (!ReadRow(in, row)) return false;
        RGBEToRGBLine(reinterpret_cast<const uint8_t*>(row.data()), colors.GetLine(y), size->cx);
    }
    return true;
}
