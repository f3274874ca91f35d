/*
 * Turns the small markup of captions and tips into HTML and lets a `QTextDocument` lay it out,
 * draw it or measure it. `ToHtml` cuts the text at its tags and wraps each piece in a span with
 * the style in force, while `PlainToHtml` escapes the piece. `DrawEnhancedText` and
 * `EnhancedTextToHtml` both build on this, so they agree on the markup. `GetTextLength` goes
 * another way: it strips the tags and asks the font metrics.
 */
#include "zortools/ui/drawing/EnhancedText.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/ui/drawing/Screens.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QPainter>
#include <QRegularExpression>
#include <QTextDocument>
#include <QWidget>
#include <QtMath>

namespace {

constexpr unsigned kWrapping = TEXT_MULTILINE | TEXT_BREAK_WORDS;

QColor GetTagColor(QChar tag) {
    if (tag == 'e') return {255, 40, 40};
    return tag == 'i' ? QColor(40, 40, 255) : QColor(128, 64, 64);
}

QString PlainToHtml(const QString& plain, unsigned flags) {
    // The markup's own escapes are resolved first and the result is escaped for HTML, so
    // characters such as "<" can't turn into HTML tags.
    QString html = ToQString(UnescapeMarkup(FromQString(plain))).toHtmlEscaped().remove('\r');
    if (flags & TEXT_NO_TABS) html.replace('\t', ' ');
    if (!(flags & kWrapping)) html.replace('\n', ' ');
    if (flags & TEXT_MNEMONIC) {
        // By now "&" reads "&amp;". "&File" becomes "F" underlined and "ile"; "&&" leaves a single
        // "&" and an empty underline; the `&\w+;` branch keeps an escaped character such as "&lt;"
        // whole.
        static const QRegularExpression kMnemonic("&amp;(?:(&amp;)|(&\\w+;|.))");
        html.replace(kMnemonic, "\\1<u>\\2</u>");
    }
    return html;
}

QString ToHtml(const CString& text, const QColor& textColor, unsigned flags, bool withBold) {
    // Only with a wrapping flag do <br> and line feeds split the text; otherwise `PlainToHtml`
    // makes a blank of the line feed.
    static const QRegularExpression kInLine("</?[abeik]>"), kWithBreaks("</?[abeik]>|<br>|\n");
    static const QRegularExpression kLeadingBlanks("^[ \t]+");

    const QString source = ToQString(text);
    QString html, fontStyle;
    QList<QColor> colors;
    bool atLineStart = true;
    const auto addRun = [&](QString run) {
        // Blanks at the start of a line go, even across tags: a piece of blanks alone is dropped
        // and leaves `atLineStart` set, so the next piece is trimmed as well.
        if (atLineStart) run.remove(kLeadingBlanks);
        if (run.isEmpty()) return;
        atLineStart = false;
        const QString color = colors.isEmpty() ? "" : "color:" + GetReadableColor(colors.last(), textColor).name();
        html += "<span style=\"" + fontStyle + color + "\">" + PlainToHtml(run, flags) + "</span>";
    };

    // `done` is the end of the last tag. "Press <k>F1</k>" gives "Press " in the text's colour,
    // then "F1" in dark red; the empty rest adds nothing.
    qsizetype done = 0;
    for (const auto& match : (flags & kWrapping ? kWithBreaks : kInLine).globalMatch(source)) {
        addRun(source.sliced(done, match.capturedStart() - done));
        done = match.capturedEnd();
        const QString tag = match.captured();
        if (tag == "<br>" || tag == "\n") {
            html += "<br>";
            atLineStart = true;
        } else if (tag == "<b>") {
            fontStyle = withBold ? "font-weight:bold;" : "";
        } else if (tag == "<a>") {
            fontStyle = "text-decoration:underline;";
        } else if (tag == "</a>" || tag == "</b>") {
            // Fonts are no stack: either closing tag returns to the plain style, also inside
            // another font tag.
            fontStyle.clear();
        } else if (tag[1] != '/') {
            // Only <e>, <i> and <k> get this far. A closing tag takes off the innermost colour,
            // whichever letter it has, and one without an opening tag is ignored.
            colors.append(GetTagColor(tag[1]));
        } else if (!colors.isEmpty()) {
            colors.removeLast();
        }
    }
    addRun(source.sliced(done));
    // `pre-wrap` keeps tabs and repeated blanks, which HTML would otherwise merge.
    return html.isEmpty() ? html : "<span style=\"white-space:pre-wrap\">" + html + "</span>";
}

}

QFont GetNormalFont() { return QApplication::font(); }

QFont GetBoldFont() {
    QFont font = GetNormalFont();
    font.setBold(true);
    return font;
}

QFont GetFont(unsigned points, unsigned style, const CString& face) {
    QFont font = face.IsEmpty() ? GetNormalFont() : QFont(ToQString(face));
    font.setPointSize(static_cast<int>(points));
    font.setBold(style & FONT_BOLD);
    font.setUnderline(style & FONT_UNDERLINE);
    return font;
}

bool IsLightText(const QColor& textColor) { return qGray(textColor.rgb()) > 160; }

QColor GetReadableColor(const QColor& color, const QColor& textColor) {
    constexpr float kLightness = 0.75f; // leaves even blue a contrast of 5 on a dark desktop's grey
    // On a light text colour, blue (40, 40, 255) has a lightness of about 0.58 and is raised to
    // 0.75 with its hue kept. Colours already that light stay, as do all colours beside dark text.
    if (!IsLightText(textColor) || color.lightnessF() >= kLightness) return color;
    return QColor::fromHslF(color.hslHueF(), color.hslSaturationF(), kLightness).toRgb();
}

QString EnhancedTextToHtml(const CString& text, const QColor& textColor, unsigned flags) {
    return ToHtml(text, textColor, flags, true);
}

CSize DrawEnhancedText(CDC* dc, const CString& text, int x, int y, int width, int height, unsigned flags,
                       const QFont* font) {
    if (text.IsEmpty()) return {};
    // The pen is read here because the document paints with its own palette, which gets this
    // colour below.
    const QColor textColor = dc ? dc->pen().color() : QColor(Qt::black);

    QTextDocument document;
    document.setDocumentMargin(0);
    document.setDefaultFont(font ? *font : GetNormalFont());
    QTextOption option;
    option.setWrapMode(flags & TEXT_BREAK_WORDS ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::WordWrap);
    document.setDefaultTextOption(option);
    document.setHtml(ToHtml(text, textColor, flags, !font));
    // Without a text width nothing wraps, and `idealWidth` is that of the longest line.
    if (flags & kWrapping) document.setTextWidth(width);
    // Rounded up, so that a fraction of a pixel isn't cut off. Text made of tags alone has no
    // width but still the height of a line.
    const CSize size(document.isEmpty() ? 0 : qCeil(document.idealWidth()), qCeil(document.size().height()));
    if (!dc || (flags & TEXT_MEASURE)) return size;

    // With a height of 30, a text 16 high moves down by 7; one 40 high moves up by 5 and sticks
    // out evenly at both ends. `TEXT_BREAK_WORDS` without `TEXT_MULTILINE` is centred too.
    if (height != -1 && !(flags & TEXT_MULTILINE)) y += (height - size.cy) / 2;
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, textColor);
    dc->save();
    dc->translate(x, y);
    document.documentLayout()->draw(dc, context);
    dc->restore();
    return size;
}

CSize GetTextLength(const CWnd* wnd, const CString& text, int width, unsigned flags, const QFont* font) {
    if (!wnd) return {};
    int options = 0;
    if (flags & TEXT_MNEMONIC) options |= Qt::TextShowMnemonic;
    if (!(flags & TEXT_NO_TABS)) options |= Qt::TextExpandTabs;
    if (!(flags & TEXT_MULTILINE))
        options |= Qt::TextSingleLine;
    else if (!(flags & TEXT_NO_WORDBREAK))
        options |= Qt::TextWordWrap;
    const QString plain = ToQString(flags & TEXT_RAW ? text : UnescapeMarkup(CleanEnhancedText(text)));
    const QFontMetrics metrics(font ? *font : GetNormalFont(), wnd);
    // The rectangle only supplies the width for wrapping; its height of 0 doesn't limit the
    // result.
    return FromQt(metrics.boundingRect(0, 0, width, 0, options, plain).size());
}

// `size` receives the size of the text alone, while the returned box includes the margin on all
// sides. For an anchor from (100, 100) to (200, 120), a text of 80 × 30 and a margin of 4, the box
// is (112, 120) to (200, 158): it touches the anchor and ends at its right edge. Above the anchor
// it would start at the left edge instead, from (100, 62) to (188, 100).
CRect PositionTextAroundRect(const CString& text, const CRect& anchor, CSize& size, int width, const CSize& margin) {
    constexpr int kScreenMargin = 5;
    size = DrawEnhancedText(nullptr, text, 0, 0, width, -1, TEXT_MULTILINE);
    const CRect screen = GetScreenRect(anchor);
    const bool above = anchor.bottom + size.cy + margin.cy > screen.bottom;
    CRect box(above ? CPoint(anchor.left + margin.cx, anchor.top - size.cy - margin.cy)
                    : CPoint(anchor.right - size.cx - margin.cx, anchor.bottom + margin.cy),
              size);
    box.InflateRect(margin.cx, margin.cy);
    // Moves the box right if it starts less than 5 pixels from the screen's left edge; the right
    // edge isn't checked.
    box.OffsetRect(std::max(0, screen.left + kScreenMargin - box.left), 0);
    return box;
}
