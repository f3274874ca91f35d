#pragma once

// This header brings ImageMagick's with it, so only sources of the image library include it. Others reach every
// operation through Bitmap.

#include "bitmapzor/image/pixels/Bitmap.h"
#include "bitmapzor/image/pixels/Pixels.h"

#include <cassert> // first, as the next header would take it into a namespace

#include <Magick++/Image.h>

class CLayerBitmap;

/// The monitor of every image here: it reports to the calling thread's handler (see MagickProgress.h).
MagickCore::MagickBooleanType MagickProgressDispatch(const char* text, MagickCore::MagickOffsetType offset,
                                                     MagickCore::MagickSizeType span, void* clientData);

/// A bitmap held by ImageMagick, in 16 bits a component; its opacity is a transparency like that of the others. Copies
/// share their pixels until one of them is written. Members other than whole-picture operations need pixels, and let
/// ImageMagick's exceptions pass.
class magickBitmap : public Bitmap {
public:
    static constexpr BitmapType kType = BITMAP_MAGICK;

    magickBitmap(int width, int height, uint32_t color = 0);
    /// These two take over the image.
    explicit magickBitmap(MagickCore::Image* image) : magickBitmap(new Magick::Image(image)) {}
    explicit magickBitmap(Magick::Image* image);
    /// Any bitmap, as it looks.
    explicit magickBitmap(const Bitmap* source) : magickBitmap(ConvertFromBitmap(source, nullptr, true)) {}

    /// New images that report their progress.
    static Magick::Image* NewMagickImage();
    static Magick::Image* NewMagickImage(const Magick::Geometry& size, const Magick::Color& color);

    void InitBitmap(int width, int height, uint32_t color);
    void InitBitmap(int width, int height) override { InitBitmap(width, height, 0); }
    /// Null without pixels.
    Bitmap* Copy() const override { return IsEmpty() ? nullptr : new magickBitmap(this); }
    /// Shares the pixels of another magickBitmap, which keeps them.
    void GetPixelsFrom(Bitmap* other) override { Adopt(ConvertFromBitmap(other, nullptr, true)); }
    /// Takes over the image; false for null.
    bool ReplaceImage(MagickCore::Image* image);

    /// Null without pixels. The size is not to be changed through these.
    Magick::Image* GetMagickImage() const { return m_image.get(); }
    const MagickCore::Image* GetConstImage() const { return m_image ? m_image->constImage() : nullptr; }
    const MagickCore::Image* GetImage() const { return GetConstImage(); }

    /// Pixels stay valid until the next are asked for; what was written counts after ReleaseLine or ReleasePixels.
    MagickCore::PixelPacket* GetLine(int y) { return GetPixels(0, y, m_width, 1); }
    MagickCore::PixelPacket* GetPixels(int x, int y, int columns, int rows);
    const MagickCore::PixelPacket* GetReadOnlyLine(int y) const { return GetReadOnlyPixels(0, y, m_width, 1); }
    const MagickCore::PixelPacket* GetReadOnlyPixels(int x, int y, int columns, int rows) const;
    void ReleaseLine() { m_image->syncPixels(); }
    void ReleasePixels(MagickCore::PixelPacket*) { ReleaseLine(); }
    bool IsIndexedBitmap() const { return m_image && m_image->classType() == MagickCore::PseudoClass; }

    // Setters return the former value.

    uint32_t GetBackgroundColor() const;
    uint32_t SetBackgroundColor(uint32_t color);
    uint32_t GetBorderColor() const;
    uint32_t SetBorderColor(uint32_t color);
    /// The distance up to which colours are alike, as a share of that between black and white.
    float GetFuzz() const;
    float SetFuzz(float share);
    int GetIOQuality() const { return int(m_image->quality()); }
    int SetIOQuality(int quality);
    MagickCore::ColorspaceType GetColorSpace() const { return m_image->colorSpace(); }
    /// Changes the label, and no pixel.
    MagickCore::ColorspaceType SetColorSpace(MagickCore::ColorspaceType space);
    /// The size in the file, which a preview was reduced from.
    int GetInitialWidth() const { return m_image && m_image->baseColumns() ? int(m_image->baseColumns()) : m_width; }
    int GetInitialHeight() const { return m_image && m_image->baseRows() ? int(m_image->baseRows()) : m_height; }
    void GetTypeName(CString& name) const override;
    /// Removes all profiles.
    void DeleteExtraInfo();
    /// In levels from 0 to 255.
    bool GetStats(Magick::Image::ImageStatistics& statistics) const;

    bool HasAlpha() const override { return m_image && m_image->matte(); }
    bool InvertAlpha() override;
    /// A change makes every pixel opaque.
    void EnableAlpha(bool on) { m_image->matte(on); }
    /// EnableAlpha; then the greys of a mask of this size become the transparency.
    void SetAlpha(bool on, const Bitmap* mask);
    /// Becomes a grey picture of that channel.
    void KeepChannel(MagickCore::ChannelType channel) { m_image->channel(channel); }
    /// Both are false without alpha.
    bool IsFullyOpaque() const { return CheckAlphaValue(0); }
    bool IsFullyTransparent() const { return CheckAlphaValue(255); }

    // Whole-picture operations beside those of Bitmap, and under the same rules.

    /// Blends transparent pixels towards the colour, and keeps their alpha; false without alpha.
    bool FillMatte(uint32_t color);
    /// Fills the region around the seed that has its colour within the fuzz, or with `toBorder` that ends at the border
    /// colour. The bitmap keeps the fuzz.
    bool Fill(const CPoint& seed, uint32_t color, float fuzz, bool toBorder, uint32_t borderColor);
    bool Fill(const CPoint& seed, const Bitmap* texture, float fuzz, bool toBorder, uint32_t borderColor);
    /// Draws a text of that opacity (255 is opaque) into a box, which lies at the top left corner wherever it says it
    /// is. An empty font and a null box are replaced by their defaults: "Arial", or what stands in for it, and the
    /// whole picture.
    bool Annotate(const CString& text, uint32_t color, uint8_t opacity, unsigned pointSize, CString& font, CRect& box,
                  float radians, MagickCore::GravityType gravity);
    /// A point size that makes the text as wide as the picture.
    static constexpr unsigned kFitWidth = 0xFFFFFFFF;

    // Conversions

    /// A new image, null without pixels. A mask of the same size gives the transparency. Unless `visual`, floats keep
    /// their bytes and 16-bit values their bits, for the way back.
    static Magick::Image* ConvertFromBitmap(const Bitmap* source, const g8Bitmap* mask, bool visual);
    using Bitmap::ConvertIfNeeded;
    static magickBitmap* ConvertIfNeeded(Bitmap* source, bool& converted);
    using Bitmap::ConvertToType;
    static Bitmap* ConvertToType(Bitmap* source, BitmapType type, bool replace) {
        return source ? source->ConvertToType(type, replace) : nullptr;
    }
    /// Fills a bitmap of this size. Unless `gray`, one of type BITMAP_ALPHA receives the transparency, if there is any.
    void ConvertToType(Bitmap* target, bool gray) const;
    /// A new document with the colours in the storage that fits them; null without pixels. Transparency has a layer of
    /// its own with `separateAlpha`, and where that storage has no room for it.
    CLayerBitmap* ConvertToLayer(bool separateAlpha) const;

    // To change any bitmap through ImageMagick: prepare, work on the result, and release or cancel.

    /// The bitmap itself when it is a magickBitmap, else a new one.
    static magickBitmap* PrepareChanges(Bitmap* bitmap, const g8Bitmap* mask);
    /// Gives the bitmap, or with `intoNew` a new one of its type, the size and pixels of `changed`, and returns it.
    /// This bitmap and `changed` are released, unless the first is the bitmap itself: then `changed` is the result.
    Bitmap* ReleaseChanges(Bitmap* bitmap, magickBitmap* changed, bool intoNew);
    static Bitmap* CancelChanges(Bitmap* bitmap, magickBitmap* working);

protected:
    ~magickBitmap() override = default;

private:
    void Adopt(Magick::Image* image);
    bool CheckAlphaValue(unsigned value) const;

    std::unique_ptr<Magick::Image> m_image;
};

void InitImageStats(Magick::Image::ImageStatistics& statistics);
/// Whether the deviation, kurtosis and skewness of each channel differ by no more than the tolerance (kept within 0.005
/// to 1), and the means by no more than ten times that.
bool CompareImageStats(const Magick::Image::ImageStatistics& a, const Magick::Image::ImageStatistics& b,
                       double tolerance);

/// A new image; null on failure, and for a text that is no kernel.
MagickCore::Image* MagickMorphology(const MagickCore::Image* image, const CString& kernel,
                                    MagickCore::ChannelType channel, MagickCore::MorphologyMethod method,
                                    int64_t iterations);
void InitMagickPixelPacket(const MagickCore::Image* image, MagickCore::MagickPixelPacket* pixel);
bool IsColorSimilar(const MagickCore::MagickPixelPacket* a, const MagickCore::MagickPixelPacket* b);
