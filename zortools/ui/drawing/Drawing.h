#pragma once

#include "zortools/ui/drawing/QtGraphics.h"

#include <span>

class QFont;
class QImage;

/// A background of `CLR_NONE` leaves what lies behind the text.
void DrawCenteredText(CDC* dc, const CString& text, const CRect& rect, COLORREF textColor, COLORREF backColor,
                      const QFont* font = nullptr);

// These stretch a part of an image over `target`, with an opacity of 0 to 255, leaving out the pixels of the key's
// colour. False, and nothing is drawn, when a rectangle is empty.
bool AlphaBlendU(CDC* dc, const CRect& target, const QImage& image, const CRect& source, int alpha);
bool AlphaBlendCK(CDC* dc, const CRect& target, const QImage& image, const CRect& source, int alpha, COLORREF key);
bool TransparentBltU(CDC* dc, const CRect& target, const QImage& image, const CRect& source, COLORREF key);

/// The whole image with an opacity of 0 to 1; a size of −1 is the image's own.
void DrawTransparentCBitmap(CDC* dc, const QImage& image, int x, int y, COLORREF key, float opacity = 1, int cx = -1,
                            int cy = -1, bool blendWithoutKey = false);

/// Lays a see-through colour over a rectangle of the device, whatever the painter's transformation.
void ShadeRect(CDC* dc, const CRect& rect, COLORREF color, uint8_t alpha);
/// The same over a polygon, whose points come back in the painter's own coordinates.
void ShadeRgn(CDC* dc, std::span<CPoint> points, COLORREF color, uint8_t alpha);
