/*
 * Checks text markup, bitmap and region drawing, colour parsing and screen placement by looking at
 * results: document formats, measured sizes, single pixels and corrected coordinates. Markup is
 * turned into HTML and loaded into a QTextDocument, which then tells what a reader would see.
 * Drawing goes to small in-memory images, so exact pixels can be read back. The screen tests work
 * relative to the rectangle of the actual screen, and picking a colour needs a window that is
 * really shown.
 */
#include "zortools/ui/drawing/Drawing.h"

#include "tests/windows/Driver.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/ui/drawing/EnhancedText.h"
#include "zortools/ui/drawing/NamedColors.h"
#include "zortools/ui/drawing/Screens.h"

#include <QPainter>
#include <QTextCursor>
#include <QTextDocument>
#include <QTimer>
#include <gtest/gtest.h>

namespace {

// Renders the markup and returns the format at the first match of the word, so a word must not
// occur earlier inside another one. Mnemonics are on, which turns "&x" into an underlined x.
QTextCharFormat FormatOf(const CString& markup, const QString& word, QColor textColor = Qt::black) {
    QTextDocument document;
    document.setHtml(EnhancedTextToHtml(markup, textColor, TEXT_MNEMONIC));
    const QTextCursor found = document.find(word);
    EXPECT_FALSE(found.isNull()) << word.toStdString();
    return found.charFormat();
}

TEST(EnhancedText, ShowsAllButItsOwnTags) {
    // Unmatched closing tags vanish, while tags it does not know, including the capital <B>, stay
    // as text. <br> breaks lines only with TEXT_MULTILINE, and spaces at the start of a line are
    // dropped there. Escaped text comes out exactly as it went in.
    const struct {
        CString markup;
        unsigned flags;
        const char* shown;
    } cases[] = {
        {L"</i></b>a <B>b<u>  <img src=x>", 0, "a <B>b<u>  <img src=x>"},
        {L"a<br>b", 0, "a<br>b"},
        {L" a<br> b\nc", TEXT_MULTILINE, "a\nb\nc"},
        {L"&Save && go", TEXT_MNEMONIC, "Save & go"},
        {L"&Save", 0, "&Save"},
        {EscapeMarkup(L"<b>R&D&lt;.obj"), 0, "<b>R&D&lt;.obj"},
    };
    for (const auto& c : cases) {
        QTextDocument document;
        document.setHtml(EnhancedTextToHtml(c.markup, Qt::black, c.flags));
        EXPECT_EQ(document.toPlainText().toStdString(), c.shown);
    }
}

TEST(EnhancedText, ColoursNestAndFontsDoNot) {
    // A closing tag ends the latest colour whatever its letter: </e> drops the colour of <i> and
    // returns to that of <e>, and </k> then leaves none.
    const CString colours = L"<e>one<i>two</e>three</k>four";
    EXPECT_EQ(FormatOf(colours, "two").foreground().color(), QColor(40, 40, 255));
    EXPECT_EQ(FormatOf(colours, "three").foreground().color(), QColor(255, 40, 40));
    EXPECT_FALSE(FormatOf(colours, "four").hasProperty(QTextFormat::ForegroundBrush));
    // White text implies a dark background, so the same colour has to come out lighter.
    EXPECT_GT(qGray(FormatOf(colours, "two", Qt::white).foreground().color().rgb()), 128);

    // A new font tag replaces the current one: <a> ends the bold, and </a> goes back to normal
    // instead of bold.
    const CString fonts = L"<b>one<a>two</a>three &x";
    EXPECT_EQ(FormatOf(fonts, "one").fontWeight(), QFont::Bold);
    EXPECT_TRUE(FormatOf(fonts, "two").fontUnderline());
    EXPECT_EQ(FormatOf(fonts, "three").fontWeight(), QFont::Normal);
    EXPECT_TRUE(FormatOf(fonts, "x").fontUnderline());
}

TEST(EnhancedText, MeasuresLinesAndWords) {
    const auto measure = [](const CString& text, unsigned flags, const QFont* font = nullptr) {
        // Without a painter nothing is drawn and only the size is returned. The width of 40 is
        // less than the long word needs.
        return DrawEnhancedText(nullptr, text, 0, 0, 40, -1, flags, font);
    };
    const CSize word = measure(L"simplification", 0);
    const QFont font = GetNormalFont();
    EXPECT_EQ(measure(L"", 0), CSize());
    EXPECT_EQ(measure(L"<b></b>", 0).cx, 0);
    EXPECT_GT(measure(L"<b>simplification", 0).cx, word.cx);
    // A font passed in is used as it is, so the bold tag no longer widens the text.
    EXPECT_EQ(measure(L"<b>simplification", 0, &font), word);
    // Wrapping happens between words: the box is as wide as the longest word and two lines high.
    // Only TEXT_BREAK_WORDS may split the word to stay within 40.
    EXPECT_EQ(measure(L"simplification a", TEXT_MULTILINE), CSize(word.cx, 2 * word.cy));
    EXPECT_LE(measure(L"simplification", TEXT_BREAK_WORDS).cx, 40);

    const QWidget window;
    EXPECT_NEAR(GetTextLength(&window, L"<b>simplification</b>", 0, 0).cx, word.cx, 2);
    // TEXT_RAW measures the tags as ordinary characters.
    EXPECT_GT(GetTextLength(&window, L"<b>simplification</b>", 0, TEXT_RAW).cx, word.cx + 10);
}

TEST(EnhancedText, BoxStaysOnTheScreen) {
    const CRect screen = GetScreenRect({});
    CSize size;
    const CRect below = PositionTextAroundRect(L"tip", {200, 200, 300, 220}, size, 100, {3, 3});
    // The box ends at the rectangle's right edge, 300, and starts at its bottom, 220. The margin
    // of 3 on both sides adds 6 to each dimension, hence 294 - cx and 226 + cy.
    EXPECT_EQ(below, CRect(294 - size.cx, 220, 300, 226 + size.cy));
    const CRect corner(0, screen.bottom - 20, 10, screen.bottom);
    // Below this rectangle the screen ends, so the box goes above it and its bottom meets the top
    // of the rectangle.
    const CRect box = PositionTextAroundRect(L"tip", corner, size, 100, {3, 3});
    EXPECT_EQ(CPoint(box.left, box.bottom), CPoint(5, corner.top));
}

TEST(Drawing, BlendsAndLeavesTheKeyOut) {
    QImage source(2, 1, QImage::Format_RGB32);
    source.setPixelColor(0, 0, Qt::white);
    source.setPixelColor(1, 0, Qt::red);
    // Red is the key colour. Unless withoutKey is set, it is left out and the black target shows
    // through as 0. Half opacity turns 255 into about 127.
    const struct {
        float opacity;
        bool withoutKey;
        int whiteBecomes, keyBecomes; // in red, on black
    } cases[] = {{1, false, 255, 0}, {1, true, 255, 255}, {0.5f, false, 127, 0}, {0.5f, true, 127, 127}};
    for (const auto& c : cases) {
        QImage target(4, 2, QImage::Format_RGB32);
        target.fill(Qt::black);
        QPainter painter(&target);
        // Stretches 2x1 pixels to 4x2, so columns 0 and 1 are white and 2 and 3 are red, which is
        // why pixels 1 and 3 are read.
        DrawTransparentCBitmap(&painter, source, 0, 0, RGB(255, 0, 0), c.opacity, 4, 2, c.withoutKey);
        // A negative width is turned down, and the pixel checks that follow show that nothing was
        // drawn over the picture.
        EXPECT_FALSE(TransparentBltU(&painter, {0, 0, -4, 2}, source, {0, 0, 2, 1}, 0));
        const int tolerance = c.opacity < 1;
        EXPECT_NEAR(qRed(target.pixel(1, 1)), c.whiteBecomes, tolerance);
        EXPECT_NEAR(qRed(target.pixel(3, 1)), c.keyBecomes, tolerance);
    }
}

TEST(Drawing, ShadesInDevicePixels) {
    QImage target(10, 10, QImage::Format_RGB32);
    target.fill(Qt::white);
    QPainter painter(&target);
    // Moves the origin away, so the triangle lands in the image only if its points are taken as
    // device pixels.
    painter.translate(-100, 0);
    CPoint triangle[] = {{0, 0}, {10, 0}, {0, 10}};
    // Black at 192 of 255 over white leaves 255 - 192 = 63. The points are converted in place, so
    // x = 10 becomes 110 in the shifted coordinates.
    ShadeRgn(&painter, triangle, RGB(0, 0, 0), 192);
    EXPECT_NEAR(qRed(target.pixel(1, 1)), 63, 1);
    EXPECT_EQ(qRed(target.pixel(9, 9)), 255);
    EXPECT_EQ(triangle[1], CPoint(110, 0));
}

TEST(NamedColors, ReadsThreeForms) {
    // Components wrap at 256, so 384 becomes 128 or 0x80, and a missing one counts as 0. Short or
    // invalid hex and unknown names give black, and a colour without a name of its own is also
    // called Black.
    const struct {
        const wchar_t *text, *hex, *name;
    } cases[] = {
        {L"255, 0,384", L"#FF0080", L"Black"}, {L"0,255", L"#00FF00", L"Lime"}, {L"#00ffFF", L"#00FFFF", L"Aqua"},
        {L"nAVY", L"#000080", L"Navy"},        {L"#F00", L"#000000", L"Black"}, {L"#GG0000", L"#000000", L"Black"},
        {L"grey", L"#000000", L"Black"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CXNamedColors(c.text).GetHexString(), c.hex) << c.text;
        EXPECT_EQ(CXNamedColors(c.text).GetColorName(), c.name) << c.text;
    }
}

TEST(Screens, KeepsWindowsInReach) {
    const CRect screen = GetScreenRectFromMouse({50000, 0});
    EXPECT_FALSE(CheckMonitor({50000, 0}));
    QWidget window;
    window.resize(400, 100);
    // The coordinates are corrected in place, so the lambda returns its own copy after the call.
    const auto placed = [&](CPoint at, unsigned flags) { return SetWindowInDisplay(&window, at.x, at.y, flags), at; };
    // Far to the right, 40 pixels remain in reach, and a negative top becomes 1. With
    // DISPLAY_WHOLE the full width of 400 plus 10 must fit. DISPLAY_BOTTOM_RIGHT takes the point
    // as the far corner: 500 - 400 and 300 - 100.
    EXPECT_EQ(placed({50000, -50}, 0), CPoint(screen.right - 40, 1));
    EXPECT_EQ(placed({50000, 20}, DISPLAY_WHOLE), CPoint(screen.right - 410, 20));
    EXPECT_EQ(placed({500, 300}, DISPLAY_BOTTOM_RIGHT), CPoint(100, 200));
    window.setWindowFlag(Qt::FramelessWindowHint);
    EXPECT_EQ(placed({0, 0}, 0), screen.CenterPoint() - CSize(200, 50));
}

TEST(Screens, PicksThePixelUnderThePointer) {
    QWidget window;
    window.setPalette(QColor(10, 200, 30));
    window.setGeometry(100, 100, 200, 200);
    Show(window);
    // An arbitrary start value that shows cancelling leaves the colour untouched.
    COLORREF color = 1;
    // PickColor does not return until a key or click arrives, so the input is scheduled first.
    QTimer::singleShot(0, [] { PressKey(Qt::Key_Escape); });
    EXPECT_FALSE(PickColor(&window, color));
    EXPECT_EQ(color, 1u);
    QTimer::singleShot(0, [&] { Click(&window); });
    EXPECT_TRUE(PickColor(&window, color));
    EXPECT_EQ(color, RGB(10, 200, 30));
}

}
