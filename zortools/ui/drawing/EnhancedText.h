#pragma once

#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QFont>

// The markup of help texts, tips and captions: <b> bold, <a> underlined, <e> red for errors, <i> blue, <k> dark red for
// keys, each ended by its "</...>", and <br>. Colours nest, fonts don't. Anything else is text; see `EscapeMarkup`.

enum EnhancedTextFlags : unsigned {
    TEXT_MNEMONIC = 0x1,      ///< "&" underlines the next character
    TEXT_MULTILINE = 0x2,     ///< wraps at the width, and breaks at <br> and line feeds
    TEXT_MEASURE = 0x4,       ///< draws nothing
    TEXT_NO_TABS = 0x8,       ///< a tab is a blank
    TEXT_NO_WORDBREAK = 0x10, ///< `GetTextLength` breaks only where the text does
    TEXT_RAW = 0x400,         ///< `GetTextLength` measures the tags too
    TEXT_BREAK_WORDS = 0x800, ///< wraps, and breaks a word that is wider than the width
};

enum FontStyle : unsigned { FONT_BOLD = 0x1, FONT_UNDERLINE = 0x4 };

/// The desktop's font.
QFont GetNormalFont();
QFont GetBoldFont();
/// Without a face, in that of the desktop.
QFont GetFont(unsigned points, unsigned style, const CString& face = {});

/// Whether text of this colour stands on a dark ground.
bool IsLightText(const QColor& textColor);
/// A markup's colour, lightened where the text around it is light.
QColor GetReadableColor(const QColor& color, const QColor& textColor);

/// For a `QLabel` with `Qt::RichText`, a tool tip or a `QTextDocument` whose plain text has that colour.
QString EnhancedTextToHtml(const CString& text, const QColor& textColor, unsigned flags = TEXT_MULTILINE);

/// Draws in the colour of the painter's pen and returns the size taken; a null painter only measures. A single line is
/// centred in `height` unless that is −1. A font of the caller's also stands for the bold one.
CSize DrawEnhancedText(CDC* dc, const CString& text, int x, int y, int width, int height, unsigned flags,
                       const QFont* font = nullptr);
/// The size of the text without its tags, all in one font; nothing without a window.
CSize GetTextLength(const CWnd* wnd, const CString& text, int width, unsigned flags, const QFont* font = nullptr);

/// Where on the screen a box with the text and a margin goes: below the anchor, or above it where there is no room.
CRect PositionTextAroundRect(const CString& text, const CRect& anchor, CSize& size, int width, const CSize& margin);
