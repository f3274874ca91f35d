/*
 * Changes the size, position and direction of a bitmap's pixels in one of two ways. Move asks a
 * function for the old place of each new pixel and mixes nothing; it serves cropping, canvases,
 * mirroring, rolling, quarter turns and nearest picks. ImageMagick does the work that mixes
 * pixels: smooth resizing and turns by other angles. Bitmaps of floats or coordinates are kept
 * from that second way and fall back on Move. The resizing methods pass through Resample, which
 * settles the final size before it calls their work.
 */
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/magick/Rearrange.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"

#include <climits>
#include <numbers>

using Magick::Image;

namespace {

CSize SizeOf(const Bitmap& bitmap) { return {bitmap.GetWidth(), bitmap.GetHeight()}; }

/// Depths and coordinates are no colours: they are picked, never mixed.
bool HoldsFloats(const Bitmap& bitmap) { return bitmap.GetBaseClass() & (BITMAP_FLOAT | BITMAP_UV); }

/// Rearranges by a function from each new place to the old one.
template <class FindOrigin>
bool Move(Bitmap& bitmap, CSize size, const char* step, FindOrigin findOrigin, std::optional<uint32_t> fill = {}) {
    // A rectangle from the origin, so its right edge is the old width and serves as the length of
    // a row below.
    const CRect old({}, SizeOf(bitmap));
    const auto findOrigins = [=](int y, std::span<ptrdiff_t> origins) {
        for (size_t x = 0; x < origins.size(); x++) {
            const CPoint origin = findOrigin(int(x), y);
            // In a picture 10 pixels wide, the origin (3, 2) becomes 23. The function may return
            // any place, even a negative one, since PtInRect turns away what lies beyond the
            // edges.
            origins[x] = old.PtInRect(origin) ? ptrdiff_t(origin.y) * old.right + origin.x : kOutside;
        }
    };
    return Rearrange(bitmap, size, step, findOrigins, fill);
}

/// One axis of a rectangle to crop.
struct Interval {
    // Half open: high is the first place after the interval. 64 bits hold the length even between
    // the extremes of int.
    int64_t low, high;

    int64_t Length() const { return high - low; }
    /// At least one pixel of the picture.
    Interval Within(int size) const {
        // In a size of 100, {-5, 20} becomes {0, 20}, and {120, 130} becomes {99, 100}. The size
        // must be at least 1, or the bounds of the clamp would cross.
        const int64_t start = std::clamp<int64_t>(low, 0, size - 1);
        return {start, std::clamp<int64_t>(high, start + 1, size)};
    }
    Interval PushedInto(int size) const {
        // Moves without cutting: {90, 120} in a size of 100 becomes {70, 100}. An interval longer
        // than the size still sticks out afterwards, and Within has to cut it.
        const int64_t start = low < 0 ? 0 : std::min(low, size - Length());
        return {start, start + Length()};
    }
};

// The ends may come in either order, and equal ones mean a single pixel: 7 and 7 give {7, 8}.
Interval MakeInterval(int a, int b) { return {std::min(a, b), a == b ? int64_t(a) + 1 : std::max(a, b)}; }

// The room is negative when the canvas shrinks, and the result then is the part cut off in front:
// from 10 to 5 pixels, centred, it is -5 / 2 = -2, so the new column 0 shows the old column 2.
// Centring wins over the far end.
int Align(int room, bool centered, bool atEnd) { return centered ? room / 2 : atEnd ? room : 0; }

/// Checks the size, fits it, and has the work done unless there is none.
template <class Work> bool Resample(const Bitmap& bitmap, int width, int height, bool keepAspect, Work work) {
    // With keepAspect a side of 0 is allowed and sets no limit.
    if (bitmap.IsEmpty() || width < 0 || height < 0 || (!keepAspect && (width == 0 || height == 0))) return false;
    unsigned columns = unsigned(width), rows = unsigned(height);
    if (keepAspect) MagickGetConstraintSize(unsigned(bitmap.GetWidth()), unsigned(bitmap.GetHeight()), columns, rows);
    const CSize size{int(columns), int(rows)};
    return size == SizeOf(bitmap) || work(size);
}

bool PickNearest(Bitmap& bitmap, CSize size) {
    // Samples at the middle of each new pixel, which also keeps the origin inside the picture.
    // From 4 columns to 2 the step is 2, and the columns 1 and 3 are picked.
    const double stepX = double(bitmap.GetWidth()) / size.cx, stepY = double(bitmap.GetHeight()) / size.cy;
    return Move(bitmap, size, "Resize/Image",
                [=](int x, int y) { return CPoint(int((x + 0.5) * stepX), int((y + 0.5) * stepY)); });
}

/// Colours and transparency are resampled apart, so that what lies under transparent pixels survives.
void ResizeByLanczos(Image& image, CSize size) {
    const auto resize = [=](Image& plane) {
        plane.filterType(MagickCore::LanczosFilter);
        Transform(plane, MagickCore::ResizeImage, size_t(size.cx), size_t(size.cy), MagickCore::LanczosFilter, 1.0);
    };
    if (!image.matte()) return resize(image);

    // Comes before the copy, so that both planes start from pixels without a palette.
    DropPalette(image);
    Image transparency = image;
    transparency.channel(MagickCore::OpacityChannel);
    // With the flag off, ImageMagick mixes the colours without weighing them by alpha. Setting the
    // field itself spares the pass over the pixels that matte() would make.
    image.image()->matte = MagickCore::MagickFalse;
    resize(image);
    resize(transparency);
    image.image()->matte = MagickCore::MagickTrue;
    ChangeRows(image, [&](std::span<MagickCore::PixelPacket> row, int y) {
        const auto grays = ReadPixels(transparency, y);
        // The opacity channel was made a grey picture, so any of its three colours holds the
        // transparency.
        for (size_t x = 0; x < row.size(); x++) row[x].opacity = grays[x].red;
    });
}

// Quarters count clockwise, from 0 to 3. With 1, the new corner (0, 0) comes from (0, bottom), so
// the lower left goes to the upper left.
bool TurnQuarters(Bitmap& bitmap, int quarters) {
    const int right = bitmap.GetWidth() - 1, bottom = bitmap.GetHeight() - 1;
    const CSize turned(bitmap.GetHeight(), bitmap.GetWidth());
    switch (quarters) {
    case 1: return Move(bitmap, turned, "Rotate/Image", [=](int x, int y) { return CPoint(y, bottom - x); });
    case 2: return bitmap.Reverse(true, true);
    case 3: return Move(bitmap, turned, "Rotate/Image", [=](int x, int y) { return CPoint(right - y, x); });
    default: return true;
    }
}

bool Turn(Bitmap& bitmap, double degrees, uint32_t cornerColor) {
    degrees = std::fmod(degrees, 360);
    // fmod keeps the sign, hence the 4 added: -90 gives (-1 + 4) % 4 = 3 quarters, and 450, first
    // reduced to 90, gives 1.
    if (std::fmod(degrees, 90) == 0) return TurnQuarters(bitmap, (int(degrees / 90) + 4) % 4);
    if (!HoldsFloats(bitmap))
        return ChangeOnBackground(bitmap, cornerColor, [=](Image& image) {
            // Turning changes the page, the canvas on which the image lies, so the old one is put
            // back afterwards.
            const MagickCore::RectangleInfo page = image.constImage()->page;
            image.rotate(degrees);
            image.image()->page = page;
        });

    // The grey sibling is turned by ImageMagick in the branch above merely to learn the size it
    // arrives at.
    const CRef sibling(new g8Bitmap(bitmap.GetWidth(), bitmap.GetHeight())); // all layers must reach the same size
    if (!Turn(*sibling, degrees, 0)) return false;
    const CSize old = SizeOf(bitmap), size = SizeOf(*sibling);
    const double sine = std::sin(degrees * std::numbers::pi / 180), cosine = std::cos(degrees * std::numbers::pi / 180);
    return Move(bitmap, size, "Rotate/Image", [=](int x, int y) {
        // Turns the middle of each new pixel back around the centres of both pictures. At 90
        // degrees this would give the centre plus down, and the centre minus across, the same as
        // the first case of TurnQuarters.
        const double across = x + 0.5 - size.cx / 2.0, down = y + 0.5 - size.cy / 2.0;
        // A bare cast would round -0.4 to 0 and smear the edge outwards; floor gives -1, which
        // counts as outside.
        return CPoint(int(std::floor(old.cx / 2.0 + across * cosine + down * sine)),
                      int(std::floor(old.cy / 2.0 - across * sine + down * cosine)));
    });
}

}

// Width and height enter as the box and leave as the result, which may also be larger than the
// source. 400 x 300 in a box of 200 x 200 has the limits 0.5 and 0.67, and becomes 200 x 150. A
// side of 0 sets no limit, and two of them keep the source size. No side falls below 1.
void MagickGetConstraintSize(unsigned sourceWidth, unsigned sourceHeight, unsigned& width, unsigned& height) {
    const auto limit = [](unsigned box, unsigned source) { return box && source ? double(box) / source : HUGE_VAL; };
    double scale = std::min(limit(width, sourceWidth), limit(height, sourceHeight));
    if (std::isinf(scale)) scale = 1;
    width = unsigned(std::clamp<double>(sourceWidth * scale + 0.5, 1, INT_MAX));
    height = unsigned(std::clamp<double>(sourceHeight * scale + 0.5, 1, INT_MAX));
}

bool Bitmap::Crop(const CRect& rect, unsigned cropFlags) {
    if (IsEmpty()) return false;
    const Interval across = MakeInterval(rect.left, rect.right), down = MakeInterval(rect.top, rect.bottom);
    const bool push = cropFlags & CROP_KEEP_SIZE;
    const Interval columns = (push ? across.PushedInto(m_width) : across).Within(m_width);
    const Interval rows = (push ? down.PushedInto(m_height) : down).Within(m_height);
    const CSize size{int(columns.Length()), int(rows.Length())};
    // Stands before the next check, so a rectangle that covers the whole picture and more succeeds
    // and changes nothing.
    if (size == SizeOf(*this)) return true;
    // Whatever had to be cut off makes the crop fail: -10 to 50 without CROP_KEEP_SIZE leaves 50
    // of 60 columns. With the flag it was first pushed to 0 to 60.
    if (size.cx != across.Length() || size.cy != down.Length()) return false;
    return Move(*this, size, "Crop/Image",
                [=](int x, int y) { return CPoint(x + int(columns.low), y + int(rows.low)); });
}

bool Bitmap::ModifySize(int width, int height, unsigned canvasFlags, uint32_t color) {
    if (CSize(width, height) == SizeOf(*this)) return true;
    if (width <= 0 || height <= 0) return false;
    // From 100 columns to 150, centred, left is 25: the new columns 0 to 24 have negative origins
    // and get the colour.
    const int left = Align(width - m_width, canvasFlags & CANVAS_HCENTER, canvasFlags & CANVAS_RIGHT);
    const int top = Align(height - m_height, canvasFlags & CANVAS_VCENTER, canvasFlags & CANVAS_BOTTOM);
    return Move(
        *this, {width, height}, "Size/Image", [=](int x, int y) { return CPoint(x - left, y - top); }, color);
}

bool Bitmap::CenterBitmap(int width, int height, uint32_t color) {
    constexpr unsigned kCentered = CANVAS_HCENTER | CANVAS_VCENTER;
    const auto* held = dynamic_cast<const magickBitmap*>(this);
    // A magickBitmap shows its palette by the class of its image, the others by their storage
    // flags.
    const bool hasPalette = held ? held->IsIndexedBitmap() : m_storage & (BITMAP_INDEXED | BITMAP_MONOCHROME);
    if (!hasPalette || CSize(width, height) == SizeOf(*this)) return ModifySize(width, height, kCentered, color);

    return ChangeImage(*this, [=](Image& image) { // the canvas gets its very colour, and the palette is made anew
        DropPalette(image);
        const CRef direct(new magickBitmap(new Image(image)));
        if (!direct->ModifySize(width, height, kCentered, color)) throw Magick::Error("no canvas");
        image = *direct->GetMagickImage();
    });
}

bool Bitmap::Reverse(bool leftToRight, bool upsideDown) {
    if (!leftToRight && !upsideDown) return !IsEmpty();
    return Move(*this, SizeOf(*this), "Flip/Image", [=, right = m_width - 1, bottom = m_height - 1](int x, int y) {
        return CPoint(leftToRight ? right - x : x, upsideDown ? bottom - y : y);
    });
}

bool Bitmap::Roll(int right, int down) {
    if (IsEmpty()) return false;
    const CSize size = SizeOf(*this);
    // The remainder lies between -size and size, so the sum is positive and the % below never sees
    // a negative. Ten columns rolled by 3 give 7, and the new column 3 takes (3 + 7) % 10 = 0.
    const int64_t backX = size.cx - int64_t(right % size.cx), backY = size.cy - int64_t(down % size.cy);
    return Move(*this, size, "Roll/Image",
                [=](int x, int y) { return CPoint(int((x + backX) % size.cx), int((y + backY) % size.cy)); });
}

bool Bitmap::Rotate(double degrees, uint32_t cornerColor, bool keepSize, bool crop) try {
    if (degrees == 0) return true;
    if (IsEmpty() || !std::isfinite(degrees)) return false;
    if (!keepSize) return Turn(*this, degrees, cornerColor);

    // Works on a copy, so that a failure at any step up to TakeOver leaves this bitmap as it was.
    const CRef turned(Copy());
    if (!Turn(*turned, degrees, cornerColor)) return false;
    CSize size = SizeOf(*this);
    if (crop) {
        const CSize whole = SizeOf(*turned);
        // If turning made a wide picture tall, or the reverse, the frame turns along: 200 x 100
        // turned by 90 degrees is 100 x 200, and keeps that size instead of losing its ends.
        if (int64_t(size.cx - size.cy) * (whole.cx - whole.cy) < 0) std::swap(size.cx, size.cy);
        size = {std::min(size.cx, whole.cx), std::min(size.cy, whole.cy)};
    }
    if (!turned->ModifySize(size.cx, size.cy, CANVAS_HCENTER | CANVAS_VCENTER, cornerColor)) return false;
    TakeOver(*this, *turned);
    return true;
} catch (const std::exception&) {
    return false;
}

bool Bitmap::Resize(int width, int height, bool keepAspect) {
    return Resample(*this, width, height, keepAspect, [this](CSize size) {
        // A mean of two depths or coordinates would be a value that belongs to neither place.
        if (HoldsFloats(*this)) return PickNearest(*this, size);
        return ChangeImage(*this, [=](Image& image) { ResizeByLanczos(image, size); });
    });
}

bool Bitmap::FastZoom(int width, int height, bool keepAspect) {
    return Resample(*this, width, height, keepAspect, [this](CSize size) { return PickNearest(*this, size); });
}

// Unlike Resize, refuses a side of 0 even with keepAspect.
bool Bitmap::Scale(int width, int height, bool keepAspect) {
    return width != 0 && height != 0 && Resample(*this, width, height, keepAspect, [this](CSize size) {
               if (HoldsFloats(*this)) return PickNearest(*this, size);
               return ChangeImage(*this, [=](Image& image) {
                   Transform(image, MagickCore::ScaleImage, size_t(size.cx), size_t(size.cy));
               });
           });
}

bool Bitmap::LiquidResize(int width, int height, double deltaX, double rigidity, bool keepAspect) {
    // In a row of single pixels there is no seam to choose, and the library behind this would write past its memory.
    if (GetWidth() == 1 || GetHeight() == 1) return Resize(width, height, keepAspect);
    // Takes out or adds seams, paths of pixels that matter least. deltaX is how far a seam may
    // step sideways from row to row, and rigidity works against bends.
    return Resample(*this, width, height, keepAspect, [=, this](CSize size) {
        if (HoldsFloats(*this)) return PickNearest(*this, size);
        return ChangeColors(*this, [=](Image& image) {
            Transform(image, MagickCore::LiquidRescaleImage, size_t(size.cx), size_t(size.cy), deltaX, rigidity);
        });
    });
}
