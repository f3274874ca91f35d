/*
 * Opens, reads and writes files for the parsers derived from it, and turns failures into an I/O
 * result. Formats supply only Decode and the writing function.
 */
#include "bitmapzor/image/formats/ByteParser.h"

#include "zortools/foundation/files/IoFile.h"

#include <climits>

CLayerBitmap* CByteParser::Read(const CString& path, int) {
    IoFile file;
    if (!file.OpenFile(path, true)) return GetIoMgr().SetIoError(IO_CANNOT_OPEN), nullptr;
    auto image = std::make_unique<CLayerBitmap>();
    if (!Decode(file.GetBytes(), *image)) return GetIoMgr().SetIoError(IO_BAD_FORMAT), nullptr;
    return image.release();
}

bool CByteParser::WriteFile(const CString& path, const std::function<void(IoFile&)>& write) {
    IoFile file;
    if (!file.OpenFile(path, false)) return GetIoMgr().SetIoError(IO_CANNOT_OPEN), false;
    // An exception from `write` and a failed close end in the same result.
    try {
        write(file);
        if (file.CloseFile()) return true;
    } catch (const CFileException&) {
    }
    GetIoMgr().SetIoError(IO_DISK_FULL);
    return false;
}

bool IsBelievableSize(const CByteReader& in, int64_t width, int64_t height, size_t pixelSize, size_t leastRowBytes) {
    // Runs make plain pictures tiny, so any file may hold one of a good size.
    constexpr uint64_t kMemoryOfAnyFile = 128 << 20, kMemoryPerByte = 1024;
    if (width <= 0 || height <= 0 || width > INT_MAX || height > INT_MAX) return false;
    // Dividing avoids an overflow in the row test. The product cannot overflow either, as both
    // sides are at most INT_MAX. At 4 bytes a pixel, even a tiny file may claim 33 million pixels.
    return uint64_t(height) <= in.BytesLeft() / std::max<size_t>(leastRowBytes, 1) &&
           uint64_t(width * height) <= (kMemoryOfAnyFile + in.Size() * kMemoryPerByte) / pixelSize;
}
