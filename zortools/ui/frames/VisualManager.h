#pragma once

#include "zortools/ui/drawing/QtGraphics.h"

#include <QPalette>

/// The look of what frames paint themselves, taken from the desktop's style and palette. Menus, toolbars, status bars
/// and sliders are the style's alone.
class CCustomVisualManager {
public:
    static COLORREF GetThemeColor(QPalette::ColorRole role);
    /// The ground of a band's or a panel's caption.
    static void FillReBarPane(CDC* dc, const QWidget& pane, const CRect& rect);
    /// A splitter's bar with its grip.
    static void OnFillSplitterBackground(CDC* dc, const QWidget& bar, const CRect& rect);
};
