/*
 * Reads the bytes as Exif attributes of an image, then walks the custom data the image holds,
 * whether or not the read succeeded. A negative position ends the walk.
 */
#include "bitmapzor/image/exif/ExifReader.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "fuzz/CountReading.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CLayerBitmap image;
    CountReading(ReadExifAttributes(image, data, size));
    uint32_t code;
    CString label, text;
    for (int position = 0; position >= 0;)
        position = CLayerBitmap::GetNextImageAttribute(image.GetCustomData(), position, code, label, text);
    return 0;
}
