#pragma once

#include <cstdint>

class CDefaultDlg;
class CDialogBuilder;

/// A colour: a swatch that opens the desktop's colour dialog, and a button that picks it on the screen.
struct ColorControls {
    unsigned swatch, picker;
    uint32_t color = 0;

    void Build(CDialogBuilder& b) const;
    /// Acts on a click of one of the two; false when the user thought better of it. True for other controls.
    bool OnCommand(CDefaultDlg& dialog, unsigned ctrlId);
    void Show(CDefaultDlg& dialog) const;
};
