/*
 * Runs the shared check of image readers on the PIC format.
 */
#include "fuzz/bitmapzor/image/formats/ImageFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return FuzzImageReader("PIC "_4cc, data, size);
}
