#include "bitmapzor/image/io/2DIo.h"

#include "bitmapzor/image/formats/ImageFormats.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/io/LostData.h"
#include "bitmapzor/image/io/Texts.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/UserInterface.h"

namespace {

bool HaveSameValue(const CCustomData& a, const CCustomData& b, uint32_t id) {
    CCustomData ofA, ofB;
    ofA.CopyID(a, {id});
    ofB.CopyID(b, {id});
    return ofA.IsEqual(ofB);
}

bool HaveOtherColors(const Bitmap& a, const Bitmap& b) {
    return !std::ranges::equal(a.As<rgbBitmap>()->GetPixels(), b.As<rgbBitmap>()->GetPixels());
}

/// Whether it has transparent pixels, or with `half` those that shine through, which the user has not given up.
bool IsTransparent(const CLayerBitmap& image, bool half) {
    const Bitmap* transparency = image.GetTransparency();
    if (!transparency || GetUIntOr(image.GetCustomData(), ATTRIBUTE_ALPHA, 0) == kGifOpaque) return false;
    const auto alpha = transparency->As<alphaBitmap>();
    return alpha && std::ranges::any_of(alpha->GetPixels(),
                                        [=](g8Pixel pixel) { return pixel.g != 0 && !(half && pixel.g == 255); });
}

}

/// Layers that frames have for the time of one saving.
class C2DIo::CConvertedLayers {
public:
    ~CConvertedLayers() {
        for (const auto& [frame, layer] : m_added)
            if (frame->DetachBitmap(layer)) layer->DeleteBitmap();
    }

    /// Null when that fails.
    const Bitmap* Add(CLayerBitmap& frame, BitmapType type) {
        CRef<Bitmap> layer(frame.GetLayerByType(BITMAP_PICTURE_TYPES)->CopyAsType(type));
        if (frame.AddLayer(layer.Get()) < 0) return nullptr;
        m_added.emplace_back(&frame, layer.Get());
        return layer.Detach();
    }

private:
    std::vector<std::pair<CLayerBitmap*, Bitmap*>> m_added;
};

/// Runs a step of a parser; what it throws becomes the result, and the step's answer null, false or failed.
template <class Step> auto C2DIo::Guard(Step step) -> decltype(step()) {
    try {
        return step();
    } catch (const std::exception& failure) {
        SetIoErrorFrom(*this, failure);
    }
    return {};
}

IoBitmapResult C2DIo::Reported(IoBitmapResult result) {
    if (result == IO_BITMAP_FAILED) ReportIoError(nullptr, 0);
    return result;
}

CFileParser* C2DIo::InitParser() {
    while (!CFileIo::InitParser() && CFileIo::GetParser() == FILE_BY_NOBODY) {
        if (!CanTryAnotherParser()) return nullptr;
        TryNextParser();
    }
    if (!m_parser) {
        m_parser = CreateImageParser(*this);
        if (!m_parser) return nullptr;
        LoadIoParameters(IsLoading(), GetCustomData(), GetClass());
    }
    SetIoError(IO_SUCCESS);
    return m_parser.get();
}

IoShowDialog C2DIo::MustShowDialog(CFrameBitmap* frames) {
    if (IsFlagSet(FILE_PARSER_SHOW_DIALOG)) return IO_DIALOG_AVAILABLE;
    const IoShowDialog wish = GetParser()->MustShowDialog(frames);
    if (wish == IO_DIALOG_REQUIRED && !IsFlagSet(FILE_PARSER_DEFAULT_OPTIONS)) return wish;
    if (IsSilentMode()) return IO_NO_DIALOG;
    if (IsLoading()) return wish;
    uint32_t formerClass = 0;
    if (frames) frames->GetCustomData().GetUInt(ATTRIBUTE_FILE_CLASS, formerClass);
    return formerClass == GetClass() ? wish : IO_DIALOG_AVAILABLE;
}

IoBitmapResult C2DIo::OpenForReading() {
    if (!fileExists(GetCompleteName())) return SetIoError(IO_CANNOT_OPEN), IO_BITMAP_FAILED;
    if (!InitParser()) return IO_BITMAP_FAILED;
    m_file = CFileStamp(GetCompleteName());
    const IoShowDialog dialog = MustShowDialog(nullptr);
    if (dialog == IO_DIALOG_REQUIRED && IsSilentMode()) return SetIoError(IO_WRONG_OPTIONS), IO_BITMAP_FAILED;
    if (dialog != IO_NO_DIALOG && !GetParser()->LoadOptionsDialog()) return IO_BITMAP_STOPPED;
    const IoBitmapResult result = Guard([&] { return GetParser()->PrepareReading(GetCompleteName()); });
    if (dialog != IO_NO_DIALOG && result == IO_BITMAP_READY) SaveIoParameters(true, GetCustomData(), GetClass());
    return result;
}

void C2DIo::SetNeededBitmapSize(int width, int height) {
    m_neededSize = {width, height};
    if (m_parser) GetParser()->SetNeededBitmapSize(width, height);
}

void C2DIo::SetBackgroundColor(uint32_t color) {
    if (m_parser) GetParser()->SetBackgroundColor(color);
}

CLayerBitmap* C2DIo::Read(int frame) {
    while (m_parser) {
        if (CLayerBitmap* image = Guard([&] { return GetParser()->Read(GetCompleteName(), frame); })) {
            image->SetFilename(CFileNameSpec(GetCompleteName(), GetClass()));
            if (m_file) image->NoteFile(*m_file);
            image->GetCustomData().SetUInt(ATTRIBUTE_ALPHA, image->GetTransparency() ? kHasTransparency : 0);
            return image;
        }
        const IO_FILE_RESULT failure = GetIoError();
        const CString failureText = GetIoErrorTxt();
        if (failure == IO_CANCELLED || !CanTryAnotherParser()) break;
        TryNextParser();
        if (OpenForReading() != IO_BITMAP_READY) {
            // The extension's other formats may be for writing only; that is not why the file was not read.
            if (!m_parser) failure == IO_CUSTOM_TEXT ? SetIoError(failureText) : SetIoError(failure);
            break;
        }
        if (m_neededSize != CSize(-1, -1)) GetParser()->SetNeededBitmapSize(m_neededSize.cx, m_neededSize.cy);
    }
    ReportIoError(nullptr, 0);
    return nullptr;
}

IoBitmapResult C2DIo::PrepareSaving(CLayerBitmap& image, int count) {
    CBorrowedFrame frames(image);
    return PrepareSaving(frames, count);
}

IoBitmapResult C2DIo::PrepareSaving(CFrameBitmap& frames, int count) {
    m_imageCount = count;
    return Reported(OpenForSaving(frames));
}

IoBitmapResult C2DIo::OpenForSaving(CFrameBitmap& frames) {
    if (!InitParser()) return IO_BITMAP_FAILED;
    const IoShowDialog dialog = MustShowDialog(&frames);
    if (dialog == IO_DIALOG_REQUIRED && IsSilentMode()) return SetIoError(IO_WRONG_OPTIONS), IO_BITMAP_FAILED;
    if (dialog != IO_NO_DIALOG && !SaveOptionsDialog(&frames, m_imageCount)) return IO_BITMAP_STOPPED;
    SetParserParametersToBitmap(&frames, dialog);

    if (GetNameWithoutExt().IsEmpty()) {
        CFileNameSpec chosen(fileGetCurrentDirectory(), GetClass());
        if (IsSilentMode() || !GetUserInterface().ChooseSaveFile(chosen, GetKindOf(), GetParent(), GetClass()))
            return IO_BITMAP_STOPPED;
        const unsigned preparedClass = GetClass();
        SetNewFileName(chosen);
        if (GetClass() != preparedClass) return OpenForSaving(frames); // the parser at hand writes another format
    }
    const IoBitmapResult result =
        Guard([&] { return GetParser()->PrepareSaving(GetCompleteName(), frames, m_imageCount); });
    if (dialog != IO_NO_DIALOG && result == IO_BITMAP_READY) SaveIoParameters(false, GetCustomData(), GetClass());
    return result;
}

bool C2DIo::SaveOptionsDialog(CFrameBitmap* frames, int count) {
    constexpr uint32_t kOffered = "2DOF"_4cc; // gone when a dialog has replaced the record
    const CCustomData own = frames && !frames->IsEmpty() ? frames->GetFrame(0)->GetCustomData() : CCustomData();
    CCustomData attributes;
    GetBitmapData(attributes);
    attributes.Copy(own, CCustomData::overwritePresent);
    attributes.SetBool(kOffered, true);
    SetBitmapData(attributes);
    const bool accepted = GetParser()->SaveOptionsDialog(frames, count);

    // A dialog leaves only its own settings. Where there is none, this picture's comment, profiles and Exif data must
    // not be stored with the options: from there they would reach other pictures.
    CCustomData answered;
    GetBitmapData(answered);
    if (answered.HasData(kOffered)) {
        answered.RemoveCustom(kOffered);
        for (uint32_t i = 0, kind; i < own.GetIDCount(); i++)
            if (const uint32_t id = own.GetIDByIndex(i, kind); HaveSameValue(own, answered, id))
                answered.RemoveCustom(id);
        SetBitmapData(answered);
    }
    return accepted;
}

void C2DIo::SetParserParametersToBitmap(CFrameBitmap* frames, IoShowDialog shown) {
    if (!frames || frames->IsEmpty()) return;
    CCustomData attributes;
    GetBitmapData(attributes);
    const bool overwrite = shown != IO_NO_DIALOG || IsFlagSet(FILE_PARSER_DEFAULT_OPTIONS);
    frames->GetFrame(0)->GetCustomData().Copy(attributes,
                                              overwrite ? CCustomData::overwritePresent : CCustomData::keepPresent);
}

/// What the file will lack, one thing a line.
CString C2DIo::ListLosses(const CFrameBitmap& frames) const {
    const uint32_t storable = GetParser()->GetStorableLayers();
    const PictureLimits limits = GetParser()->GetLimits();
    std::vector<CString> losses;
    const auto add = [&](const CString& loss) {
        if (std::ranges::find(losses, loss) == losses.end()) losses.push_back(loss);
    };
    for (const CLayerBitmap* frame : frames) {
        if (!(storable & BITMAP_ALPHA) && IsTransparent(*frame, false))
            add(LoadStringW(ImageIoText::kTransparency));
        else if (!limits.halfTransparency && IsTransparent(*frame, true))
            add(LoadStringW(ImageIoText::kHalfTransparency));
        for (const Bitmap* layer : *frame)
            if (CString name; !(layer->GetType() & (storable | BITMAP_ALPHA))) layer->GetTypeName(name), add(name);
        if (GetUIntOr(frame->GetCustomData(), ATTRIBUTE_DEPTH, 8) > 8) add(LoadStringW(ImageIoText::kFineColors));
        if (GetUIntOr(frame->GetCustomData(), ATTRIBUTE_COLORSPACE, 0) == kInkColorspace &&
            !frame->GetLayerByType(BITMAP_CMYK))
            add(LoadStringW(ImageIoText::kInks));
        const CSize size(frame->GetWidth(), frame->GetHeight()), stored = limits.GetStoredSize(size);
        if (stored != size) add(FormatString(ImageIoText::kOtherSize, stored.cx, stored.cy));
        for (const unsigned text : ListLostData(*frame, limits.data)) add(LoadStringW(text));
        if (!limits.orientation && GetClass() != GetUIntOr(frame->GetCustomData(), ATTRIBUTE_FILE_CLASS, 0) &&
            GetUIntOr(frame->GetCustomData(), ATTRIBUTE_ORIENTATION, 0) > 1)
            add(LoadStringW(ImageIoText::kOrientation));
    }
    if (m_imageCount == 1 && frames.GetFrameNbr() == 1 && frames.GetFrame(0)->GetFileFrameNbr() > 1)
        add(FormatString(ImageIoText::kOtherImages, frames.GetFrame(0)->GetFileFrameNbr() - 1));
    CString text;
    for (const CString& loss : losses) text += L"- " + loss + L"\n";
    return text;
}

bool C2DIo::AgreesToLosses(const CFrameBitmap& frames, bool converts) const {
    if (IsSilentMode()) return true;
    CString losses = ListLosses(frames);
    if (losses.IsEmpty() && !converts) return true;
    if (converts && !losses.IsEmpty()) losses += L"- " + LoadStringW(ImageIoText::kForeignColors) + L"\n";
    const CString question = losses.IsEmpty() ? LoadStringW(ImageIoText::kAskConversion)
                                              : FormatString(ImageIoText::kAskLosses, GetName(), losses);
    return CMessageBox(question, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

bool C2DIo::PrepareBitmapToSave(CFrameBitmap& frames, CConvertedLayers& converted) {
    bool losesColors = false;
    for (CLayerBitmap* frame : frames) {
        int convertTo = 0, neededLayers = 0;
        const BitmapExport verdict = GetParser()->CheckBitmap(*frame, convertTo, neededLayers);
        if (verdict == EXPORT_UNCHANGED) continue;
        if (verdict == EXPORT_IMPOSSIBLE || !frame->HasNeededLayers(neededLayers) ||
            !frame->GetLayerByType(BITMAP_PICTURE_TYPES) || CLayerBitmap::NeededLayerNbr(convertTo) != 1)
            return false;
        const Bitmap* layer = converted.Add(*frame, BitmapType(convertTo & BITMAP_PICTURE_TYPES));
        if (!layer) return false;
        losesColors = losesColors || layer->GetType() == BITMAP_CMYK || // of which a file may hold one ink
                      HaveOtherColors(*layer, *frame->GetLayerByType(BITMAP_PICTURE_TYPES));
    }
    if (AgreesToLosses(frames, losesColors)) return true;
    SetIoError(IO_CANCELLED);
    return false;
}

bool C2DIo::WriteFrames(CFrameBitmap& frames, int firstIndex) {
    if (HoldsSeveralImages()) return GetParser()->Save(GetCompleteName(), frames, firstIndex);
    for (int i = 0; i < frames.GetFrameNbr(); i++) {
        if (m_imageCount > 1) UpdateName(firstIndex + i);
        if (!GetParser()->Save(GetCompleteName(), *frames.GetFrame(i), firstIndex + i)) return false;
    }
    return true;
}

bool C2DIo::Save(CLayerBitmap& image, int firstIndex) {
    CBorrowedFrame frames(image);
    return Save(frames, firstIndex);
}

bool C2DIo::Save(CFrameBitmap& frames, int firstIndex) {
    if (!m_parser) return false;
    const auto hasChanged = [&](const CString& path) {
        return std::ranges::any_of(frames, [&](const CLayerBitmap* frame) { return frame->HasFileChanged(path); });
    };
    const bool wasChanged = hasChanged(GetCompleteName()); // then whoever saves knows
    if (wasChanged && !IsSilentMode() &&
        CMessageBox(FormatString(TEXT_CHANGED_MEANWHILE, GetName()), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) !=
            IDYES) {
        SetIoError(IO_CANCELLED);
        return false;
    }
    const CFilesOfOneSave files([&](const CString& path) {
        if (!wasChanged && hasChanged(path)) throw std::runtime_error(ToUtf8(LoadStringW(TEXT_FILE_HAS_CHANGED)));
    });
    CConvertedLayers converted;
    if (!Guard([&] { return PrepareBitmapToSave(frames, converted); })) {
        if (GetIoError() == IO_CANCELLED) return false;
        SetIoError(LoadStringW(ImageIoText::kCannotExport));
        if (!IsSilentMode()) WarningBox(ImageIoText::kSaveFailed, ImageIoText::kCannotExport);
        return false;
    }
    if (frames.IsEmpty()) SetIoError(IO_NOTHING_TO_SAVE);
    if (frames.IsEmpty() || !Guard([&] { return WriteFrames(frames, firstIndex); })) {
        ReportIoError(nullptr, 0);
        return false;
    }
    CLayerBitmap stamp;
    stamp.SetFilename(CFileNameSpec(GetCompleteName(), GetClass()));
    frames.GetCustomData().Copy(stamp.GetCustomData(), CCustomData::overwritePresent);
    for (CLayerBitmap* frame : frames) {
        frame->GetCustomData().Copy(stamp.GetCustomData(), CCustomData::overwritePresent);
        frame->NoteFile(CFileStamp(GetCompleteName()));
    }
    return true;
}

void C2DIo::UpdateName(int number) {
    CString name, digits;
    GetFileInfo().GetDigitInfo(name, digits, false);
    SetNewFileName(CFileNameSpec(GetPath() + name + FormatString(L"%04d", number) + GetExtension(), GetClass()));
}

CString C2DIo::GetParametersInfo(const CCustomData& options, unsigned classCode, bool loading) {
    C2DIo io(classCode, FILE_PARSER_DEFAULT_OPTIONS | (loading ? FILE_PARSER_LOADING : 0u));
    if (!io.InitParser()) return {};
    io.GetCustomData() = options;
    return io.GetParser()->GetParametersInfo();
}

bool C2DIo::ShowDialog(unsigned classCode, bool loading, int count, CFrameBitmap* frames, CCustomData* options,
                       CWnd* parent) {
    if (CFileExt format; !fileGetExtensionInfo(classCode, format)) return false;
    C2DIo io(classCode,
             FILE_PARSER_SILENT | (loading ? FILE_PARSER_LOADING : 0u) | (options ? FILE_PARSER_DEFAULT_OPTIONS : 0u),
             parent);
    if (!io.InitParser()) return false;
    if (options) io.GetCustomData() = *options;
    const bool accepted = loading ? io.GetParser()->LoadOptionsDialog() : io.SaveOptionsDialog(frames, count);
    if (options) *options = io.GetCustomData();
    return accepted;
}
