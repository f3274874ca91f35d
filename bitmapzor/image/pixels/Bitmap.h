#pragma once

#include "bitmapzor/image/pixels/BitmapType.h"
#include "platform/core/Text.h"
#include "zortools/foundation/containers/InstanciatedObject.h"
#include "zortools/foundation/graphics/FloatRect.h"

#include <cstdlib>
#include <memory>

class alphaBitmap;
class g8Bitmap;

/// The numbers are ImageMagick's, and are stored in options.
enum class NoiseType { Uniform = 1, Gaussian, MultiplicativeGaussian, Impulse, Laplacian, Poisson, Random };

/// What counts as the background around a picture's content.
enum AutoCropMode { AUTOCROP_CORNERS = 1, AUTOCROP_COLOR = 2, AUTOCROP_TRANSPARENCY = 4 };

enum CropFlags : unsigned {
    CROP_KEEP_SIZE = 0x1, ///< a rectangle that leaves the picture is pushed back in
};

/// Where a picture goes on a canvas of another size; left and top when nothing is said.
enum CanvasFlags : unsigned {
    CANVAS_LEFT = 0x1,
    CANVAS_HCENTER = 0x2,
    CANVAS_RIGHT = 0x4,
    CANVAS_TOP = 0x8,
    CANVAS_VCENTER = 0x10,
    CANVAS_BOTTOM = 0x20,
};

/// A picture in memory: rows from top to bottom, without padding. Its class fixes how pixels are stored, its type says
/// what they mean. Whatever returns a new bitmap hands the caller its one reference (see CRef). A bitmap serves one
/// thread at a time. Memory that cannot be had, and a negative size, throw std::bad_alloc.
///
/// Colours are values with red in the low byte, then green, then blue.
class Bitmap : public CInstanciatedObject {
public:
    /// A bitmap of zeros; null for what is no single type, and for BITMAP_FLOAT.
    static Bitmap* CreateBitmap(BitmapType type, int width, int height);
    /// A bitmap of zeros with the model's type and palette; null without a model.
    static Bitmap* CreateFrom(const Bitmap* model, int width, int height);
    void DeleteBitmap() const { Delete(); }

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    bool IsEmpty() const { return m_width == 0 || m_height == 0; }
    BitmapType GetType() const { return m_type; }
    /// Changes the meaning only, to a type of the same storage.
    void SetType(BitmapType type) { m_type = type; }
    /// The storage: the type whose pixel layout this bitmap has.
    BitmapType GetBaseClass() const { return m_storage; }
    /// BITMAP_NONE for what is no single type.
    static BitmapType GetBaseClass(BitmapType type);
    BitmapType GetWorkingType() const;
    virtual void GetTypeName(CString& name) const;
    int GetPixelMemorySize() const { return m_pixelSize; }
    size_t GetMemorySize() const { return size_t(m_pixelSize) * size_t(m_width) * size_t(m_height); }

    /// Row y, unchecked; null for a magickBitmap. What is computed from the pixels is forgotten when a row is asked
    /// for writing.
    const void* GetLine(int y) const;
    void* GetLine(int y);

    virtual bool HasAlpha() const { return false; }
    /// False, and nothing happens, without alpha.
    virtual bool InvertAlpha() { return false; }
    virtual Bitmap* Copy() const;
    /// Takes the type of a bitmap of the same storage, and its palette.
    virtual void Inherit(const Bitmap* model) { m_type = model->m_type; }
    /// Starts again with zeros of that size.
    virtual void InitBitmap(int width, int height);
    /// Takes size and pixels from a bitmap of the same storage, which is left without pixels, fit to be released.
    virtual void GetPixelsFrom(Bitmap* other);

    /// The pixels in that type. With `replace` the result takes the place of this bitmap, whose reference is given
    /// back. A type of the same storage is given to this bitmap too, whatever `replace` says. Null when the type cannot
    /// be made; this bitmap then stays the caller's. A picture with alpha gives BITMAP_ALPHA its transparency.
    Bitmap* ConvertToType(BitmapType type, bool replace);
    /// As ConvertToType, but always a new bitmap, and this one stays as it is.
    Bitmap* CopyAsType(BitmapType type) const;
    /// This bitmap when it has the type's storage, else a converted one; hand `converted` to its DeleteIfNeeded.
    Bitmap* ConvertIfNeeded(BitmapType type, bool& converted);
    bool DeleteIfNeeded(bool converted) const;
    /// The pixels for reading in the storage of class T: this bitmap shared, or a conversion.
    template <class T> CRef<const T> As() const {
        if (auto* same = dynamic_cast<const T*>(this); same && m_storage == GetBaseClass(T::kType))
            return CRef<const T>::Share(same);
        return CRef<const T>(static_cast<const T*>(CopyAsType(T::kType)));
    }
    /// `static_cast<g8Bitmap*>(*bitmap)` is ConvertToType with `replace`, and gives an object of that very class.
    template <std::derived_from<Bitmap> T> explicit operator T*() {
        Bitmap* result = ConvertToType(T::kType, true);
        if (!result || dynamic_cast<T*>(result)) return static_cast<T*>(result);
        return static_cast<T*>(CRef(result)->Copy());
    }

    /// What remains without the rows and columns of background; `color` counts for AUTOCROP_COLOR. False for an empty
    /// bitmap.
    bool GetAutoCropRect(CRect& rect, AutoCropMode mode, uint32_t color) const;

    // Whole-picture operations. The object, its class and its type stay. One that fails, or that the thread's progress
    // handler stops (see MagickProgress.h), returns false and leaves the picture as it was. Levels count from 0 to 255.

    // Geometry. Values are moved exactly by Crop, ModifySize, CenterBitmap, Reverse, Roll and quarter turns.

    /// False when the rectangle cannot be had whole.
    bool Crop(const CRect& rect, unsigned cropFlags);
    /// Puts the picture on a canvas of that size and colour.
    bool ModifySize(int width, int height, unsigned canvasFlags, uint32_t color);
    bool CenterBitmap(int width, int height, uint32_t color);
    bool Reverse(bool leftToRight, bool upsideDown);
    bool Roll(int right, int down);
    /// Clockwise. `keepSize` keeps the canvas, or with `crop` keeps it but for its orientation.
    bool Rotate(double degrees, uint32_t cornerColor, bool keepSize, bool crop);
    /// With `keepAspect` the size is a box to fit into, and but for Scale one side may be 0 and then follows.
    bool Resize(int width, int height, bool keepAspect);   ///< Lanczos
    bool FastZoom(int width, int height, bool keepAspect); ///< nearest pixel
    bool Scale(int width, int height, bool keepAspect);    ///< mean of boxes
    bool LiquidResize(int width, int height, double deltaX, double rigidity, bool keepAspect);

    // Filters

    bool AddNoise(NoiseType noise);
    bool Blur(double radius, double sigma);
    bool Charcoal(double radius, double sigma);
    bool Despeckle();
    bool Edge(double radius);
    bool Emboss(double radius, double sigma);
    bool Enhance();
    bool GaussianBlur(double radius, double sigma);
    bool Implode(double factor);
    bool MedianFilter(double radius);
    bool OilPaint(unsigned radius);
    bool Raise(bool raised);
    bool ReduceNoise(unsigned order);
    bool Segment(double clusterThreshold, double smoothingThreshold);
    bool Shade(double azimuth, double elevation, bool grayOnly);
    bool Sharpen(double radius, double sigma);
    bool Sketch(float radius, float sigma, float angle);
    bool Spread(unsigned amount);
    /// An anaglyph with this picture for the left eye; without another, the right eye sees it shifted.
    bool Stereo(const Bitmap* right);
    bool Swirl(double degrees);
    bool UnsharpMask(double radius, double sigma, double amountPercent, double thresholdPercent);
    /// Hides another picture in the lowest bits of this one.
    bool Watermark(const Bitmap* mark);
    bool Wave(double amplitude, double waveLength, uint32_t uncoveredColor);

    // Colours

    /// Blends towards the colour by `amount` (0 to 1), less where the mask, or else the picture, is transparent.
    bool Colorize(uint32_t color, float amount, const g8Bitmap* mask);
    bool Contrast(unsigned sharpen);
    bool Equalize();
    bool Gamma(double gamma);
    bool Gamma(double red, double green, double blue);
    bool Invert(bool onlyGrays);
    /// `hue` is added, as a share of a full turn.
    bool Modulate(double luminosityPercent, double saturationPercent, double hue);
    /// Multiplies the transparency; false without alpha.
    bool ModulateMatte(float factor);
    bool Normalize();
    bool ReplaceColor(uint32_t from, uint32_t to, unsigned tolerancePercent);
    bool Sepia(float thresholdLevel);
    bool SigmoidalContrast(bool sharpen, double contrast, double midLevel);
    bool Solarize(double level);
    bool Threshold(double level);
    /// A new mask that is transparent where the picture has the colour; null on failure.
    alphaBitmap* ExtractAlpha(uint32_t key, unsigned tolerancePercent) const;

    // Effects on a larger canvas. `opacityOnly` makes the effect's mask: black where it covers the canvas.

    bool Polaroid(const CString& caption, float degrees, uint32_t background, uint32_t canvas, bool opacityOnly);
    bool Shadow(float opacityPercent, float blur, const CFSize& offset, uint32_t shadow, uint32_t canvas,
                bool opacityOnly);

protected:
    /// Without pixels yet.
    Bitmap(BitmapType type, int pixelSize) : m_type(type), m_storage(GetBaseClass(type)), m_pixelSize(pixelSize) {}
    ~Bitmap() override = default;

    /// The pixels are about to be written.
    virtual void OnPixelsChange() {}

    int m_width = 0;
    int m_height = 0;

private:
    struct FreeMemory {
        void operator()(std::byte* memory) const { std::free(memory); }
    };

    BitmapType m_type;
    const BitmapType m_storage;
    const int m_pixelSize;
    std::unique_ptr<std::byte, FreeMemory> m_pixels;
};

/// The root-mean-square difference per colour component, in levels; the largest float for different sizes.
double CompareBitmap(const Bitmap* a, const Bitmap* b);

/// Replaces a box by the largest size within it that has the source's proportions, at least 1 by 1. A side of 0 sets
/// no limit.
void MagickGetConstraintSize(unsigned sourceWidth, unsigned sourceHeight, unsigned& width, unsigned& height);
