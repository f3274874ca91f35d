#include "bitmapzor/image/formats/bmp/BmpIo.h"

#include "bitmapzor/image/dib/Dib.h"
#include "bitmapzor/image/formats/magick/MagickParser.h"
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
    in.Seek(10);
    const uint32_t pixelsAt = in.U32();
    return ReadDib(in, BITMAP_NONE, pixelsAt ? std::optional<size_t>(pixelsAt) : std::nullopt);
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
        if (chunk.id == "LIST"_4cc) in.Seek(start + kListHeadSize); // entered, whatever its size
    }
    return {};
}

/// The first image of an icon or cursor file, and what follows it.
Bytes FindFirstImage(Bytes file) {
    CByteReader in(file);
    const unsigned reserved = in.U16(), kind = in.U16(), count = in.U16();
    in.Skip(12); // what the image itself tells better
    if (reserved != 0 || kind < 1 || kind > 2 || count == 0 || !in.Seek(in.U32())) return {};
    return in.Bytes(in.BytesLeft());
}

Bitmap* ReadIconFile(Bytes file, CFileIo& io) {
    const Bytes image = FindFirstImage(StartsWith(file, "RIFF") ? FindFirstFrame(file) : file);
    if (CByteReader in(image); !StartsWith(image, "\x89PNG")) return ReadIconDib(in);
    const CRef<Bitmap> png(CMagickParser(io).LoadFromMemory(image.data(), image.size(), "png"));
    return png ? png->CopyAsType(png->HasAlpha() ? BITMAP_RGBA : BITMAP_RGB) : nullptr;
}

}

bool bmpIO::Decode(Bytes file, CLayerBitmap& image) {
    const bool isIcon = GetIoMgr().GetClass() == "ICON"_4cc || GetIoMgr().GetClass() == "CURS"_4cc;
    return image.AddLayer(isIcon ? ReadIconFile(file, GetIoMgr()) : ReadBitmapFile(file)) >= 0;
}
