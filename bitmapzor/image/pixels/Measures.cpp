/*
 * Compares two pictures by their colours, and finds the rectangle left when the background around
 * a picture is cut away. Both work on converted or shared pixels held by a CRef, which must
 * outlive the spans and pointers taken from it.
 */
#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <cfloat>
#include <cmath>

double CompareBitmap(const Bitmap* a, const Bitmap* b) {
    if (a->GetWidth() != b->GetWidth() || a->GetHeight() != b->GetHeight()) return FLT_MAX;
    const auto rgbA = a->As<rgbBitmap>(), rgbB = b->As<rgbBitmap>();
    const auto first = rgbA->GetPixels(), second = rgbB->GetPixels();
    // A pixel adds up to 195075, so 32 bits could overflow after some 11000 pixels.
    int64_t sum = 0;
    for (size_t i = 0; i < first.size(); i++) sum += SquaredDistance(first[i], second[i]);
    return float(std::sqrt(double(sum) / double(first.size() * 3)));
}

bool Bitmap::GetAutoCropRect(CRect& rect, AutoCropMode mode, uint32_t color) const {
    rect = {0, 0, m_width, m_height};
    if (IsEmpty()) return false;
    if (mode == AUTOCROP_TRANSPARENCY && !HasAlpha()) return true;

    const auto rgba = As<rgbaBitmap>();
    const rgbaPixel* pixels = rgba->GetLine(0);
    const auto at = [&](int x, int y) { return pixels[size_t(y) * size_t(m_width) + size_t(x)]; };
    // Weighing by opacity makes all invisible pixels equal, whatever colour they still hold.
    const auto onBlack = [](rgbaPixel p) {
        return rgbPixel{Premultiply(p.r, p.a), Premultiply(p.g, p.a), Premultiply(p.b, p.a)};
    };
    // The corner counts only when no colour was given. For transparency a pixel must also be fully
    // invisible.
    const auto isBackground = [&](const CRect& strip, rgbaPixel corner) {
        const rgbPixel background = mode == AUTOCROP_COLOR ? UnpackColor(color) : onBlack(corner);
        for (int y = strip.top; y < strip.bottom; y++)
            for (int x = strip.left; x < strip.right; x++)
                if (onBlack(at(x, y)) != background || (mode == AUTOCROP_TRANSPARENCY && at(x, y).a != 255))
                    return false;
        return true;
    };
    // Strips span the whole picture, including rows already cut.
    const auto row = [&](int y) { return CRect(0, y, m_width, y + 1); };
    const auto column = [&](int x) { return CRect(x, 0, x + 1, m_height); };

    while (rect.top < m_height && isBackground(row(rect.top), at(0, 0))) rect.top++;
    while (rect.Height() > 1 && isBackground(row(rect.bottom - 1), at(0, m_height - 1))) rect.bottom--;
    while (rect.left < m_width && isBackground(column(rect.left), at(0, 0))) rect.left++;
    while (rect.Width() > 1 && isBackground(column(rect.right - 1), at(m_width - 1, 0))) rect.right--;
    // A picture that is all background ends with an empty rectangle, top at m_height and left at
    // m_width.
    return true;
}
