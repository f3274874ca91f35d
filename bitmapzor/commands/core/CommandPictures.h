#pragma once

#include <QImage>

/// Our picture of that number, as opaque as the mask (unless 0) is light; null when one of them is missing.
QImage RenderMaskedPicture(unsigned bitmapId, unsigned maskId, const QSize& size);
/// With little colour left, as a button looks while the pointer is elsewhere.
QImage MakePale(const QImage& image);
