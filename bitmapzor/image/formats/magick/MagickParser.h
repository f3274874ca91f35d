#pragma once

#include "bitmapzor/image/io/2DParser.h"

#include <optional>

namespace Magick {
class Image;
}
class CGifAnimation;
class magickBitmap;

/// Code of `CFileExt::m_loader` and `m_saver`.
inline constexpr unsigned FILE_BY_MAGICK = "MAGI"_4cc;

/// Reads and writes the formats that ImageMagick knows. It gets bytes and the name of their format, never a file's
/// name, in which it would find commands; the system's policy for ImageMagick stays in force.
class CMagickParser : public C2DParser {
public:
    using C2DParser::C2DParser;
    using C2DParser::Save;

    static void InitMagick();
    /// Registers the formats that are offered, unless the registry has them.
    static void RegisterFiles();
    static void DestroyMagick();

    IoShowDialog MustShowDialog(CFrameBitmap* frames) override;
    CString GetParametersInfo() override;
    /// Null, and no result, past the last frame. A fast preview has one layer, a magickBitmap.
    CLayerBitmap* Read(const CString& path, int frame) override;
    void SetNeededBitmapSize(int width, int height) override { m_neededSize = {width, height}; }
    bool SaveOptionsDialog(CFrameBitmap* frames, int count) override;
    BitmapExport CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) override;
    uint32_t GetStorableLayers() const override;
    PictureLimits GetLimits() const override;
    bool Save(const CString& path, CFrameBitmap& frames, int index) override;

    // Pictures in memory. `format` is an extension without its dot, such as "jpg".
    /// A new bitmap, or null. A `colorspace` other than 0 is ImageMagick's number for what the pixels are taken as.
    magickBitmap* LoadFromMemory(const void* data, size_t length, const CStringA& format, int colorspace = 0);
    /// The file's bytes; empty on failure.
    std::vector<std::byte> SaveToMemory(CLayerBitmap& image, const CStringA& format);
    std::vector<std::byte> SaveToMemory(Bitmap* bitmap, const CStringA& format);

private:
    using Images = std::vector<Magick::Image>;
    struct FileFrame;

    bool HasNeededSize() const { return m_neededSize != CSize(-1, -1); }
    void SetReadHints(Magick::Image& request);
    Images Decode(std::span<const std::byte> bytes, const std::string& format, std::optional<size_t> frame);
    FileFrame ReadFrame(const CString& path, size_t frame);
    FileFrame ReadGifFrame(CGifAnimation& gif, size_t frame);
    bool DecodeToPlay(std::span<const std::byte> bytes, const std::string& format);
    FileFrame DecodeFrame(std::span<const std::byte> bytes, const std::string& format, size_t frame);
    static FileFrame TakeFrame(const Images& images, size_t frame, size_t count = 0);
    CLayerBitmap* MakeLayers(const Magick::Image& source);
    void AddImageToWrite(Images& images, CLayerBitmap& frame);
    void MagickCheckDelegates() const;
    template <class Step> auto Guard(bool reading, Step step) -> decltype(step());

    CSize m_neededSize{-1, -1};
    // With `FILE_PARSER_PLAYING`, for frames that are made of others, or not quickly read alone.
    std::shared_ptr<CGifAnimation> m_playedGif;
    std::shared_ptr<Images> m_playedFrames;
    bool m_playsOneByOne = false;
};
