#pragma once

#include "bitmapzor/dialogs/files/ColorControls.h"
#include "zortools/foundation/graphics/Rect.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

/// The size of all frames of an animation or a movie, and how pictures of another size are brought to it.
struct FrameSizeControls {
    unsigned widthEdit, heightEdit, proportionsBox, resizeRadio; ///< the radio button for cropping follows
    ColorControls background;

    CSize original{}; ///< of the first picture; empty without one
    unsigned width = 720, height = 576;
    bool keepProportions = true;
    unsigned keepSize = 0;

    void Build(CDialogBuilder& b) const;
    void InitData(const CCustomData& options, CSize firstPicture);
    void ExchangeData(CDefaultDlg& dialog);
    /// Lets one side follow the other that was edited.
    void KeepProportions(unsigned ctrlId);
    /// All but the size, which is stored in two ways.
    void SaveData(CCustomData& options) const;
};
