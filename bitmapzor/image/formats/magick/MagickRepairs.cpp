#include "bitmapzor/image/formats/magick/MagickRepairs.h"

#include "bitmapzor/image/formats/magick/MagickFormats.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "platform/core/ByteReader.h"

#include <array>

namespace {

bool IsTarga(const std::string& format) { return IsAmongClasses(GetMagickFormatCode(format), "ICB TGA VDA VST"); }

/// ImageMagick leaves the rows as they lie in the file, and notes where the first one belongs.
void PutRowsInOrder(Magick::Image& image) {
    const MagickCore::OrientationType origin = image.orientation();
    if (origin == MagickCore::BottomLeftOrientation || origin == MagickCore::BottomRightOrientation)
        Transform(image, MagickCore::FlipImage);
    if (origin == MagickCore::TopRightOrientation || origin == MagickCore::BottomRightOrientation)
        Transform(image, MagickCore::FlopImage);
    image.orientation(MagickCore::TopLeftOrientation);
}

/// An alpha that is not used comes out fully transparent.
void DropUnusedAlpha(Magick::Image& image) {
    const auto isHidden = [](const MagickCore::PixelPacket& pixel) { return pixel.opacity == kQuantumRange; };
    bool isUnused = image.matte();
    for (int y = 0; isUnused && y < int(image.rows()); y++)
        isUnused = std::ranges::all_of(ReadPixels(image, y), isHidden);
    if (isUnused) image.matte(false);
}

/// `change` gets a component and the pixel's alpha of up to 1.
template <class Change> void ChangeByAlpha(Magick::Image& image, Change change) {
    if (!image.matte()) return;
    ChangeRows(image, [=](std::span<MagickCore::PixelPacket> row, int) {
        for (MagickCore::PixelPacket& pixel : row)
            for (Magick::Quantum* color : {&pixel.red, &pixel.green, &pixel.blue})
                *color = Magick::Quantum(
                    std::clamp(change(*color, 1 - pixel.opacity / kQuantumRange), 0., kQuantumRange) + 0.5);
    });
}

/// The colours of an EXR are linear, and multiplied by their alpha.
void TakeFromExr(Magick::Image& image) {
    ChangeByAlpha(image, [](double color, double alpha) { return alpha > 0 ? color / alpha : color; });
    image.colorSpace(MagickCore::sRGBColorspace);
}

void PrepareForExr(Magick::Image& image) {
    image.colorSpace(MagickCore::RGBColorspace);
    ChangeByAlpha(image, [](double color, double alpha) { return color * alpha; });
}

/// Most programs store the whole picture of a PSD on white, which shows in its colours: none is darker than that.
void TakeFromWhite(Magick::Image& image) {
    const auto isOnWhite = [](const MagickCore::PixelPacket& pixel) {
        return std::min({pixel.red, pixel.green, pixel.blue}) + kQuantaPerLevel >= pixel.opacity;
    };
    for (int y = 0; y < int(image.rows()); y++)
        if (!std::ranges::all_of(ReadPixels(image, y), isOnWhite)) return;
    ChangeByAlpha(image, [](double color, double alpha) {
        return alpha > 0 ? (color - (1 - alpha) * kQuantumRange) / alpha : color;
    });
}

/// ImageMagick passes over the Exif data of a PNG.
void TakeExifData(Magick::Image& image, std::span<const std::byte> png) {
    constexpr size_t kSignatureSize = 8, kChecksumSize = 4;
    CByteReader in(png, std::endian::big);
    in.Skip(kSignatureSize);
    while (in.BytesLeft()) {
        const uint32_t size = in.U32();
        const std::string_view name = in.Text(4), data = in.Text(size);
        in.Skip(kChecksumSize);
        if (in.Failed() || name != "eXIf") continue;
        const std::string segment = std::string("Exif\0\0", 6).append(data); // as in a JPEG, which it may go to
        image.profile("exif", Magick::Blob(segment.data(), segment.size()));
        if (image.orientation() == MagickCore::UndefinedOrientation)
            image.orientation(MagickCore::OrientationType(std::atoi(image.attribute("exif:Orientation").c_str())));
        return;
    }
}

/// Gives the transparent pixels a colour of their own, where the palette has room. Without one the writer of GIFs would
/// choose all colours once more, which takes many times as long as the rest.
void ReserveTransparentColor(Magick::Image& image) {
    constexpr size_t kMostColors = 256;
    image.modifyImage();
    MagickCore::Image& core = *image.image();
    if (!core.matte || core.storage_class != MagickCore::PseudoClass || core.colors > kMostColors) return;
    std::array<bool, kMostColors> isUsed{};
    const auto forEachRow = [&](auto step) {
        const CMagickErrors errors;
        for (ssize_t y = 0; y < ssize_t(core.rows); y++) {
            const auto* pixels = errors.Check(MagickCore::GetAuthenticPixels(&core, 0, y, core.columns, 1, errors));
            MagickCore::IndexPacket* indices = MagickCore::GetAuthenticIndexQueue(&core);
            for (size_t x = 0; x < core.columns; x++) step(pixels[x].opacity != 0, indices[x]);
            MagickCore::SyncAuthenticPixels(&core, errors);
        }
    };
    forEachRow([&](bool isTransparent, MagickCore::IndexPacket index) {
        if (!isTransparent && index < kMostColors) isUsed[index] = true;
    });
    const size_t free = size_t(std::ranges::find(isUsed, false) - isUsed.begin());
    if (free == kMostColors) return;
    if (free >= core.colors) {
        auto* colors = static_cast<MagickCore::PixelPacket*>(
            MagickCore::ResizeQuantumMemory(core.colormap, free + 1, sizeof *core.colormap));
        if (!colors) throw std::bad_alloc();
        core.colormap = colors;
        core.colors = free + 1;
    }
    core.colormap[free] = {};
    core.colormap[free].opacity = MagickCore::Quantum(kQuantumRange);
    forEachRow([&](bool isTransparent, MagickCore::IndexPacket& index) {
        if (isTransparent) index = MagickCore::IndexPacket(free);
    });
}

}

bool MayLieOnWhite(const std::string& format, std::span<const std::byte> file) {
    constexpr size_t kMode = 25;
    constexpr std::byte kInkMode{4};
    return (format == "PSD" || format == "PSB") && file.size() > kMode && file[kMode] != kInkMode;
}

void MendDecoded(std::vector<Magick::Image>& images, const std::string& format, std::span<const std::byte> file) {
    for (Magick::Image& image : images) {
        if (IsTarga(format)) PutRowsInOrder(image), DropUnusedAlpha(image);
        if (format == "DPX" && image.colorSpace() == MagickCore::RGBColorspace) // which its pixels are not
            MagickCore::SetImageColorspace(image.image(), MagickCore::sRGBColorspace);
        if (format == "EXR") TakeFromExr(image);
    }
    if (images.empty()) return;
    if (MayLieOnWhite(format, file)) TakeFromWhite(images.front());
    if (format == "PNG") TakeExifData(images.front(), file);
}

void KeepOrientation(Magick::Image& image) {
    using namespace std::string_view_literals;
    if (image.orientation() <= MagickCore::TopLeftOrientation || image.profile("exif").length() > 0) return;
    std::string exif("Exif\0\0MM\0\x2A\0\0\0\x08"                         // one directory
                     "\0\x01\x01\x12\0\x03\0\0\0\x01\0\0\0\0\0\0\0\0"sv); // with one entry, the orientation
    constexpr size_t kValue = 25;
    exif[kValue] = char(image.orientation());
    image.profile("exif", Magick::Blob(exif.data(), exif.size()));
}

void AvoidWriterFaults(Magick::Image& image, const std::string& format) {
    if (IsTarga(format))
        image.orientation(MagickCore::TopLeftOrientation); // which the rows are in, whatever is to be shown
    if (format == "PCT" || format == "PICT") image.compressType(MagickCore::UndefinedCompression); // not a JPEG's
    if (IsAmongClasses(GetMagickFormatCode(format), "PTIF TIFF TIF6") &&
        image.compressType() == MagickCore::JPEGCompression)
        image.compressType(MagickCore::LZWCompression); // a photo must not lose more than it has already
    if (format == "PALM") image.matte(false);
    if (format == "MNG" && image.animationDelay() == 0) image.animationDelay(10); // else only the last frame is read
    if (format.starts_with("GIF")) ReserveTransparentColor(image);
    // But for GIF, writers take the pixels from the palette once more, which knows no transparency.
    if ((image.matte() && !format.starts_with("GIF")) || format == "VIFF" || format == "XV") DropPalette(image);
    if (format == "DIB") image.compressType(MagickCore::NoCompression); // else runs that it does not read itself
    if (IsAmongClasses(GetMagickFormatCode(format), "DPX EXR JNG PGM") &&
        image.colorSpace() == MagickCore::CMYKColorspace)
        image.colorSpace(MagickCore::sRGBColorspace); // which these take the inks for
    if (format == "EXR") PrepareForExr(image);
}
