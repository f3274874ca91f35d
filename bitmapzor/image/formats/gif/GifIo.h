#pragma once

#include "bitmapzor/image/formats/magick/MagickParser.h"

/// Adds to ImageMagick's GIF the dialogs, and the fitting of an animation's frames to one size and to their palettes.
class gifIO : public CMagickParser {
public:
    using CMagickParser::CMagickParser;
    using CMagickParser::Save;

    CString GetParametersInfo() override;
    bool SaveOptionsDialog(CFrameBitmap* frames, int count) override;
    BitmapExport CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) override;
    IoBitmapResult PrepareSaving(const CString& path, CFrameBitmap& frames, int count) override;
    bool Save(const CString& path, CFrameBitmap& frames, int index) override;

    /// Leaves a frame with a palette layer of the animation's size and, if it is to be transparent, a mask of its
    /// background colour. False when the options allow no such frame.
    bool PrepareBitmap(CLayerBitmap* frame);
};
