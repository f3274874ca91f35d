#pragma once

#include "bitmapzor/image/pixels/BitmapType.h"

#include <QImage>

class Bitmap;

// Pictures between our code and Qt. Neither needs a display, and any thread may call them.

/// Any bitmap as it looks: ARGB32 for alpha that is to be kept, Indexed8 for a palette, else RGB32. Null without
/// pixels.
QImage ToQImage(const Bitmap& bitmap, bool keepAlpha = true, bool premultiply = false);

/// A new bitmap, null for a null image. BITMAP_NONE chooses the type: RGBA when the image has an alpha channel, indexed
/// when it has a palette, else RGB.
Bitmap* FromQImage(const QImage& image, BitmapType type = BITMAP_NONE);

/// RGBA, or RGB when nothing is transparent; null for a null image.
Bitmap* BitmapFromHIcon(const QImage& icon);

/// ToQImage in the form that is drawn fastest.
bool MakeCBitmap(QImage& image, const Bitmap* bitmap);

/// Resamples to fit into the size, in proportion and without alpha.
bool StretchCBitmap(QImage& image, int width, int height);
