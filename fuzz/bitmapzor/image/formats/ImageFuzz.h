#pragma once

#include "bitmapzor/image/formats/ImageFormats.h"
#include "bitmapzor/image/io/2DIo.h"
#include "fuzz/CountReading.h"

#include <cstdlib>
#include <sys/mman.h>
#include <unistd.h>

/// Reads the bytes as a file of that format, through the front end as every program does. Whatever they are, there is a
/// picture or a reason.
inline int FuzzImageReader(unsigned fileClass, const uint8_t* data, size_t size, CSize needed = {-1, -1}) {
    static const int file = (RegisterImageFormats(), memfd_create("picture", 0));
    if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) std::abort();
    const CString path = FromUtf8("/proc/self/fd/" + std::to_string(file));
    C2DIo io(CFileNameSpec(path, fileClass), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    const bool ready = io.PrepareReading() == IO_BITMAP_READY;
    io.SetNeededBitmapSize(needed.cx, needed.cy);
    const std::unique_ptr<CLayerBitmap> image(ready ? io.Read(0) : nullptr);
    if (CountReading(bool(image)) ? image->IsEmpty() : io.GetIoError() == IO_SUCCESS) std::abort();
    return image ? 0 : -1;
}
