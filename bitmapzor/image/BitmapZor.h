#pragma once

enum BitmapZorFlags : unsigned {
    INIT_BITMAPZOR_NO_COMMANDS = 0x1, ///< heeded by the library of windows above this one
    INIT_BITMAPZOR_NO_PLUGINS = 0x2,  ///< no formats but the library's own and ImageMagick's
};

/// Starts ImageMagick and registers the formats of pictures. Calls are counted: only the first start and the last close
/// do the work. They come from one thread, and close with the flags of their start.
void InitBitmapZor(unsigned flags = 0);
void CloseBitmapZor(unsigned flags = 0);
