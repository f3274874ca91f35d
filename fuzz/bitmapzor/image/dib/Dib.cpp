/*
 * Tries the same bytes as a picture and as an icon. The second reader is copied before anything is
 * read, and one bitmap is enough to count.
 */
#include "bitmapzor/image/dib/Dib.h"

#include "fuzz/CountReading.h"
#include "platform/core/ByteReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CByteReader picture(std::as_bytes(std::span(data, size))), icon = picture;
    const CRef<Bitmap> fromPicture(ReadDib(picture)), fromIcon(ReadIconDib(icon));
    return CountReading(fromPicture || fromIcon) ? 0 : -1;
}
