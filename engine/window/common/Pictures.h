#pragma once

/// The numbers of this library's pictures.
enum : unsigned {
    PICTURE_SPLASH = 3000,
    PICTURE_LOGO,
    PICTURE_FIT,
    PICTURE_EDGES,
    PICTURE_ORIGINAL,
    PICTURE_OBJECT,
    PICTURE_BATCH,
    PICTURE_DONE,
    PICTURE_WARNING,
    PICTURE_ERROR,
};
