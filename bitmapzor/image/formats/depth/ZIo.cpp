/*
 * Reads and writes the library's depth files, in which each row is run-length coded by itself.
 * Decode checks the header against the bytes at hand and gives each row a reader of its own, so a
 * damaged row cannot run into the next. Save finds the depth layer and hands it to Write, which
 * codes the rows one by one through a single buffer.
 */
#include "bitmapzor/image/formats/depth/ZIo.h"

#include "bitmapzor/image/pixels/FloatBitmaps.h"
#include "zortools/foundation/files/IoFile.h"

#include <cmath>

// All is little-endian: 1, 1, width, height; then for each row, from the top, a count and that many floats.

namespace {

constexpr float kRunMarker = -0.01f;     // followed by the run's length and its value
constexpr size_t kLongestRun = 1u << 24; // that a float can count

// A plain float is one pixel; -0.01, 5, 2.5 fills five pixels with 2.5. The data must end exactly
// when the row is full, or the row is refused.
bool DecodeRow(CByteReader in, std::span<floatPixel> row) {
    while (in.BytesLeft()) {
        float value = in.F32(), length = 1;
        if (value == kRunMarker) {
            length = std::trunc(in.F32());
            value = in.F32();
        }
        // Put as a negation so that a length of NaN fails too. It has to come before the
        // conversion to size_t, which is undefined for negative or huge floats.
        if (in.Failed() || !(length >= 0 && double(length) <= double(row.size()))) return false;
        std::fill_n(row.begin(), size_t(length), floatPixel{value});
        row = row.subspan(size_t(length));
    }
    return row.empty();
}

void EncodeRow(std::span<const float> row, std::vector<float>& out) {
    out.clear();
    for (size_t at = 0, length; at < row.size(); at += length) {
        const float value = row[at];
        for (length = 1; at + length < row.size() && length < kLongestRun && row[at + length] == value;) length++;
        // A run takes three floats, so shorter ones are written out: 7, 7, 7, 7, 2 becomes marker,
        // 4, 7, 2. Within a run even the marker's own value is kept exactly.
        if (length >= 3)
            out.insert(out.end(), {kRunMarker, float(length), value});
        else // the format has no way to say that a value is no marker
            out.insert(out.end(), length, value == kRunMarker ? std::nextafter(value, 0.0f) : value);
    }
}

}

bool zIO::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    CByteReader in(file);
    if (in.I32() != 1 || in.I32() != 1) return false;
    const uint32_t width = in.U32(), height = in.U32();
    // Each row has at least its four-byte count, which bounds the height by the bytes left before
    // anything is allocated.
    if (in.Failed() || width > INT32_MAX || height > in.BytesLeft() / sizeof(uint32_t)) return false;
    if (width > 0 && height > 0 && !IsBelievableSize(in, width, height, sizeof(float), 8)) return false;

    zBitmap& depths = AddNewLayer<zBitmap>(image, int(width), int(height));
    for (int y = 0; y < depths.GetHeight() && width > 0; y++)
        if (!DecodeRow(in.Sub(in.U32() * sizeof(float)), {depths.GetLine(y), width})) return false;
    return true;
}

BitmapExport zIO::CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) {
    if (image.GetLayerByType(BITMAP_Z)) return EXPORT_UNCHANGED;
    // Without a depth layer the caller is asked to make one.
    convertTo = 0;
    neededLayers = LAYERS_NEED_ONE | BITMAP_Z;
    return EXPORT_CONVERTED;
}

bool zIO::Save(const CString& path, CFrameBitmap& frames, int) {
    const Bitmap* depths = frames.IsEmpty() ? nullptr : frames.GetFrame(0)->GetLayerByType(BITMAP_Z);
    if (!depths) return GetIoMgr().SetIoError(IO_NOTHING_TO_SAVE), false;
    return WriteFile(path, [&](IoFile& file) {
        Write(file, static_cast<const float*>(depths->GetLine(0)), unsigned(depths->GetWidth()),
              unsigned(depths->GetHeight()));
    });
}

void zIO::Write(IoFile& file, const float* depths, unsigned width, unsigned height) {
    for (const unsigned word : {1u, 1u, width, height}) file.WriteUInt(word);
    std::vector<float> row;
    for (size_t y = 0; y < height; y++) {
        EncodeRow({depths + y * width, width}, row);
        // The count is in floats, not bytes or pixels, and is known only after the row is coded.
        file.WriteUInt(uint32_t(row.size()));
        file.FileWrite(row.data(), row.size() * sizeof(float));
    }
}
