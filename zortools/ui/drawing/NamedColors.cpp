/*
 * Turns the colour texts of markup into a COLORREF and back, and leaves the reading of hex digits
 * and names to Qt. ParseColor picks one of three forms by the characters it finds, and each setter
 * stores 0, which is black, for text that it rejects. The two getters work from the stored number
 * alone, so the text that was parsed is not kept.
 */
#include "zortools/ui/drawing/NamedColors.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <cwchar>

namespace {

// Qt knows their values.
// clang-format off
constexpr const char* kNames[] = {
    "AliceBlue", "AntiqueWhite", "Aqua", "Aquamarine", "Azure", "Beige", "Bisque", "Black", "BlanchedAlmond", "Blue",
    "BlueViolet", "Brown", "Burlywood", "CadetBlue", "Chartreuse", "Chocolate", "Coral", "CornflowerBlue", "Cornsilk",
    "Crimson", "Cyan", "DarkBlue", "DarkCyan", "DarkGoldenRod", "DarkGray", "DarkGreen", "DarkKhaki", "DarkMagenta",
    "DarkOliveGreen", "DarkOrange", "DarkOrchid", "DarkRed", "DarkSalmon", "DarkSeaGreen", "DarkSlateBlue",
    "DarkSlateGray", "DarkTurquoise", "DarkViolet", "DeepPink", "DeepSkyBlue", "DimGray", "DodgerBlue", "FireBrick",
    "FloralWhite", "ForestGreen", "Fuchsia", "Gainsboro", "GhostWhite", "Gold", "GoldenRod", "Gray", "Green",
    "GreenYellow", "HoneyDew", "HotPink", "IndianRed", "Indigo", "Ivory", "Khaki", "Lavender", "LavenderBlush",
    "Lawngreen", "LemonChiffon", "LightBlue", "LightCoral", "LightCyan", "LightGoldenRodYellow", "LightGreen",
    "LightGrey", "LightPink", "LightSalmon", "LightSeaGreen", "LightSkyBlue", "LightSlateGray", "LightSteelBlue",
    "LightYellow", "Lime", "LimeGreen", "Linen", "Magenta", "Maroon", "MediumAquamarine", "MediumBlue",
    "MediumOrchid", "MediumPurple", "MediumSeaGreen", "MediumSlateBlue", "MediumSpringGreen", "MediumTurquoise",
    "MediumVioletRed", "MidnightBlue", "MintCream", "MistyRose", "Moccasin", "NavajoWhite", "Navy", "OldLace",
    "Olive", "OliveDrab", "Orange", "OrangeRed", "Orchid", "PaleGoldenRod", "PaleGreen", "PaleTurquoise",
    "PaleVioletRed", "PapayaWhip", "PeachPuff", "Peru", "Pink", "Plum", "PowderBlue", "Purple", "Red", "RosyBrown",
    "RoyalBlue", "SaddleBrown", "Salmon", "SandyBrown", "SeaGreen", "SeaShell", "Sienna", "Silver", "SkyBlue",
    "SlateBlue", "SlateGray", "Snow", "SpringGreen", "SteelBlue", "Tan", "Teal", "Thistle", "Tomato", "Turquoise",
    "Violet", "Wheat", "White", "WhiteSmoke", "Yellow", "YellowGreen"
};
// clang-format on

}

// A comma decides first, then a '#' anywhere, and the rest is taken for a name. For "255,0,128"
// the commas are at 3 and 5, so the numbers are read from 0, 4 and 6. A missing third number
// counts as 0.
void CXNamedColors::ParseColor(const CString& text) {
    const int firstComma = text.Find(L',');
    if (firstComma < 0) return text.Find(L'#') >= 0 ? SetHexString(text) : SetColorName(text);
    const int secondComma = text.Find(L',', firstComma + 1);
    // wcstol skips leading blanks and stops at the first character that is no digit, so each
    // number ends at its comma without being cut out. The cast keeps the low eight bits: 300
    // becomes 44.
    const auto byteAt = [&](int at) { return static_cast<uint8_t>(std::wcstol(text.GetString() + at, nullptr, 10)); };
    m_color = RGB(byteAt(0), byteAt(firstComma + 1), secondComma < 0 ? 0 : byteAt(secondComma + 1));
}

void CXNamedColors::SetHexString(const CString& text) {
    // Qt would also read forms such as "#F08" or one with alpha; the length admits "#RRGGBB"
    // alone. A blank before the '#' is enough to give black.
    m_color = text.GetLength() == 7 && text[0] == L'#' ? ToColorRef(QColor::fromString(ToQString(text))) : 0;
}

void CXNamedColors::SetColorName(const CString& name) {
    // The list is the gate, because Qt accepts more than these names, "transparent" among them.
    // Spelling counts: "LightGrey" is listed, "LightGray" is not and gives black.
    const auto matches = [&](const char* known) { return name.CompareNoCase(FromUtf8(known)) == 0; };
    m_color = std::ranges::any_of(kNames, matches) ? ToColorRef(QColor::fromString(ToQString(name))) : 0;
}

CString CXNamedColors::GetHexString() const { return FromQString(ToQColor(m_color).name().toUpper()); }

CString CXNamedColors::GetColorName() const {
    // Some colours have two names, and the earlier one wins: Aqua before Cyan, Fuchsia before
    // Magenta.
    for (const char* name : kNames)
        if (ToColorRef(QColor::fromString(name)) == m_color) return FromUtf8(name);
    return L"Black";
}
