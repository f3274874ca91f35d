/*
 * Decodes bitmaps, icons and cursors from the bytes of a whole file. Read stores the index of the
 * wanted image, since Decode has no parameter for it; Decode then goes by the class of the file. A
 * bitmap gives its resolution, an embedded colour profile and its pixels. An icon or cursor file
 * is searched for one image, a DIB or a PNG, after an animated cursor has been unwrapped to its
 * first frame.
 */
#include "bitmapzor/image/formats/bmp/BmpIo.h"

#include "bitmapzor/image/dib/Dib.h"
#include "bitmapzor/image/dib/DibHeader.h"
#include "bitmapzor/image/formats/magick/MagickParser.h"
#include "bitmapzor/image/layers/Profiles.h"
#include "bitmapzor/image/magick/MagickBitmap.h"
#include "platform/core/IffChunk.h"

namespace {

using Bytes = std::span<const std::byte>;

bool StartsWith(Bytes bytes, std::string_view signature) {
    return CByteReader(bytes).Text(signature.size()) == signature;
}

Bitmap* ReadBitmapFile(Bytes file) {
    CByteReader in(file);
    if (!StartsWith(file, "BM")) return nullptr;
    // The header tells at 10 where the pixels begin; 0 is passed on as unknown. These four bytes
    // end at 14, so the reader already stands at the DIB header when ReadDib takes over.
    in.Seek(10);
    const uint32_t pixelsAt = in.U32();
    return ReadDib(in, BITMAP_NONE, pixelsAt ? std::optional<size_t>(pixelsAt) : std::nullopt);
}

constexpr size_t kDibAt = 14; // behind the file's own header

/// A file may leave it 0.
void ReadResolution(Bytes file, CLayerBitmap& image) {
    constexpr size_t kResolutionAt = kDibAt + 24;
    constexpr uint32_t kPerCentimetre = 2;
    constexpr float kMetresPerInch = 0.0254f;
    CByteReader in(file);
    in.Seek(kDibAt);
    const bool isLong = in.U32() >= sizeof(DibHeader);
    in.Seek(kResolutionAt);
    const int32_t x = in.I32(), y = in.I32();
    // A header shorter than DibHeader has something else at that place, so the numbers read there
    // are dropped.
    if (!isLong || x <= 0 || y <= 0) return;
    image.GetCustomData().SetFloat(ATTRIBUTE_RES_X, float(x) * kMetresPerInch);
    image.GetCustomData().SetFloat(ATTRIBUTE_RES_Y, float(y) * kMetresPerInch);
    image.GetCustomData().SetUInt(ATTRIBUTE_RES_UNIT, kPerCentimetre);
}

void ReadColorProfile(Bytes file, CLayerBitmap& image) {
    constexpr uint32_t kLongestHeader = 124;
    constexpr size_t kKindAt = kDibAt + 56, kPlaceAt = kDibAt + 112;
    CByteReader in(file);
    in.Seek(kDibAt);
    const bool hasRoom = in.U32() >= kLongestHeader;
    in.Seek(kKindAt);
    // Only a header of at least 124 bytes has these fields, and only an embedded profile is taken;
    // a linked one is passed over.
    if (!hasRoom || in.U32() != "MBED"_4cc) return;
    in.Seek(kPlaceAt);
    const uint32_t offset = in.U32(), size = in.U32();
    // The offset counts from the DIB header, not from the start of the file.
    in.Seek(kDibAt + size_t(offset));
    if (const std::string_view profile = in.Text(size); !profile.empty())
        SetProfiles(image, {{"icc", std::string(profile)}});
}

/// The first frame of an animated cursor: a RIFF file, whose list "fram" holds whole icon files.
Bytes FindFirstFrame(Bytes file) {
    CByteReader in(file);
    in.Seek(8);
    if (in.Text(4) != "ACON") return {};
    while (in.BytesLeft()) {
        constexpr size_t kListHeadSize = 12;
        const size_t start = in.Position();
        IffChunk chunk = IffChunk::Read(in, IFF_PADDED);
        if (chunk.id == "icon"_4cc) return chunk.isCut ? Bytes() : chunk.body.Bytes(chunk.body.Size());
        // The head is id, size and kind, four bytes each. Seeking just behind it makes the loop go
        // on with the list's own chunks, while other chunks are passed as a whole.
        if (chunk.id == "LIST"_4cc) in.Seek(start + kListHeadSize); // entered, whatever its size
    }
    return {};
}

/// One image of an icon or cursor file, and what follows it.
Bytes FindImage(Bytes file, unsigned index, unsigned& count) {
    constexpr size_t kEntrySize = 16;
    CByteReader in(file);
    const unsigned reserved = in.U16(), kind = in.U16();
    count = in.U16();
    if (reserved != 0 || kind < 1 || kind > 2 || index >= count || !in.CheckCount(count, kEntrySize)) return {};
    // The place of the image is the last field of its entry. For index 2 it is read at 6 + 2 * 16
    // + 12 = 50.
    in.Skip(index * kEntrySize + 12); // what the image itself tells better
    if (!in.Seek(in.U32())) return {};
    // The size in the entry is not used; the image's decoder finds the end.
    return in.Bytes(in.BytesLeft());
}

Bitmap* ReadIconFile(Bytes file, unsigned index, unsigned& count, CFileIo& io) {
    const Bytes image = FindImage(StartsWith(file, "RIFF") ? FindFirstFrame(file) : file, index, count);
    // Icon files may hold an image as a whole PNG file instead of a DIB, which only its signature
    // tells.
    if (CByteReader in(image); !StartsWith(image, "\x89PNG")) return ReadIconDib(in);
    const CRef<Bitmap> png(CMagickParser(io).LoadFromMemory(image.data(), image.size(), "png"));
    return png ? png->CopyAsType(png->HasAlpha() ? BITMAP_RGBA : BITMAP_RGB) : nullptr;
}

}

CLayerBitmap* bmpIO::Read(const CString& path, int frame) {
    // A negative frame stands for the first.
    m_frame = unsigned(std::max(frame, 0));
    return CByteParser::Read(path, frame);
}

bool bmpIO::Decode(Bytes file, CLayerBitmap& image) {
    const bool isIcon = GetIoMgr().GetClass() == "ICON"_4cc || GetIoMgr().GetClass() == "CURS"_4cc;
    if (!isIcon) {
        ReadResolution(file, image);
        ReadColorProfile(file, image);
        return image.AddLayer(ReadBitmapFile(file)) >= 0;
    }
    unsigned count = 0;
    if (image.AddLayer(ReadIconFile(file, m_frame, count, GetIoMgr())) < 0) return false;
    image.SetFileFrameInfo(m_frame, count);
    return true;
}
