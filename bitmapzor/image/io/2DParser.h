#pragma once

#include "bitmapzor/image/layers/FrameBitmap.h"
#include "zortools/foundation/io/FileParser.h"

#include <exception>

enum IoBitmapResult {
    IO_BITMAP_FAILED = 0, ///< the result of the front end says why
    IO_BITMAP_READY = 1,
    IO_BITMAP_STOPPED = 2, ///< the user cancelled a dialog
};

enum BitmapExport { EXPORT_UNCHANGED = 1, EXPORT_CONVERTED = 2, EXPORT_IMPOSSIBLE = 3 };

/// The record in a format's options that carries attributes between an image and the writer's dialog.
constexpr uint32_t kBitmapParameters = "2DBP"_4cc;

/// What a file may hold beside the pixels.
enum PictureData : unsigned {
    DATA_EXIF = 1,
    DATA_IPTC = 2,
    DATA_XMP = 4,
    DATA_COMMENT = 8,
    DATA_COLOR_PROFILE = 16,
};

/// What a format holds of every picture. A colour type other than none is the one that pictures are converted to, and
/// a size other than 0 by 0 the one they are brought to.
struct PictureLimits {
    BitmapType colors = BITMAP_NONE;
    CSize size{};
    CSize largest{}; ///< of larger pictures, which are made smaller; 0 where there is no limit
    bool halfTransparency = true;
    bool orientation = false; ///< which photographs have that were taken on the side
    unsigned data = 0;        ///< a mask of PictureData

    CSize GetStoredSize(CSize picture) const;
};

/// Base of the readers and writers of pictures, those of plug-ins included; `C2DIo` calls them. They state a failure
/// with `SetIoError` of the front end.
class C2DParser : public CFileParser {
public:
    using CFileParser::CFileParser;

    /// `frames` is null when loading.
    virtual IoShowDialog MustShowDialog(CFrameBitmap* /*frames*/) { return CFileParser::MustShowDialog(); }
    /// The options in words, one a line.
    virtual CString GetParametersInfo();

    /// The two dialogs return false when the user cancels.
    virtual bool LoadOptionsDialog() { return true; }
    virtual IoBitmapResult PrepareReading(const CString& /*path*/) { return IO_BITMAP_READY; }
    /// A new image of that frame or page, counted from 0; null on failure.
    virtual CLayerBitmap* Read(const CString& /*path*/, int /*frame*/) { return nullptr; }
    /// For formats that have no size or background of their own, or are read faster when smaller.
    virtual void SetNeededBitmapSize(int /*width*/, int /*height*/) {}
    virtual void SetBackgroundColor(uint32_t /*color*/) {}

    virtual bool SaveOptionsDialog(CFrameBitmap* /*frames*/, int /*count*/) { return true; }
    /// Says, in masks for `HasNeededLayers`, which layer is written and which ones must be there before a conversion.
    virtual BitmapExport CheckBitmap(CLayerBitmap& /*image*/, int& /*convertTo*/, int& /*neededLayers*/) {
        return EXPORT_IMPOSSIBLE;
    }
    /// The types of layers that a file can hold; the user hears of what it leaves out.
    virtual uint32_t GetStorableLayers() const { return BITMAP_ALL_TYPES; }
    virtual PictureLimits GetLimits() const { return {}; }
    virtual IoBitmapResult PrepareSaving(const CString& /*path*/, CFrameBitmap& /*frames*/, int /*count*/) {
        return IO_BITMAP_READY;
    }
    /// `index`: the number of the first of these frames in the whole sequence.
    virtual bool Save(const CString& path, CFrameBitmap& frames, int index);
    bool Save(const CString& path, CLayerBitmap& image, int index);

protected:
    /// Shows one of the dialogs of ImageOptions.h on the format's options.
    bool ShowOptionsDialog(unsigned dialogId, CFrameBitmap* frames);
    CCustomData GetBitmapData() const;

    int m_imageCount = 0; ///< for writers that keep the count of `PrepareSaving`
};

/// Makes what a parser has thrown the front end's result.
void SetIoErrorFrom(CFileIo& io, const std::exception& failure);

/// A list of one frame that stays its owner's.
class CBorrowedFrame : public CFrameBitmap {
public:
    explicit CBorrowedFrame(CLayerBitmap& image) : CFrameBitmap(&image) {}
    ~CBorrowedFrame() override { DetachAll(); }
};
