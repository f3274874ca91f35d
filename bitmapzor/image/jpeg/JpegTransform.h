#pragma once

#include "platform/core/Array.h"
#include "zortools/foundation/graphics/Rect.h"

enum JpegTransformFlags : unsigned {
    // Comments are kept unless one of these says otherwise; the first counts.
    JPEG_COPY_NONE = 0x1,
    JPEG_COPY_COMMENTS = 0x2,
    JPEG_COPY_ALL = 0x4, ///< Exif and the like too

    JPEG_PROGRESSIVE = 0x8,
    JPEG_GRAY = 0x10,
    JPEG_TRIM = 0x20, ///< drops partial blocks at the edges, which cannot be moved

    // One of these counts: a flip before a turn (the largest), a turn before the last two.
    JPEG_FLIP_HORIZONTAL = 0x100,
    JPEG_FLIP_VERTICAL = 0x200,
    JPEG_ROTATE_90 = 0x400, ///< clockwise
    JPEG_ROTATE_180 = 0x800,
    JPEG_ROTATE_270 = 0x1000,
    JPEG_TRANSPOSE = 0x2000,
    JPEG_TRANSVERSE = 0x4000,

    JPEG_CROP = 0x8000,
};

enum JpegTransformResult {
    JpegTransformDone = 0,
    JpegTransformCannotOpen = 1,
    JpegTransformCannotCreateTemp = 2,
    JpegTransformCannotReplace = 3,
    JpegTransformRefused = 4, ///< the file is damaged or no JPEG, or the crop leaves the picture
};

/// Turns, flips or crops a JPEG file in place without decoding it, so that it loses no quality. A picture that was
/// turned or flipped gets the normal Exif orientation. `crop` lies in the turned picture, and grows up and to the left
/// to the border of a block. On failure the file is as it was.
JpegTransformResult JpegTransform(const CString& path, unsigned flags, const CRect& crop = {});

/// Edits the Exif data of the JPEG files named after the options. The one option is "-norot": make the orientation
/// normal and leave the pixels. True when at least one file was processed, or when there are no arguments.
bool JHead(const CStringArray& arguments);
