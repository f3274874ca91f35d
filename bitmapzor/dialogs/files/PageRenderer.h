#pragma once

#include "bitmapzor/image/formats/web/HtmlIo.h"

/// The `PageRenderer` of the windows: text, tables and local pictures on white, without scripts and without the
/// network. Null without a Qt application, and for a file that cannot be read.
Bitmap* RenderPage(const CString& path, CSize size);
