/*
 * Turns RTF into the text and formats of a QTextDocument in one pass over the bytes. Read splits
 * the input into plain bytes, braces and control words; a brace saves or restores State, and Apply
 * changes it. Text travels from m_bytes through DecodeBytes to m_text and from there, in Flush,
 * into the document. Each stage uses the state of the moment, so Flush has to come before a change
 * of state. Bullets, the font and colour tables and the paragraph flags stand outside State and so
 * outlive the group that set them.
 */
#include "zortools/ui/controls/richedit/Rtf.h"

#include "platform/core/CodePage.h"
#include "platform/core/Lookup.h"
#include "platform/ui/QtText.h"

#include <QTextCursor>
#include <QTextDocument>
#include <charconv>
#include <map>
#include <optional>

namespace {

// Each open group keeps a copy of State, so this bounds the memory that nested braces take. Read
// stops at a deeper one and keeps the text so far.
constexpr size_t kDeepestGroup = 256;
// In half points and twips: at most 1638 points, and 2112 pixels of indent at 15 twips each.
constexpr int kLargestHalfPoints = 3276, kLargestIndent = 31680;

// Found before Apply is tried, so these words do not reach it. A cell ends in a tab and \row ends
// a paragraph, which turns a table into lines of tabbed text.
const std::map<std::string_view, char16_t> kCharacters = {
    {"tab", u'\t'},      {"cell", u'\t'},  {"line", 0x2028}, {"bullet", u'•'}, {"endash", u'–'},
    {"emdash", u'—'},    {"lquote", u'‘'}, {"rquote", u'’'}, {"~", 0xA0},      {"ldblquote", u'“'},
    {"rdblquote", u'”'}, {"_", 0x2011},    {"\\", u'\\'},    {"{", u'{'},      {"}", u'}'},
};
const std::map<std::string_view, Qt::AlignmentFlag> kAlignments = {
    {"ql", Qt::AlignLeft}, {"qc", Qt::AlignHCenter}, {"qr", Qt::AlignRight}, {"qj", Qt::AlignJustify}};
// The group is dropped from such a word up to its closing brace. The bullets in pntext and
// listtext would appear twice, since the list draws its own.
constexpr std::string_view kSkippedGroups[] = {"*",      "info",   "stylesheet", "pict",   "object",
                                               "header", "footer", "footnote",   "pntext", "listtext"};

/// By the \fcharset of fonts; others follow the document.
const std::map<int, int> kCodePages = {{0, 1252},   {128, 932},  {129, 949},  {130, 1361}, {134, 936},
                                       {136, 950},  {161, 1253}, {162, 1254}, {163, 1258}, {177, 1255},
                                       {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}};

// Falls back to 1252 where the conversion gives nothing, so the bytes still yield text.
std::wstring Decode(const std::string& bytes, int codePage) {
    if (codePage != 1252)
        if (auto text = FromCodePage(bytes, "CP" + std::to_string(codePage))) return *std::move(text);
    return FromCodePage1252(bytes);
}

class CRtfReader {
public:
    CRtfReader(std::string_view rtf, QTextDocument& document) : m_rest(rtf), m_cursor(&document) {}

    void Read() {
        m_cursor.beginEditBlock();
        while (!m_rest.empty()) {
            const char c = Take();
            if (c != '\\' && c != '{' && c != '}') {
                // Line ends in the source are mere layout; paragraphs come from \par.
                if (c != '\r' && c != '\n' && c != 0) AddByte(c);
                continue;
            }
            if (c == '\\') {
                ReadControl();
                continue;
            }
            Flush();
            m_toSkip = 0;
            // The brace that closes the outermost group finds one state in m_outer and ends the
            // reading; what follows it is ignored.
            if (c == '{' ? m_outer.size() == kDeepestGroup : m_outer.size() <= 1) break;
            if (c == '{') {
                m_outer.push_back(m_state);
            } else {
                m_state = m_outer.back();
                m_outer.pop_back();
            }
        }
        Flush();
        m_cursor.endEditBlock();
    }

private:
    enum Destination { body, fontTable, colorTable, skipped };
    struct State {
        Destination destination = body;
        QTextCharFormat characters;
        QTextBlockFormat paragraph;
        int substituteLength = 1; // what follows a \u for readers without Unicode
        std::optional<int> font;  // else the document's usual one
    };

    char Take() {
        const char c = m_rest.front();
        m_rest.remove_prefix(1);
        return c;
    }
    void Skip(size_t count) { m_rest.remove_prefix(std::min(count, m_rest.size())); }

    void AddByte(char byte) {
        if (m_toSkip > 0)
            --m_toSkip;
        else if (m_state.destination != skipped)
            m_bytes += byte;
    }

    /// Characters may have several bytes, so these wait until something else comes.
    void DecodeBytes() {
        if (m_bytes.empty()) return;
        // The font's code page goes before the document's: byte E0 is a Cyrillic letter under
        // \fcharset204 (1251) but à under \fcharset0 (1252).
        const int codePage = GetValueOr(m_codePages, m_state.font.value_or(m_usualFont), m_codePage);
        for (const QChar c : ToQString(Decode(std::exchange(m_bytes, {}), codePage))) Put(c.unicode());
    }

    void Add(char16_t c) {
        // Waiting bytes stand before this character in the source, so they go first.
        DecodeBytes();
        if (m_toSkip > 0)
            --m_toSkip;
        else
            Put(c);
    }

    void Put(char16_t c) {
        if (m_state.destination == body) {
            m_text += c;
        } else if (m_state.destination == fontTable && c != u';') {
            m_fonts[m_state.font.value_or(0)] += c;
        } else if (m_state.destination == colorTable && c == u';') {
            // The semicolon closes an entry, and one without \red, \green or \blue stays invalid.
            // In {\colortbl ;\red255\green0\blue0;} entry 0 is automatic and \cf1 is red.
            m_colors.push_back(std::exchange(m_color, {}));
        }
    }

    /// Paragraphs begin only when something follows, so the last \par adds none.
    void Flush(bool endsParagraph = false) {
        DecodeBytes();
        if (m_text.isEmpty() && !endsParagraph) return;
        // In "a\par b\par}" the first \par only sets the flag, and the block is inserted when "b"
        // arrives; nothing follows the second. In "\par\par" the second one inserts an empty
        // block.
        if (std::exchange(m_paragraphEnded, endsParagraph)) {
            m_cursor.insertBlock({}, m_state.characters);
            m_paragraphIsNew = true;
        }
        // The format is set once, from the state at the paragraph's first text or, if it is empty,
        // at its \par.
        if (std::exchange(m_paragraphIsNew, false)) FormatParagraph();
        m_cursor.insertText(std::exchange(m_text, {}), m_state.characters);
    }

    void FormatParagraph() {
        QTextBlockFormat format = m_state.paragraph;
        if (m_bullets) { // the list does the hanging indent
            // \li1080\fi-360 gives 72 - 24 = 48 pixels.
            format.setLeftMargin(std::max(0.0, format.leftMargin() + format.textIndent()));
            format.setTextIndent(0);
        }
        m_cursor.setBlockFormat(format);
        if (m_bullets) m_cursor.createList(QTextListFormat::ListDisc);
    }

    void ReadControl() {
        if (m_rest.empty()) return;
        // Letters form a word; any other character after the backslash is a symbol by itself, as
        // in \~ or \'.
        const size_t letters =
            std::min(m_rest.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"), m_rest.size());
        const std::string_view word = m_rest.substr(0, std::max<size_t>(letters, 1));
        Skip(word.size());
        std::optional<int> number;
        if (letters > 0) {
            int value = 0;
            // Accepts a minus sign. A number too large for int counts as 0, but its digits are
            // still passed over.
            const char* const end = std::from_chars(m_rest.begin(), m_rest.end(), value).ptr;
            if (end != m_rest.begin()) number = value;
            Skip(size_t(end - m_rest.begin()));
            // One space after a word belongs to the word; a second one is text.
            if (m_rest.starts_with(' ')) Skip(1);
        }

        if (word == "'") {
            // Stays a question mark if no hex digit follows. There is no Flush here, because the
            // next \'xx may be the second byte of the same character.
            unsigned char byte = '?';
            std::from_chars(m_rest.begin(), m_rest.substr(0, 2).end(), byte, 16);
            Skip(2);
            AddByte(char(byte));
        } else if (word == "u") {
            m_toSkip = 0;
            Add(char16_t(number.value_or('?')));
            m_toSkip = m_state.substituteLength;
        } else if (const char16_t* character = FindValue(kCharacters, word)) {
            Add(*character);
        } else {
            // What was read so far must enter the document with the old format.
            Flush();
            Apply(word, number);
        }
    }

    void Apply(std::string_view word, std::optional<int> number) {
        // A bare word counts as 1, so \b switches on what \b0 switches off.
        const int value = number.value_or(1);
        // Raw data may contain braces and backslashes, so it is passed over even in a skipped
        // group. A negative count would become a huge size_t.
        if (word == "bin") return Skip(size_t(std::max(value, 0)));
        if (word == "pnlvlblt") m_bullets = true; // stands in a group that is skipped otherwise
        if (std::ranges::count(kSkippedGroups, word)) m_state.destination = skipped;
        if (m_state.destination == skipped) return;
        if (word == "fonttbl") m_state.destination = fontTable;
        if (word == "colortbl") m_state.destination = colorTable;
        if (word == "uc") m_state.substituteLength = value;
        if (word == "ansicpg") m_codePage = value;
        if (word == "deff") m_usualFont = value;
        // In the font table this also selects the entry that the following name and \fcharset
        // belong to.
        if (word == "f") m_state.font = value;
        if (word == "plain") m_state.font.reset();
        if (const int* page = FindValue(kCodePages, value); page && word == "fcharset")
            m_codePages[m_state.font.value_or(0)] = *page;
        if (m_state.destination == colorTable) ApplyToColor(word, std::clamp(value, 0, 255));
        if (m_state.destination != body) return;
        ApplyToCharacters(word, value);
        ApplyToParagraph(word, value);
    }

    void ApplyToColor(std::string_view word, int value) {
        if (word == "red") m_color.setRed(value);
        if (word == "green") m_color.setGreen(value);
        if (word == "blue") m_color.setBlue(value);
    }

    void ApplyToCharacters(std::string_view word, int value) {
        QTextCharFormat& format = m_state.characters;
        if (word == "plain") format = {};
        if (word == "b") format.setFontWeight(value ? QFont::Bold : QFont::Normal);
        if (word == "i") format.setFontItalic(value);
        if (word == "ul" || word == "ulnone") format.setFontUnderline(word == "ul" && value);
        if (word == "strike") format.setFontStrikeOut(value);
        if (word == "fs") format.setFontPointSize(std::clamp(value, 2, kLargestHalfPoints) / 2.0);
        // A number missing from the font table leaves the family as it was.
        if (word == "f" && m_fonts.contains(value)) format.setFontFamilies({m_fonts[value].trimmed()});
        if (word != "cf") return;
        // A negative number becomes a huge size_t and so gets the automatic colour, like one past
        // the end of the table.
        if (size_t(value) < m_colors.size() && m_colors[size_t(value)].isValid())
            format.setForeground(m_colors[size_t(value)]);
        else
            format.clearForeground();
    }

    void ApplyToParagraph(std::string_view word, int value) {
        QTextBlockFormat& format = m_state.paragraph;
        const double pixels = std::clamp(value, -kLargestIndent, kLargestIndent) / double(kTwipsPerPixel);
        if (word == "par" || word == "row" || word == "\n" || word == "\r") Flush(true);
        if (word == "li") format.setLeftMargin(pixels);
        if (word == "fi") format.setTextIndent(pixels);
        if (word == "ls") m_bullets = true;
        if (const Qt::AlignmentFlag* alignment = FindValue(kAlignments, word)) format.setAlignment(*alignment);
        if (word != "pard") return;
        format = {};
        m_bullets = false;
    }

    std::string_view m_rest;
    QTextCursor m_cursor;
    State m_state;
    std::vector<State> m_outer;
    std::string m_bytes; // read, and not yet decoded
    QString m_text;      // read, and not yet in the document
    int m_toSkip = 0;
    bool m_bullets = false;
    // True at first, since the cleared document already has a block that only needs its format.
    bool m_paragraphIsNew = true;
    bool m_paragraphEnded = false;
    std::map<int, QString> m_fonts;
    std::map<int, int> m_codePages; // of fonts
    int m_codePage = 1252, m_usualFont = 0;
    std::vector<QColor> m_colors; // an invalid one is the automatic colour
    QColor m_color;
};

}

void ReadRtf(std::string_view rtf, QTextDocument& document) {
    document.clear();
    if (rtf.starts_with("{\\rtf"))
        CRtfReader(rtf, document).Read();
    else
        document.setPlainText(ToQString(FromCodePage1252(rtf)));
    document.clearUndoRedoStacks();
}
