#pragma once

#include "zortools/foundation/graphics/RGBColor.h"

/// A colour as markup writes it: "255,0,128", "#FF0080" or the name of a web colour. What cannot be read is black.
class CXNamedColors {
public:
    CXNamedColors() = default;
    explicit CXNamedColors(const CString& text) { ParseColor(text); }
    virtual ~CXNamedColors() = default;

    void ParseColor(const CString& text);
    void SetHexString(const CString& text);
    /// Letter case doesn't count.
    void SetColorName(const CString& name);
    void SetColor(COLORREF color) { m_color = color; }

    COLORREF GetColor() const { return m_color; }
    CString GetHexString() const;
    /// The first in the alphabet; "Black" when it has none.
    CString GetColorName() const;

private:
    COLORREF m_color = 0;
};
