#include "bitmapzor/image/formats/magick/MagickRepairs.h"

#include "bitmapzor/image/dib/BitField.h"
#include "bitmapzor/image/formats/magick/MagickFormats.h"
#include "bitmapzor/image/io/2DParser.h"
#include "bitmapzor/image/io/LostData.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "platform/core/ByteReader.h"
#include "platform/core/Unpacking.h"

#include <array>
#include <zlib.h>

namespace {

bool IsTarga(const std::string& format) { return IsAmongClasses(GetMagickFormatCode(format), "ICB TGA VDA VST"); }
bool IsSunRaster(const std::string& format) { return format == "RAS" || format == "SUN"; }
bool IsPict(const std::string& format) { return format == "PCT" || format == "PICT"; }
bool IsTiff(const std::string& format) { return IsAmongClasses(GetMagickFormatCode(format), "PTIF TIF TIFF TIF6"); }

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

/// ImageMagick takes the bytes of uncompressed pixels for blue, green, red and alpha, whatever the header says, and
/// refuses most pixels of 16 bits.
std::vector<std::byte> PutDdsColorsInOrder(std::span<const std::byte> file) {
    constexpr size_t kFlagsAt = 80, kBitsAt = 88, kHeaderSize = 128;
    constexpr uint32_t kHasAlpha = 1, kHasColors = 0x40, kUsual[] = {0xFF0000, 0xFF00, 0xFF, 0xFF000000};
    CByteReader in(file);
    in.Seek(kFlagsAt);
    const uint32_t flags = in.U32();
    in.Seek(kBitsAt);
    const uint32_t bits = in.U32();
    uint32_t masks[4];
    for (uint32_t& mask : masks) mask = in.U32();
    if (!(flags & kHasAlpha)) masks[3] = 0;
    const bool isUsual = bits >= 24 && std::ranges::equal(std::span(masks).first(3), std::span(kUsual).first(3));
    if (!in.Seek(kHeaderSize) || !(flags & kHasColors) || isUsual || bits < 16 || bits > 32 || bits % 8 != 0) return {};

    std::vector<std::byte> mended(file.begin(), file.begin() + kHeaderSize);
    const auto put = [&](size_t at, uint32_t value) { std::memcpy(&mended[at], &value, sizeof value); };
    put(kBitsAt, 32);
    for (size_t i = 0; i < std::size(kUsual); i++) put(kBitsAt + 4 * (i + 1), kUsual[i]);
    put(kFlagsAt, kHasColors | kHasAlpha);
    const CBitField red = masks[0], green = masks[1], blue = masks[2], alpha = masks[3];
    mended.reserve(kHeaderSize + in.BytesLeft() / (bits / 8) * 4);
    while (in.BytesLeft() >= bits / 8) {
        uint32_t pixel = 0;
        std::memcpy(&pixel, in.Bytes(bits / 8).data(), bits / 8);
        for (const CBitField& field : {blue, green, red}) mended.push_back(std::byte{field.Read(pixel)});
        mended.push_back(std::byte{alpha.Exists() ? alpha.Read(pixel) : uint8_t(255)});
    }
    return mended;
}

/// ImageMagick refuses files whose header does not say that it has a size and a format of pixels, as all have.
std::vector<std::byte> MendDds(std::span<const std::byte> file) {
    constexpr size_t kFieldsAt = 8;
    constexpr uint32_t kAlwaysThere = 0x1007;
    std::vector<std::byte> mended = PutDdsColorsInOrder(file);
    CByteReader in(file);
    in.Seek(kFieldsAt);
    const uint32_t fields = in.U32() | kAlwaysThere;
    if (in.Failed() || std::memcmp(&file[kFieldsAt], &fields, sizeof fields) == 0) return mended;
    if (mended.empty()) mended.assign(file.begin(), file.end());
    std::memcpy(&mended[kFieldsAt], &fields, sizeof fields);
    return mended;
}

void PutNumber(std::vector<std::byte>& file, size_t at, size_t size, uint64_t number, std::endian order) {
    for (size_t i = 0; i < size; i++)
        file[at + (order == std::endian::big ? size - 1 - i : i)] = std::byte(number >> (8 * i));
}

constexpr size_t kTargaKindAt = 2;
constexpr uint8_t kTargaColors = 2, kTargaGrays = 3, kTargaRuns = 8;

bool HoldsGrays(std::span<const std::byte> targa) {
    return targa.size() > kTargaKindAt && (uint8_t(targa[kTargaKindAt]) & ~kTargaRuns) == kTargaGrays;
}

/// ImageMagick takes the grey and the alpha of a pixel for three colours of 5 bits.
std::vector<std::byte> MendTarga(std::span<const std::byte> file) {
    constexpr size_t kBitsAt = 16, kHeaderSize = 18;
    CByteReader in(file);
    const size_t nameSize = in.U8();
    in.Seek(kBitsAt);
    if (!HoldsGrays(file) || in.U8() != 16 || !in.Seek(kHeaderSize + nameSize)) return {};

    std::vector<std::byte> mended(file.begin(), file.begin() + ptrdiff_t(in.Position()));
    const bool isInRuns = uint8_t(file[kTargaKindAt]) & kTargaRuns;
    mended[kTargaKindAt] = std::byte(kTargaColors | (isInRuns ? kTargaRuns : 0));
    mended[kBitsAt] = std::byte{32};
    while (in.BytesLeft() >= 2) {
        size_t pixels = in.BytesLeft() / 2;
        if (isInRuns) {
            const uint8_t run = in.U8();
            mended.push_back(std::byte{run});
            pixels = run & 0x80 ? 1 : size_t(run) + 1;
        }
        for (; pixels > 0 && in.BytesLeft() >= 2; pixels--) {
            const auto gray = in.Read<std::byte>(), alpha = in.Read<std::byte>();
            mended.insert(mended.end(), {gray, gray, gray, alpha});
        }
    }
    return mended;
}

/// ImageMagick exchanges the two colours of a palette. Where pixels are stored in runs, it exchanges red and blue, too,
/// and loses the last ones if rows end in a byte that only fills them.
std::vector<std::byte> MendSunRaster(std::span<const std::byte> file) {
    constexpr size_t kSizeAt = 4, kLengthAt = 16, kTypeAt = 20, kPaletteSizeAt = 28, kPaletteAt = 32;
    constexpr uint32_t kPlain = 1, kInRuns = 2;
    constexpr std::byte kRun{0x80};
    CByteReader in(file, std::endian::big);
    in.Seek(kSizeAt);
    const uint64_t width = in.U32(), height = in.U32(), bits = in.U32();
    in.Seek(kTypeAt);
    const bool isInRuns = in.U32() == kInRuns;
    in.Seek(kPaletteSizeAt);
    const size_t paletteSize = in.U32();
    const bool hasTwoColors = bits == 1 && paletteSize == 6;
    if (!in.Skip(paletteSize) || !(isInRuns || hasTwoColors)) return {};

    std::vector<std::byte> mended(file.begin(), isInRuns ? file.begin() + ptrdiff_t(in.Position()) : file.end());
    for (size_t i = kPaletteAt; hasTwoColors && i < kPaletteAt + paletteSize; i += 2) // all reds, greens and blues
        std::swap(mended[i], mended[i + 1]);
    if (!isInRuns) return mended;
    const uint64_t length = (width * bits + 15) / 16 * 2 * height, end = mended.size() + length;
    if (length > GetMostUnpacked(file.size())) throw std::runtime_error(""); // more than its runs can hold
    PutNumber(mended, kLengthAt, 4, length, std::endian::big);
    PutNumber(mended, kTypeAt, 4, kPlain, std::endian::big);
    while (in.BytesLeft() > 0 && mended.size() < end) {
        auto value = in.Read<std::byte>();
        const size_t more = value == kRun ? in.U8() : 0;
        if (more > 0) value = in.Read<std::byte>();
        mended.insert(mended.end(), more + 1, value);
    }
    return mended;
}

/// Where a TIFF does not say how many rows lie in one piece, all do. ImageMagick then reads compressed pixels in
/// another way, which loses palettes and inks.
std::vector<std::byte> MendTiff(std::span<const std::byte> file) {
    constexpr uint16_t kBigFormat = 43, kRowsInAPiece = 278, kTileWidth = 322, kWholeNumber = 4;
    const std::endian order = !file.empty() && file[0] == std::byte{'M'} ? std::endian::big : std::endian::little;
    CByteReader in(file, order);
    in.Skip(2);
    const bool isBig = in.U16() == kBigFormat;
    const size_t placeSize = isBig ? 8 : 4, countSize = isBig ? 8 : 2, entrySize = 4 + 2 * placeSize;
    std::vector<std::byte> mended;
    for (size_t link = placeSize, mendedLink = link, unread = file.size();;) {
        in.Seek(link);
        const size_t page = isBig ? in.Read<uint64_t>() : in.U32();
        if (page == 0 || !in.Seek(page)) return mended;
        const size_t count = isBig ? in.Read<uint64_t>() : in.U16(), entries = in.Position();
        if (!in.CheckCount(count, entrySize)) return mended;
        link = entries + count * entrySize;
        const size_t size = link + placeSize - page;
        if (size > unread) return {}; // pages are linked in a circle, or overlap
        unread -= size;
        size_t place = entries; // for the new entry, since they are sorted
        bool isSound = false;
        for (size_t at = entries; at < link; at += entrySize) {
            in.Seek(at);
            const uint16_t tag = in.U16();
            if (tag < kRowsInAPiece) place = at + entrySize;
            isSound = isSound || tag == kRowsInAPiece || tag == kTileWidth;
        }
        if (link + placeSize > file.size()) return mended;
        if (isSound) {
            mendedLink = link;
            continue;
        }
        if (mended.empty()) mended.assign(file.begin(), file.end());
        if (mended.size() % 2 != 0) mended.push_back({});
        const size_t copy = mended.size(), entry = copy + place - page;
        PutNumber(mended, mendedLink, placeSize, copy, order);
        const auto directory = file.subspan(page, size);
        mended.insert(mended.end(), directory.begin(), directory.end());
        mended.insert(mended.begin() + ptrdiff_t(entry), entrySize, std::byte{0xFF}); // which as a number means all
        PutNumber(mended, copy, countSize, count + 1, order);
        PutNumber(mended, entry, 2, kRowsInAPiece, order);
        PutNumber(mended, entry + 2, 2, kWholeNumber, order);
        PutNumber(mended, entry + 4, placeSize, 1, order);
        mendedLink = mended.size() - placeSize;
    }
}

/// ImageMagick exchanges the two colours of such pictures, and takes them for black and white, whatever the palette
/// says. In a file without one, they are.
void TakePcxPalette(Magick::Image& image, CByteReader header) {
    constexpr size_t kBitsAt = 3, kPaletteAt = 16, kPlanesAt = 65;
    header.Seek(kBitsAt);
    const uint8_t bits = header.U8();
    header.Seek(kPaletteAt);
    rgbPixel colors[2];
    for (rgbPixel& color : colors) color = {header.U8(), header.U8(), header.U8()};
    header.Seek(kPlanesAt);
    if (bits != 1 || header.U8() != 1 || image.constImage()->colors != 2) return;
    if (PackColor(colors[0]) == PackColor(colors[1])) colors[0] = {0, 0, 0}, colors[1] = {255, 255, 255};
    image.modifyImage();
    MagickCore::SetImageColorspace(image.image(), MagickCore::sRGBColorspace);
    for (size_t i = 0; i < std::size(colors); i++) SetRgb(image.image()->colormap[1 - i], colors[i]);
    MagickCore::SyncImage(image.image());
}

/// Of the pictures of a DCX file, which are whole PCX files.
CByteReader FindPcxHeader(std::span<const std::byte> file, const std::string& format, size_t index) {
    CByteReader in(file);
    if (format != "DCX") return in;
    in.Seek(4 * (index + 1));
    in.Seek(in.U32());
    return in.Sub(in.BytesLeft());
}

/// ImageMagick knows that 0 may be white only where grey has 1, 8 or 16 bits and no alpha beside it.
void TakeWhiteAsZero(Magick::Image& image) {
    const size_t bits = image.constImage()->depth;
    if (image.attribute("tiff:photometric") != "min-is-white" || bits == 1) return;
    if (image.matte() || (bits != 8 && bits != 16)) image.negate();
}

void TakeExifData(Magick::Image& image, std::string_view data) {
    const std::string segment = std::string("Exif\0\0", 6).append(data); // as in a JPEG, which it may go to
    image.profile("exif", Magick::Blob(segment.data(), segment.size()));
    if (image.orientation() == MagickCore::UndefinedOrientation)
        image.orientation(MagickCore::OrientationType(std::atoi(image.attribute("exif:Orientation").c_str())));
}

/// Empty where it is damaged, or longer than any text.
std::string Inflate(std::string_view packed) {
    std::string text(std::min<size_t>(GetMostUnpacked(0), 1100 * packed.size()), '\0'); // no data shrink further
    uLongf length = text.size();
    const int result = uncompress(reinterpret_cast<Bytef*>(text.data()), &length,
                                  reinterpret_cast<const Bytef*>(packed.data()), packed.size());
    text.resize(result == Z_OK ? length : 0);
    return text;
}

/// A text in UTF-8, from an iTXt chunk.
void TakeText(Magick::Image& image, std::string_view chunk) {
    CByteReader in(chunk);
    const std::string name(in.ZeroEnded());
    const bool isPacked = in.U8() != 0;
    in.Skip(1);
    in.ZeroEnded(), in.ZeroEnded(); // its language, and the name in that
    const std::string_view stored = in.Text(in.BytesLeft());
    const std::string text = isPacked ? Inflate(stored) : std::string(stored);
    if (text.empty()) return;
    if (name == "XML:com.adobe.xmp")
        image.profile("xmp", Magick::Blob(text.data(), text.size()));
    else
        image.attribute(name, text);
}

/// ImageMagick takes the number from the file, but the unit from its XMP or Exif data.
void TakeResolution(Magick::Image& image, CByteReader pixelsPerMetre) {
    const double x = pixelsPerMetre.U32(), y = pixelsPerMetre.U32();
    if (pixelsPerMetre.U8() != 1) return; // only their relation is known
    image.modifyImage();
    image.image()->units = MagickCore::PixelsPerCentimeterResolution;
    image.image()->x_resolution = x / 100;
    image.image()->y_resolution = y / 100;
}

/// ImageMagick passes over the Exif and XMP data of a PNG, and over texts in UTF-8.
void TakePhotoData(Magick::Image& image, std::span<const std::byte> png) {
    constexpr size_t kSignatureSize = 8, kChecksumSize = 4;
    CByteReader in(png, std::endian::big);
    in.Skip(kSignatureSize);
    while (in.BytesLeft()) {
        const uint32_t size = in.U32();
        const std::string_view name = in.Text(4), data = in.Text(size);
        in.Skip(kChecksumSize);
        if (in.Failed()) return;
        if (name == "eXIf") TakeExifData(image, data);
        if (name == "iTXt") TakeText(image, data);
        if (name == "pHYs") TakeResolution(image, CByteReader(data, std::endian::big));
    }
}

/// `step` gets each pixel and its place in the palette, which it may change.
template <class Step> void ForEachIndex(MagickCore::Image& image, Step step) {
    const CMagickErrors errors;
    for (ssize_t y = 0; y < ssize_t(image.rows); y++) {
        const auto* pixels = errors.Check(MagickCore::GetAuthenticPixels(&image, 0, y, image.columns, 1, errors));
        MagickCore::IndexPacket* indices = MagickCore::GetAuthenticIndexQueue(&image);
        for (size_t x = 0; x < image.columns; x++) step(pixels[x], indices[x]);
        MagickCore::SyncAuthenticPixels(&image, errors);
    }
}

/// Where a PCX has one bit for each pixel, ImageMagick writes 0 for white, though 0 is black to all programs.
void ExchangeBlackAndWhite(Magick::Image& image) {
    image.modifyImage();
    MagickCore::Image& core = *image.image();
    if (core.storage_class != MagickCore::PseudoClass || !MagickCore::IdentifyImageMonochrome(&core, CMagickErrors()))
        return;
    if (!MagickCore::AcquireImageColormap(&core, 2)) throw std::bad_alloc(); // black, then white
    ForEachIndex(core, [](const MagickCore::PixelPacket& pixel, MagickCore::IndexPacket& index) {
        index = MagickCore::IndexPacket(pixel.red == 0);
    });
    MagickCore::SyncImage(&core);
}

/// Gives the transparent pixels a colour of their own, where the palette has room. Without one the writer of GIFs would
/// choose all colours once more, which takes many times as long as the rest.
void ReserveTransparentColor(Magick::Image& image) {
    constexpr size_t kMostColors = 256;
    image.modifyImage();
    MagickCore::Image& core = *image.image();
    if (!core.matte || core.storage_class != MagickCore::PseudoClass || core.colors > kMostColors) return;
    std::array<bool, kMostColors> isUsed{};
    ForEachIndex(core, [&](const MagickCore::PixelPacket& pixel, MagickCore::IndexPacket index) {
        if (pixel.opacity == 0 && index < kMostColors) isUsed[index] = true;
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
    ForEachIndex(core, [&](const MagickCore::PixelPacket& pixel, MagickCore::IndexPacket& index) {
        if (pixel.opacity != 0) index = MagickCore::IndexPacket(free);
    });
}

/// With zeros, to a multiple of that many bytes.
void PadProfile(Magick::Image& image, const std::string& name, size_t unit) {
    const Magick::Blob profile = image.profile(name);
    if (profile.length() % unit == 0) return;
    std::string padded(static_cast<const char*>(profile.data()), profile.length());
    padded.resize((padded.size() + unit - 1) / unit * unit);
    image.profile(name, Magick::Blob(padded.data(), padded.size()));
}

/// ImageMagick reads the break behind a comment as part of it, so each save would add a line; and in a PAM it takes a
/// second line for the header.
void CutComment(Magick::Image& image, bool toOneLine) {
    constexpr const char* kBreaks = "\r\n";
    std::string comment = image.attribute("comment");
    if (comment.empty()) return;
    comment.resize(comment.find_last_not_of(kBreaks) + 1);
    for (size_t at = 0; toOneLine && (at = comment.find_first_of(kBreaks, at)) != comment.npos;) comment[at] = ' ';
    image.attribute("comment", comment);
}

/// Pictures that hold only greys become a grey PNG, which takes no colour profile of RGB.
void KeepProfileOfGrays(Magick::Image& image) {
    constexpr size_t kColorsAt = 16;
    const Magick::Blob icc = image.profile("icc");
    const std::string_view profile(static_cast<const char*>(icc.data()), icc.length());
    if (profile.size() < kColorsAt || !profile.substr(kColorsAt).starts_with("RGB ") || IsUsualColorProfile(profile) ||
        !MagickCore::IdentifyImageGray(image.constImage(), CMagickErrors()))
        return;
    image.modifyImage();
    MagickCore::SetImageColorspace(image.image(), MagickCore::sRGBColorspace);
    const bool hasPalette = image.constImage()->storage_class == MagickCore::PseudoClass;
    image.defineValue("png", "color-type", hasPalette ? "3" : image.matte() ? "6" : "2");
}

/// To whole numbers, which are all that a JPEG has: by the inch, unless there are some by the centimetre. XMP data
/// mostly count by the inch, too, and ImageMagick takes their unit for the file's.
void RoundResolution(Magick::Image& image) {
    image.modifyImage();
    MagickCore::Image& core = *image.image();
    double &x = core.x_resolution, &y = core.y_resolution;
    if (core.units == MagickCore::PixelsPerCentimeterResolution && (x != std::round(x) || y != std::round(y))) {
        core.units = MagickCore::PixelsPerInchResolution;
        x *= kCentimetresPerInch;
        y *= kCentimetresPerInch;
    }
    x = std::round(x);
    y = std::round(y);
}

void FitInto(Magick::Image& image, CSize largest) {
    const CSize size(int(image.columns()), int(image.rows()));
    const CSize stored = PictureLimits{.largest = largest}.GetStoredSize(size);
    if (stored != size)
        Transform(image, MagickCore::ResizeImage, size_t(stored.cx), size_t(stored.cy), MagickCore::UndefinedFilter,
                  1.);
}

void PrepareForPict(Magick::Image& image) {
    FitInto(image, kLargestPict);
    image.compressType(MagickCore::UndefinedCompression); // not a JPEG's
    PadProfile(image, "iptc", 2);                         // or all behind it is read from the wrong place
    if (image.constImage()->x_resolution < 1) {           // without one it is refused
        image.resolutionUnits(MagickCore::PixelsPerInchResolution);
        image.density(Magick::Geometry(72, 72));
    }
    // How runs are stored depends on the length of a row, which others measure otherwise. Where that matters, a palette
    // or alpha is left out, or an alpha that shows nothing added.
    const auto isSound = [](size_t ours, size_t theirs) { return (ours > 200) == (theirs > 250); };
    const size_t width = image.columns();
    if (image.matte() || !isSound(width, width)) DropPalette(image);
    if (image.classType() == MagickCore::DirectClass && !isSound((image.matte() ? 4 : 3) * width, 4 * width))
        image.matte(!image.matte());
}

}

bool MayLieOnWhite(const std::string& format, std::span<const std::byte> file) {
    constexpr size_t kMode = 25;
    constexpr std::byte kInkMode{4};
    return (format == "PSD" || format == "PSB") && file.size() > kMode && file[kMode] != kInkMode;
}

std::vector<std::byte> MendFile(const std::string& format, std::span<const std::byte> file) {
    if (format == "DDS") return MendDds(file);
    if (IsTarga(format)) return MendTarga(file);
    if (IsTiff(format)) return MendTiff(file);
    if (IsSunRaster(format)) return MendSunRaster(file);
    return {};
}

void MendDecoded(std::vector<Magick::Image>& images, const std::string& format, std::span<const std::byte> file) {
    const bool isPcx = format == "PCX" || format == "DCX";
    for (Magick::Image& image : images) {
        if (IsPict(format) && int(image.columns()) < kNarrowestPict) throw std::runtime_error("");
        if (isPcx) TakePcxPalette(image, FindPcxHeader(file, format, size_t(&image - images.data())));
        if (IsTiff(format)) TakeWhiteAsZero(image);
        if (IsTarga(format)) PutRowsInOrder(image);
        if (IsTarga(format) && HoldsGrays(file))
            MagickCore::SetImageColorspace(image.image(), MagickCore::GRAYColorspace);
        if (IsTarga(format) || IsSunRaster(format)) DropUnusedAlpha(image);
        if (format == "DPX" && image.colorSpace() == MagickCore::RGBColorspace) // which its pixels are not
            MagickCore::SetImageColorspace(image.image(), MagickCore::sRGBColorspace);
        if (format == "EXR") TakeFromExr(image);
    }
    if (images.empty()) return;
    if (MayLieOnWhite(format, file)) TakeFromWhite(images.front());
    if (format == "PNG") TakePhotoData(images.front(), file);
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
    if (IsAmongClasses(GetMagickFormatCode(format), "CUR ICO ICON")) FitInto(image, kLargestIcon);
    if (IsPict(format)) PrepareForPict(image);
    if (IsAmongClasses(GetMagickFormatCode(format), "PTIF TIFF TIF6")) {
        if (image.compressType() == MagickCore::JPEGCompression)
            image.compressType(MagickCore::LZWCompression); // a photo must not lose more than it has already
        // One byte is added, and a quarter written. With less than 4 the file could not be read.
        PadProfile(image, "iptc", 4 * std::max<size_t>(image.profile("iptc").length(), 4) - 1);
    }
    if (IsAmongClasses(GetMagickFormatCode(format), "MNG PNG PNG2 PNG3 PNG8")) {
        // The last digit of the quality is the kind of filter here. A JPEG's would double the file.
        constexpr size_t kBestFilter = 5;
        if (image.quality() > 0) image.quality(image.quality() / 10 * 10 + kBestFilter);
        image.defineValue("png", "preserve-iCCP", "true"); // else all profiles go with one that is sRGB
    }
    if (IsAmongClasses(GetMagickFormatCode(format), "JPEG JPG PJPE PTIF TIFF TIF6")) RoundResolution(image);
    if (IsAmongClasses(GetMagickFormatCode(format), "DCX DIB PALM PCX"))
        image.matte(false);                                                       // or nothing else reads them
    if (format == "MNG" && image.animationDelay() == 0) image.animationDelay(10); // else only the last frame is read
    if (format == "MNG" && image.compressType() == MagickCore::JPEGCompression)
        image.compressType(MagickCore::ZipCompression); // as with TIFF
    if (format.starts_with("GIF")) ReserveTransparentColor(image);
    // But for GIF, writers take the pixels from the palette once more, which knows no transparency.
    if ((image.matte() && !format.starts_with("GIF")) || format == "VIFF" || format == "XV") DropPalette(image);
    if (format == "XPM" && image.matte()) // whose colours are chosen anew, and would change with each save
        image.image()->dither = MagickCore::MagickFalse;
    if (IsAmongClasses(GetMagickFormatCode(format), "PAM PBM PGM PNM PPM")) CutComment(image, format == "PAM");
    if (format == "PNG") KeepProfileOfGrays(image);
    if (format == "PCX" || format == "DCX") {
        image.compressType(MagickCore::RLECompression); // without it other programs show noise
        ExchangeBlackAndWhite(image);
    }
    if (format == "DIB") image.compressType(MagickCore::NoCompression); // else runs that it does not read itself
    if (IsAmongClasses(GetMagickFormatCode(format), "DPX EXR JNG PGM") &&
        image.colorSpace() == MagickCore::CMYKColorspace)
        image.colorSpace(MagickCore::sRGBColorspace); // which these take the inks for
    if (format == "EXR") PrepareForExr(image);
}
