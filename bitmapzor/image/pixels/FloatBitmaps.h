#pragma once

#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <optional>

/// The span of a channel's values. The largest of them is the background; `maximum` is the next below it, or the
/// background itself when that is less than 1 away.
struct ChannelRange {
    float minimum = 0, maximum = 0, background = 0;
};

/// One float a pixel: depths or normals.
class floatBitmap : public CTypedBitmap<floatPixel, BITMAP_FLOAT> {
public:
    /// Zeros of the model's size; null unless the type is BITMAP_Z or BITMAP_NORMAL.
    static floatBitmap* Create(BitmapType type, const Bitmap* model);

    float GetMinDepth() const { return GetRange().minimum; }
    float GetMaxDepth() const { return GetRange().maximum; }
    float GetBackgroundDepth() const { return GetRange().background; }
    /// 0 outside the picture.
    float GetPixelDepth(unsigned x, unsigned y) const;
    size_t GetPixelNumberInDepthInterval(float from, float to) const;
    /// A new mask: 0 where the value lies in the interval, ends included, else 255.
    g8Bitmap* GetBitmapInterval(float from, float to) const;
    /// A new picture of the depths: as greys (BITMAP_G8), or as 24-bit numbers with the low byte in red (BITMAP_RGB);
    /// null for other types. Unless `linear`, depths are raised to `power`, which is kept within 0.01 to 1.
    Bitmap* GetFloatBitmap(BitmapType type, bool linear, float power) const;

    /// Minimum and maximum keep their values.
    void ReplaceBackgroundDepth(float value);
    void Negative();
    /// Makes depths positive that were stored negative, as the first one that is not 0 tells.
    void CleanFloatBuffer();

protected:
    floatBitmap(int width, int height) : CTypedBitmap(width, height) {}
    void OnPixelsChange() override { m_range.reset(); }

private:
    const ChannelRange& GetRange() const;

    mutable std::optional<ChannelRange> m_range;
};

class zBitmap : public CChannelBitmap<floatBitmap, BITMAP_Z> {
public:
    using CChannelBitmap::CChannelBitmap;

    /// Depths from 1 (black, or with `invert` white) to 256; null without pixels.
    static zBitmap* CreateZBitmap(const Bitmap* source, bool invert);
};

using normalBitmap = CChannelBitmap<floatBitmap, BITMAP_NORMAL>;

/// Two floats a pixel: texture coordinates or motion.
class uvBitmap : public CTypedBitmap<uvPixel, BITMAP_UV> {
public:
    using CTypedBitmap::CTypedBitmap;

    void GetUInterval(float& minimum, float& maximum) const;
    void GetVInterval(float& minimum, float& maximum) const;
    /// A new picture with U in red and V in blue; null unless the type is BITMAP_RGB.
    Bitmap* GetUVBitmap(BitmapType type) const;

protected:
    void OnPixelsChange() override { m_ranges.reset(); }

private:
    struct Ranges {
        ChannelRange u, v;
    };
    const Ranges& GetRanges() const;

    mutable std::optional<Ranges> m_ranges;
};

using velocityBitmap = CChannelBitmap<uvBitmap, BITMAP_VELOCITY>;
