#pragma once

#include "zortools/foundation/graphics/Rect.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

// Groups of controls that the dialogs of animations and of movies share.

/// A colour: a swatch that opens the desktop's colour dialog, and a button that picks it on the screen.
struct ColorControls {
    unsigned swatch, picker;
    uint32_t color = 0;

    void Build(CDialogBuilder& b) const;
    /// Acts on a click of one of the two; false when the user thought better of it. True for other controls.
    bool OnCommand(CDefaultDlg& dialog, unsigned ctrlId);
    void Show(CDefaultDlg& dialog) const;
};

/// The size of all frames, and how pictures of another size are brought to it.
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
