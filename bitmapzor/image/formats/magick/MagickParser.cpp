#include "bitmapzor/image/formats/magick/MagickParser.h"

#include "bitmapzor/image/formats/magick/GifAnimation.h"
#include "bitmapzor/image/formats/magick/MagickAttributes.h"
#include "bitmapzor/image/formats/magick/MagickFormats.h"
#include "bitmapzor/image/formats/magick/MagickRepairs.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/io/Texts.h"
#include "bitmapzor/image/magick/MagickProgress.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/core/ByteReader.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"

#include <atomic>
#include <cstdio>
#include <sys/mman.h>

namespace {

constexpr std::string_view kMetafileClasses = "EMF WMF WMFW WMZ";
/// Those with several pictures of which ImageMagick can count all and read one. Of a GIF it reads those before it, too,
/// and of a PSD every layer, unless the first is asked for.
constexpr std::string_view kReadOneByOne = "AVS DCX GIF MTV PAM PBM PGM PNM PPM PSB PSD PTIF TIF TIF6 TIFF VIFF";
constexpr std::string_view kQuickToReach = "PTIF TIF TIF6 TIFF"; // the others are decoded from the file's start
constexpr std::string_view kWithTransparency =
    "A AI AVS BGRA BMPM CMYA CUR DPX EPDF EXR GIF ICB ICO ICON J2C JNG JP2 JPC MNG O PAM PDF PDFA PNG PNG2 "
    "PNG3 PNG8 PTIF RAS RGBA RGBO SGI SUN TGA TIF TIFF TIF6 VDA VIFF VST XPM XV YCBC";
constexpr std::string_view kWithOrientation = "DPX JPEG PTIF TIF6 TIFF";
/// Found by writing pictures and reading them again.
constexpr struct {
    std::string_view classes;
    PictureLimits limits;
} kLimits[] = {
    {"BIE CAL FAX GROU MONO OTB PBM WBMP", {.colors = BITMAP_MONOCHROME}},
    {"CIP FITS FTS GRAY PGM VICA", {.colors = BITMAP_G8}},
    {"CMYK C M Y K", {.colors = BITMAP_CMYK}},
    {"PM", {.colors = BITMAP_INDEXED}},
    {"GIF PNG8 XPM", {.colors = BITMAP_INDEXED, .halfTransparency = false}},
    {"PNG2", {.halfTransparency = false}},
    {"CURS ICON", {.largest = kLargestIcon}},
    {"PCT PICT", {.largest = kLargestPict}},
    {"HRZ", {.size = {256, 240}}},
    {"PCD", {.size = {768, 512}}},
};
constexpr std::pair<unsigned, std::string_view> kWithData[] = {
    {DATA_EXIF, "JPEG PNG PNG2 PNG3 PNG8"},
    {DATA_IPTC, "GIF JPEG PCT PNG PNG2 PNG3 PNG8 PTIF TIF6 TIFF"},
    {DATA_XMP, "JPEG PNG PNG2 PNG3 PNG8 PTIF TIF6 TIFF"},
    {DATA_COMMENT, "GIF ICB JPEG PAM PBM PGM PNG PNG2 PNG3 PNG8 PNM PPM PTIF TIF6 TIFF VIFF"},
    {DATA_COLOR_PROFILE, "BMPM GIF JPEG PCT PNG PNG2 PNG3 PNG8 PTIF TIF6 TIFF"},
};
constexpr unsigned kGhostscriptNotice = 3500;
constexpr uint32_t kUsedWhenPresent = 0x40000000; // in a mask of layers: no requirement

bool GoOnUnlessCancelled(const char*, int64_t, uint64_t, void*) { return !ShouldCancelThread(); }

/// Photographs often carry the extension of another common format, and many .dib files are whole .bmp files; empty when
/// the bytes are of none of these.
std::string RecognizeFormat(std::string_view bytes) {
    constexpr std::pair<std::string_view, const char*> kSignatures[] = {
        {"\xFF\xD8\xFF", "JPEG"}, {"\x89PNG\r\n\x1A\n", "PNG"}, {"GIF87a", "GIF"}, {"GIF89a", "GIF"}, {"BM", "BMP"}};
    for (const auto& [signature, format] : kSignatures)
        if (bytes.starts_with(signature)) return format;
    return {};
}

bool CanUseGhostscript() {
    if (!MagickCore::IsRightsAuthorized(MagickCore::CoderPolicyDomain, MagickCore::ReadPolicyRights, "PDF"))
        return false;
    const char* path = std::getenv("PATH");
    return std::ranges::any_of(Split(FromUtf8(path ? path : ""), L":"),
                               [](const CString& folder) { return fileIsExecutable(folder + L"/gs"); });
}

/// The file is damaged or of another format, and there is no more to say.
std::runtime_error NoPicture() { return std::runtime_error(""); }

/// Throws ImageMagick's gravest complaint, unless it is a warning and there is a result.
void ThrowUnlessUsable(MagickCore::ExceptionInfo* errors, bool hasResult) {
    if (hasResult && errors->severity < MagickCore::ErrorException) return;
    std::string text = errors->reason ? errors->reason : "";
    text = text.substr(0, text.find(" `")); // what follows is a temporary name and a place in its sources
    if (errors->severity == MagickCore::CacheError || errors->severity == MagickCore::ResourceLimitError ||
        text == "width or height exceeds limit")
        throw Magick::ErrorResourceLimit(text); // which Guard puts into words
    throw std::runtime_error(text);
}

/// The system's policy names "PDF" and "PS". ImageMagick does not hold it against their other names, such as "AI".
void CheckPolicy(const std::string& format, MagickCore::PolicyRights rights) {
    if (!IsPostScriptClass(GetMagickFormatCode(format))) return;
    const char* family = IsAmongClasses(GetMagickFormatCode(format), "AI EPDF PDF PDFA") ? "PDF" : "PS";
    if (MagickCore::IsRightsAuthorized(MagickCore::CoderPolicyDomain, rights, family)) return;
    throw std::runtime_error(MagickCore::GetLocaleExceptionMessage(MagickCore::PolicyError, "NotAuthorized"));
}

void ForceFormat(MagickCore::ImageInfo& info, const std::string& format, MagickCore::PolicyRights rights) {
    CheckPolicy(format, rights);
    if (format.empty()) throw std::runtime_error(ToUtf8(CFileIo::GetIoErrorTxtFromCode(true, IO_UNKNOWN_TYPE, L"")));
    MagickCore::CopyMagickString(info.magick, format.c_str(), sizeof info.magick);
    MagickCore::CopyMagickString(info.filename, (format + ":").c_str(), sizeof info.filename);
}

bool IsReadOneByOne(const std::string& format) { return IsAmongClasses(GetMagickFormatCode(format), kReadOneByOne); }

/// Without their pixels; 0 when that fails.
size_t CountImages(std::span<const std::byte> bytes, const std::string& format) {
    Magick::Image request;
    ForceFormat(*request.imageInfo(), format, MagickCore::ReadPolicyRights);
    const std::unique_ptr<MagickCore::Image, decltype(&MagickCore::DestroyImageList)> list(
        MagickCore::PingBlob(request.imageInfo(), bytes.data(), bytes.size(), CMagickErrors()),
        MagickCore::DestroyImageList);
    return list ? MagickCore::GetImageListLength(list.get()) : 0;
}

/// Then ImageMagick returns nothing, and no reason.
bool IsPngTooLarge(std::span<const std::byte> png) {
    CByteReader in(png, std::endian::big);
    in.Skip(16);
    const uint32_t width = in.U32(), height = in.U32();
    return width > MagickCore::GetMagickResourceLimit(MagickCore::WidthResource) ||
           height > MagickCore::GetMagickResourceLimit(MagickCore::HeightResource);
}

/// ImageMagick knows the files of GIMP up to 2.8, and blames others on a lack of memory or of pixels.
bool IsXcfTooNew(std::span<const std::byte> xcf) {
    constexpr std::string_view kSignature = "gimp xcf v", kNewestKnown = "003";
    CByteReader in(xcf);
    return in.Text(kSignature.size()) == kSignature && in.Text(kNewestKnown.size()) > kNewestKnown;
}

std::string GetFormatToRead(const CFileIo& io, std::string_view bytes) {
    if (io.GetAlternativeClass()) return FindMagickFormat(io.GetAlternativeClass(), {});
    const std::string format = RecognizeFormat(bytes);
    return format.empty() ? FindMagickFormat(io.GetClass(), io.GetExtension()) : format;
}

std::string GetFormatToWrite(const CFileIo& io) {
    return FindMagickFormat(io.GetAlternativeClass() ? io.GetAlternativeClass() : io.GetClass(), io.GetExtension());
}

/// Not `ImagesToBlob`, with which TIFF files of some sizes fail.
std::vector<std::byte> WriteToMemory(MagickCore::ImageInfo& info, MagickCore::Image* images) {
    const std::unique_ptr<FILE, decltype(&std::fclose)> file(fdopen(memfd_create("picture", MFD_CLOEXEC), "w+b"),
                                                             std::fclose);
    if (!file) throw std::bad_alloc();
    info.file = file.get();
    const bool isWritten = MagickCore::WriteImage(&info, images);
    info.file = nullptr;
    // The writer of YUV answers that it failed when it has not.
    if (!isWritten && std::string_view(info.magick) != "YUV") return {};
    if (std::fseek(file.get(), 0, SEEK_END) != 0 || std::ferror(file.get())) throw std::bad_alloc();
    std::vector<std::byte> bytes(size_t(std::ftell(file.get())));
    std::rewind(file.get());
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    return bytes;
}

/// All images in one file.
std::vector<std::byte> Encode(std::vector<Magick::Image>& images, const std::string& format) {
    for (Magick::Image& image : images) AvoidWriterFaults(image, format);
    const std::unique_ptr<MagickCore::ImageInfo, decltype(&MagickCore::DestroyImageInfo)> info(
        MagickCore::CloneImageInfo(images.front().imageInfo()), MagickCore::DestroyImageInfo);
    ForceFormat(*info, format, MagickCore::WritePolicyRights);
    info->adjoin = MagickCore::MagickTrue;

    const CMagickErrors errors;
    std::unique_ptr<MagickCore::Image, decltype(&MagickCore::DestroyImageList)> list(nullptr,
                                                                                     MagickCore::DestroyImageList);
    MagickCore::Image* last = nullptr;
    for (Magick::Image& image : images) {
        MagickCore::Image* link =
            errors.Check(MagickCore::CloneImage(image.constImage(), 0, 0, MagickCore::MagickTrue, errors));
        MagickCore::CopyMagickString(link->magick, info->magick, sizeof link->magick);
        MagickCore::CopyMagickString(link->filename, info->filename, sizeof link->filename);
        link->scene = last ? last->scene + 1 : 0;
        link->previous = last;
        last ? void(last->next = link) : list.reset(link);
        last = link;
        image = {}; // or a writer that changes the other would need twice the memory
    }
    const std::vector<std::byte> bytes = WriteToMemory(*info, list.get());
    for (MagickCore::Image* link = list.get(); link; link = link->next)
        MagickCore::InheritException(errors, &link->exception);
    ThrowUnlessUsable(errors, !bytes.empty());
    return bytes;
}

}

/// Runs a step; what ImageMagick throws becomes the result, and the step's answer null, false or empty.
template <class Step> auto CMagickParser::Guard(bool reading, Step step) -> decltype(step()) {
    try {
        return step();
    } catch (const Magick::ErrorCache&) {
        GetIoMgr().SetIoError(LoadStringW(ImageIoText::kBeyondLimits));
    } catch (const Magick::ErrorResourceLimit&) {
        GetIoMgr().SetIoError(LoadStringW(ImageIoText::kBeyondLimits));
    } catch (const std::exception& failure) {
        SetIoErrorFrom(GetIoMgr(), failure);
        if (reading && !*failure.what()) GetIoMgr().SetIoError(IO_BAD_FORMAT);
    }
    if (reading && ShouldCancelThread()) GetIoMgr().SetIoError(IO_CANCELLED);
    return {};
}

void CMagickParser::MagickCheckDelegates() const {
    static std::atomic<bool> checked;
    const unsigned fileClass = GetIoMgr().GetClass();
    if (IsSilentThread() || IsSilentMode()) return;
    if (!IsPostScriptClass(fileClass) && !IsAmongClasses(fileClass, kMetafileClasses)) return;
    if (checked.exchange(true) || CanUseGhostscript()) return;
    GetUserInterface().ShowNotice(NOTICE_WARNING, kGhostscriptNotice,
                                  FormatString(ImageIoText::kFormatSupport, GetIoMgr().GetExtension()),
                                  FormatString(ImageIoText::kGhostscriptNeeded, L"x64"));
}

void CMagickParser::SetReadHints(Magick::Image& request) {
    const unsigned fileClass = GetIoMgr().GetClass();
    const bool preview = IsFlagSet(FILE_PARSER_FAST_PREVIEW);
    const Magick::Geometry needed(size_t(std::max(m_neededSize.cx, 1)), size_t(std::max(m_neededSize.cy, 1)));
    const auto setDensity = [&](size_t dots) { request.density(Magick::Geometry(dots, dots)); };

    if (IsPostScriptClass(fileClass)) {
        const float longest = float(std::max({m_neededSize.cx, m_neededSize.cy, 1}));
        setDensity(HasNeededSize() ? std::max(size_t(longest * (preview ? 1.5f : 2) * 10 / 85), size_t(1))
                                   : 150); // for a page of 8.5 inches
        request.size(HasNeededSize() ? needed : Magick::Geometry(4096, 4096));
    } else if (IsAmongClasses(fileClass, kMetafileClasses)) {
        setDensity(!HasNeededSize() ? 300 : preview ? 144 : 192);
    } else if (fileClass == "JPEG"_4cc) {
        if (!preview && !HasNeededSize()) return;
        request.defineValue("jpeg", "dct-method", "ifast");
        request.defineValue("jpeg", "block-smoothing", "false");
        request.defineValue("jpeg", "fancy-upsampling", "false");
        if (HasNeededSize()) request.defineValue("jpeg", "size", needed);
    } // of the others, ImageMagick would crop most that heed a size, and fail with some
}

/// Pictures before the wanted one may be empty, and those after it missing; without one, all are there.
CMagickParser::Images CMagickParser::Decode(std::span<const std::byte> bytes, const std::string& format,
                                            std::optional<size_t> frame) {
    MagickCheckDelegates();
    const std::unique_ptr<Magick::Image> request(magickBitmap::NewMagickImage());
    SetReadHints(*request);
    if (frame && (IsPostScriptClass(GetIoMgr().GetClass()) || IsReadOneByOne(format))) {
        request->subImage(*frame);
        request->subRange(1);
    }
    if (MayLieOnWhite(format, bytes)) request->defineValue("psd", "alpha-unblend", "off");
    MagickCore::ImageInfo* info = request->imageInfo();
    ForceFormat(*info, format, MagickCore::ReadPolicyRights);
    MagickCore::SetImageInfoProgressMonitor(info, MagickProgressDispatch, nullptr);

    const CMagickHandlerScope poller(GoOnUnlessCancelled);
    const CMagickErrors errors;
    const std::vector<std::byte> mended = MendFile(format, bytes);
    const std::span<const std::byte> source = mended.empty() ? bytes : mended;
    MagickCore::Image* list = MagickCore::BlobToImage(info, source.data(), source.size(), errors);
    Images images;
    while (MagickCore::Image* image = list ? MagickCore::RemoveFirstImageFromList(&list) : nullptr) {
        MagickCore::InheritException(errors, &image->exception);
        MagickCore::ClearMagickException(&image->exception);
        images.emplace_back(image).quiet(true);
    }
    if (format == "PNG" && images.empty() && IsPngTooLarge(bytes)) throw Magick::ErrorResourceLimit("PNG");
    if (format == "XCF" && images.empty() && IsXcfTooNew(bytes))
        throw std::runtime_error(ToUtf8(LoadStringW(ImageIoText::kNewXcf)));
    MendDecoded(images, format, bytes);
    ThrowUnlessUsable(errors, !images.empty() && !ShouldCancelThread());
    return images;
}

/// One of a file's frames, and how many it has; no image past the last one.
struct CMagickParser::FileFrame {
    std::optional<Magick::Image> image;
    size_t count = 0;
};

CLayerBitmap* CMagickParser::Read(const CString& path, int frame) {
    return Guard(true, [&]() -> CLayerBitmap* {
        if (frame < 0) return nullptr;
        const FileFrame found = ReadFrame(path, size_t(frame));
        if (!found.image) return nullptr;
        std::unique_ptr<CLayerBitmap> image(MakeLayers(*found.image));
        image->SetFileFrameInfo(unsigned(frame), unsigned(found.count));
        return image.release();
    });
}

CMagickParser::FileFrame CMagickParser::ReadFrame(const CString& path, size_t frame) {
    if (m_playedGif) return ReadGifFrame(*m_playedGif, frame);
    if (m_playedFrames) return TakeFrame(*m_playedFrames, frame);

    IoFile file;
    CFileException reason(CFileException::none);
    if (!file.OpenFile(path, true, &reason)) throw reason;
    const auto bytes = file.GetBytes();
    if (bytes.empty()) throw NoPicture();
    const std::string format = GetFormatToRead(GetIoMgr(), file.GetText());
    const bool playing = IsFlagSet(FILE_PARSER_PLAYING) && !IsPostScriptClass(GetIoMgr().GetClass());
    if (format.starts_with("GIF")) {
        const auto gif = std::make_shared<CGifAnimation>(file.GetText());
        if (playing) m_playedGif = gif;
        return ReadGifFrame(*gif, frame);
    }
    if (playing && DecodeToPlay(bytes, format)) return TakeFrame(*m_playedFrames, frame);
    return DecodeFrame(bytes, format, frame);
}

/// `count` is what the file says it has; without that, these are all.
CMagickParser::FileFrame CMagickParser::TakeFrame(const Images& images, size_t frame, size_t count) {
    if (count == 0) count = images.size();
    if (frame >= count) return {};
    if (frame >= images.size()) throw NoPicture();
    return {images[frame], count};
}

CMagickParser::FileFrame CMagickParser::ReadGifFrame(CGifAnimation& gif, size_t frame) {
    if (frame >= gif.Count()) return {};
    const auto decode = [&](std::string_view bytes) {
        return Decode(std::as_bytes(std::span(bytes)), "GIF", 0).front();
    };
    return {gif.Show(frame, decode), gif.Count()};
}

/// Keeps all frames for the reads to come; false where each is to be decoded when its turn comes.
bool CMagickParser::DecodeToPlay(std::span<const std::byte> bytes, const std::string& format) {
    if (m_playsOneByOne || IsAmongClasses(GetMagickFormatCode(format), kQuickToReach)) return false;
    try {
        m_playedFrames = std::make_shared<Images>(Decode(bytes, format, {}));
    } catch (const std::exception&) {
        if (!IsReadOneByOne(format) || ShouldCancelThread()) throw;
        m_playsOneByOne = true; // all at once are beyond the limits, or some are damaged
    }
    return !m_playsOneByOne;
}

CMagickParser::FileFrame CMagickParser::DecodeFrame(std::span<const std::byte> bytes, const std::string& format,
                                                    size_t frame) {
    const size_t count = IsReadOneByOne(format) ? CountImages(bytes, format) : 0;
    if (count > 0 && frame >= count) return {};
    return TakeFrame(Decode(bytes, format, frame), frame, count);
}

CLayerBitmap* CMagickParser::MakeLayers(const Magick::Image& source) {
    const CRef<magickBitmap> bitmap(new magickBitmap(new Magick::Image(source)));
    if (bitmap->IsEmpty() || !bitmap->GetReadOnlyPixels(0, 0, 1, 1)) throw NoPicture();
    if (GetIoMgr().GetClass() == "AFM "_4cc) bitmap->KeepChannel(MagickCore::OpacityChannel);

    const bool preview = IsFlagSet(FILE_PARSER_FAST_PREVIEW);
    std::unique_ptr<CLayerBitmap> image(preview ? new CLayerBitmap : bitmap->ConvertToLayer(false));
    if (preview) image->AddLayer(CRef(bitmap).Detach());
    InheritFromMagickImage(*image, *bitmap->GetMagickImage(), GetIoMgr().GetClass());
    return image.release();
}

magickBitmap* CMagickParser::LoadFromMemory(const void* data, size_t length, const CStringA& format, int colorspace) {
    return Guard(true, [&] {
        const std::span bytes(static_cast<const std::byte*>(data), length);
        CRef<magickBitmap> bitmap(
            new magickBitmap(new Magick::Image(Decode(bytes, FindMagickFormat(format, FILE_READABLE), 0).front())));
        if (colorspace != MagickCore::UndefinedColorspace)
            bitmap->SetColorSpace(MagickCore::ColorspaceType(colorspace));
        return bitmap.Detach();
    });
}

IoShowDialog CMagickParser::MustShowDialog(CFrameBitmap* frames) {
    if (GetIoMgr().IsLoading() || !IsAmongClasses(GetIoMgr().GetClass(), "JP2 JPC JPEG PDF PNG PS3"))
        return IO_NO_DIALOG;
    CTagValue confirmed;
    if (frames && !frames->IsEmpty())
        frames->GetFrame(0)->GetImageAttribute(ATTRIBUTE_USER_QUALITY, confirmed, TAGDATA_BOOL);
    return confirmed.GetBool() ? IO_NO_DIALOG : IO_DIALOG_AVAILABLE;
}

bool CMagickParser::SaveOptionsDialog(CFrameBitmap* frames, int) {
    if (GetIoMgr().GetClass() == "JPEG"_4cc) return ShowOptionsDialog(DIALOG_JPEG, frames);
    if (GetIoMgr().GetClass() == "JP2 "_4cc && frames && !frames->IsEmpty() &&
        GetUIntOr(frames->GetFrame(0)->GetCustomData(), ATTRIBUTE_FILE_CLASS, 0) != "JP2 "_4cc) {
        CCustomData attributes = GetBitmapData();
        attributes.RemoveCustom(ATTRIBUTE_QUALITY); // see AddImageToWrite
        GetIoMgr().GetCustomData().SetCustomData(kBitmapParameters, attributes);
    }
    return !IsAmongClasses(GetIoMgr().GetClass(), "EPS3 JP2 MNG PDF PNG") ||
           ShowOptionsDialog(DIALOG_COMPRESSION, frames);
}

CString CMagickParser::GetParametersInfo() {
    if (!IsAmongClasses(GetIoMgr().GetClass(), "EPS3 FPX JP2 JPEG MNG PDF PNG")) return {};
    const CCustomData attributes = GetBitmapData();
    CString text = FormatString(ImageIoText::kQualityOption, GetUIntOr(attributes, ATTRIBUTE_QUALITY, kDefaultQuality));
    if (GetIoMgr().GetClass() == "JPEG"_4cc)
        text += YesNoString(ImageIoText::kProgressiveOption,
                            GetUIntOr(attributes, ATTRIBUTE_INTERLACE, kProgressive) != kNotInterlaced);
    return text;
}

BitmapExport CMagickParser::CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) {
    const Bitmap* first = image.GetLayerByType(BITMAP_PICTURE_TYPES);
    BitmapType type = GetLimits().colors;
    if (IsAmongClasses(GetIoMgr().GetClass(), "PCT PICT") && image.GetWidth() < kNarrowestPict)
        return EXPORT_IMPOSSIBLE;
    neededLayers = type & (BITMAP_MONOCHROME | BITMAP_G8) ? 0 : int(kUsedWhenPresent | BITMAP_ALPHA);
    if (type == BITMAP_NONE) type = first ? first->GetType() : BITMAP_RGB;
    convertTo = int(LAYERS_NEED_ONE | type);
    return image.HasNeededLayers(convertTo) ? EXPORT_UNCHANGED : EXPORT_CONVERTED;
}

uint32_t CMagickParser::GetStorableLayers() const {
    const unsigned format = GetMagickFormatCode(GetFormatToWrite(GetIoMgr()));
    return BITMAP_PICTURE_TYPES | (IsAmongClasses(format, kWithTransparency) ? BITMAP_ALPHA : 0u);
}

PictureLimits CMagickParser::GetLimits() const {
    const unsigned fileClass = GetIoMgr().GetClass();
    PictureLimits limits;
    for (const auto& entry : kLimits)
        if (IsAmongClasses(fileClass, entry.classes)) limits = entry.limits;
    limits.orientation = IsAmongClasses(fileClass, kWithOrientation);
    for (const auto& [data, classes] : kWithData)
        if (IsAmongClasses(fileClass, classes)) limits.data |= data;
    return limits;
}

void CMagickParser::AddImageToWrite(Images& images, CLayerBitmap& frame) {
    int convertTo = 0, neededLayers = 0;
    CheckBitmap(frame, convertTo, neededLayers);
    const Bitmap* layer = frame.GetLayerByType(convertTo & BITMAP_ALL_TYPES);
    if (!layer || layer->IsEmpty()) return;

    // Where the layer is a conversion, such as one to a palette, it may have lost its alpha.
    const Bitmap* alpha = neededLayers & BITMAP_ALPHA ? frame.GetTransparency() : nullptr;
    const CRef mask(alpha && alpha != layer ? static_cast<alphaBitmap*>(alpha->CopyAsType(BITMAP_ALPHA)) : nullptr);
    if (mask && layer->GetType() & (BITMAP_INDEXED | BITMAP_MONOCHROME)) // which know no half transparency
        for (g8Pixel& pixel : mask->GetPixels()) pixel.g = pixel.g < 128 ? 0 : 255;
    const std::unique_ptr<Magick::Image> image(magickBitmap::ConvertFromBitmap(layer, mask.Get(), true));
    image->quiet(true);
    InheritFromLayerBitmap(*image, frame);
    // The page is the canvas of a GIF. One that was only the picture's size may stem from before a change of that size,
    // and one that doesn't hold the picture at its place is the paper of a TIFF.
    const MagickCore::RectangleInfo page = image->constImage()->page;
    const bool isCanvas = (page.x != 0 || page.y != 0) && page.x + ssize_t(image->columns()) <= ssize_t(page.width) &&
                          page.y + ssize_t(image->rows()) <= ssize_t(page.height);
    if (!isCanvas && (convertTo & BITMAP_INDEXED)) image->image()->page = {};
    // In a JPEG 2000 it is the distance from the noise in decibels, of which a good JPEG's number may be few.
    bool isChosen;
    frame.GetCustomData().GetBool(ATTRIBUTE_USER_QUALITY, isChosen, false);
    if (!isChosen && IsAmongClasses(GetIoMgr().GetClass(), "J2C JP2 JPC JPX")) image->quality(0);
    images.push_back(*image);
}

bool CMagickParser::Save(const CString& path, CFrameBitmap& frames, int) {
    const CFileIo& io = GetIoMgr();
    if (io.GetParser() != FILE_BY_MAGICK) return false;
    MagickCheckDelegates();
    return Guard(false, [&] {
        Images images;
        for (CLayerBitmap* frame : frames) AddImageToWrite(images, *frame);
        if (images.empty()) return GetIoMgr().SetIoError(IO_NOTHING_TO_SAVE), false;
        if (io.GetClass() == "JPEG"_4cc) KeepOrientation(images.front());
        const auto bytes = Encode(images, GetFormatToWrite(io));
        CSafeFile file(path);
        file.Write(bytes.data(), bytes.size());
        file.Commit();
        return true;
    });
}

std::vector<std::byte> CMagickParser::SaveToMemory(CLayerBitmap& image, const CStringA& format) {
    return Guard(false, [&] {
        Images images;
        AddImageToWrite(images, image);
        return images.empty() ? std::vector<std::byte>() : Encode(images, FindMagickFormat(format, FILE_WRITABLE));
    });
}

std::vector<std::byte> CMagickParser::SaveToMemory(Bitmap* bitmap, const CStringA& format) {
    if (bitmap && bitmap->GetType() == BITMAP_MAGICK && !bitmap->IsEmpty()) // with all that ImageMagick knows of it
        return Guard(false, [&] {
            Images images{*static_cast<magickBitmap*>(bitmap)->GetMagickImage()};
            images.front().modifyImage();
            return Encode(images, FindMagickFormat(format, FILE_WRITABLE));
        });
    CLayerBitmap image;
    image.AddLayer(CRef<Bitmap>::Share(bitmap).Detach());
    return SaveToMemory(image, format);
}
