#include "bitmapzor/image/dib/Dib.h"
#include "platform/core/ByteReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CByteReader picture(std::as_bytes(std::span(data, size))), icon = picture;
    DeleteMe(ReadDib(picture));
    DeleteMe(ReadIconDib(icon));
    return 0;
}
