#include "bitmapzor/image/formats/softimage/ZPicIo.h"

#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"
#include "platform/core/Settings.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/user/UserInterface.h"

#include <cstdio>

unsigned LoadZPicOptions() { return unsigned(GetProfileInt(L"io", L"zpic", ZPIC_LITTLE_ENDIAN)); }
void StoreZPicOptions(unsigned options) { WriteProfileInt(L"io", L"zpic", int(options)); }

bool zPicIO::LoadOptionsDialog(CWnd* parent) {
    if (IsSilentMode()) return true;
    GetUserInterface().ShowOptionsDialog(DIALOG_ZPIC, GetIoMgr().GetCustomData(), parent);
    m_options = LoadZPicOptions();
    return true;
}

// The file is nothing but floats, row by row from the top. Rows may be missing at its end.
bool zPicIO::Decode(std::span<const std::byte> file, CLayerBitmap& image) {
    constexpr float kNoDepth = -1, kNearest = 0.01f;
    if (file.empty() || m_size.cx <= 0 || m_size.cy <= 0) return false;
    const size_t rowSize = size_t(m_size.cx) * sizeof(float);
    if (file.size() % rowSize != 0 || file.size() / rowSize > size_t(m_size.cy)) return false;

    CByteReader in(file, m_options & ZPIC_LITTLE_ENDIAN ? std::endian::little : std::endian::big);
    const auto depths = AddNewLayer<zBitmap>(image, m_size.cx, m_size.cy).GetPixels();
    float farthest = kNearest;
    for (floatPixel& depth : depths) {
        depth.value = in.BytesLeft() ? in.F32() : kNoDepth;
        if (depth.value == kNoDepth) continue;
        depth.value = std::abs(depth.value) + kNearest;
        farthest = std::max(farthest, depth.value);
    }
    for (floatPixel& depth : depths)
        if (depth.value == kNoDepth) depth.value = farthest;
    return true;
}

CLayerBitmap* zPicIO::Read(const CString& path, int frame) {
    CLayerBitmap* image = CByteParser::Read(path, frame);
    if (!image || !(m_options & ZPIC_CONVERT)) return image;
    const CString converted = fileRemoveExtension(path) + fileGetMainExtension("ZFIL"_4cc);
    C2DIo io(CFileNameSpec(converted, "ZFIL"_4cc), FILE_PARSER_SILENT);
    if (io.PrepareSaving(*image, 1) == IO_BITMAP_READY && io.Save(*image, 0) && (m_options & ZPIC_DELETE) &&
        converted != path)
        std::remove(ToUtf8(path).c_str());
    return image;
}
