#pragma once

#include "bitmapzor/image/io/2DParser.h"

/// Draws the top of an HTML page, on any thread, into a new bitmap of that size; null when it cannot.
using PageRenderer = Bitmap* (*)(const CString& path, CSize size);
/// The library of windows installs one; without it pages are not read.
void SetPageRenderer(PageRenderer renderer);

/// Reads an HTML page as a picture of the needed size, 800 by 600 at first.
class HtmlIO : public C2DParser {
public:
    using C2DParser::C2DParser;

    CLayerBitmap* Read(const CString& path, int frame) override;
    void SetNeededBitmapSize(int width, int height) override;

private:
    CSize m_size{800, 600};
};
