#pragma once

#include "bitmapzor/image/io/2DParser.h"
#include "zortools/foundation/files/FileStamp.h"

/// The one door for files of pictures; an object serves one reading or one saving, on any thread. `InitBitmapZor` comes
/// first. Failures are kept as its result, and told to the user unless it is silent.
///
///     C2DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING);
///     if (io.PrepareReading() == IO_BITMAP_READY) image = io.Read(0);
class C2DIo : public CFileIo {
public:
    using CFileIo::CFileIo;

    /// Chooses the parser, and asks for its options if need be.
    IoBitmapResult PrepareReading() { return Reported(OpenForReading()); }
    /// These two follow `PrepareReading`; −1 by −1 asks for no size.
    void SetNeededBitmapSize(int width, int height);
    void SetBackgroundColor(uint32_t color);
    /// A new image that knows its file; null when none of the extension's parsers can read that frame.
    CLayerBitmap* Read(int frame);

    /// Chooses the parser, asks for its options and, when the name is only an extension, for a file name. `count`: how
    /// many images will be saved in all. The options that belong to an image become attributes of the first frame.
    IoBitmapResult PrepareSaving(CFrameBitmap& frames, int count);
    IoBitmapResult PrepareSaving(CLayerBitmap& image, int count);
    /// Where a file holds one image and several were announced, the files are numbered from `firstIndex` on. The frames
    /// then know their file. Unless silent, the user is asked before anything of them is lost, and before what another
    /// program has saved meanwhile is replaced.
    bool Save(CFrameBitmap& frames, int firstIndex);
    bool Save(CLayerBitmap& image, int firstIndex);
    /// Whether one file of this format takes all frames.
    bool HoldsSeveralImages() const { return GetKindOf() & (FILE_ANIMATION | FILE_VIDEO); }
    /// The count of `PrepareSaving`.
    int GetFrameNbr() const { return m_imageCount; }

    C2DParser* GetParser() const { return static_cast<C2DParser*>(m_parser.get()); }
    /// The record `kBitmapParameters` of the options.
    void GetBitmapData(CCustomData& attributes) const { GetCustomData().GetCustomData(kBitmapParameters, attributes); }
    void SetBitmapData(const CCustomData& attributes) { GetCustomData().SetCustomData(kBitmapParameters, attributes); }

    /// A format's options in words; empty when it has no parser.
    static CString GetParametersInfo(const CCustomData& options, unsigned classCode, bool loading);
    /// Shows a format's dialog, on `options` or else on the stored ones; false without a parser, and on cancel.
    static bool ShowDialog(unsigned classCode, bool loading, int count, CFrameBitmap* frames, CCustomData* options,
                           CWnd* parent);

protected:
    CFileParser* InitParser() override;
    IoShowDialog MustShowDialog(CFrameBitmap* frames);
    bool SaveOptionsDialog(CFrameBitmap* frames, int count);
    void SetParserParametersToBitmap(CFrameBitmap* frames, IoShowDialog shown);
    void UpdateName(int number);

private:
    class CConvertedLayers;

    IoBitmapResult OpenForReading();
    IoBitmapResult OpenForSaving(CFrameBitmap& frames);
    bool PrepareBitmapToSave(CFrameBitmap& frames, CConvertedLayers& converted);
    CString ListLosses(const CFrameBitmap& frames) const;
    bool AgreesToLosses(const CFrameBitmap& frames, bool converts) const;
    bool WriteFrames(CFrameBitmap& frames, int firstIndex);
    template <class Step> auto Guard(Step step) -> decltype(step());
    IoBitmapResult Reported(IoBitmapResult result);

    CSize m_neededSize{-1, -1};
    std::optional<CFileStamp> m_file; // as it was when the reading began
    int m_imageCount = 0;
};
