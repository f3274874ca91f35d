/*
 * Writes a document as RTF in plain ASCII. WriteRtf walks the blocks and their fragments and
 * builds the body first, while Enter collects the fonts and colours in use. The tables are then
 * put in front, because a reader must know them before the body refers to their numbers.
 */
#include "zortools/ui/controls/richedit/Rtf.h"

#include <QTextBlock>
#include <QTextDocument>

namespace {

std::string Control(const char* word, double value) { return '\\' + std::string(word) + std::to_string(qRound(value)); }

std::string Escaped(const QString& text) {
    std::string rtf;
    for (const QChar c : text) {
        if (c == '\\' || c == '{' || c == '}')
            rtf += {'\\', c.toLatin1()};
        else if (c == '\t')
            rtf += "\\tab ";
        else if (c == QChar::LineSeparator)
            rtf += "\\line ";
        else if (c.unicode() >= ' ' && c.unicode() <= '~')
            rtf += c.toLatin1();
        else
            rtf += Control("u", int16_t(c.unicode())) + '?';
    }
    return rtf;
}

// Returns the value's place in the table and appends it only if it is new.
template <class Value> qsizetype Enter(QList<Value>& table, const Value& value) {
    if (!table.contains(value)) table.append(value);
    return table.indexOf(value);
}

std::string ParagraphStart(const QTextBlock& block) {
    const QTextBlockFormat format = block.blockFormat();
    const int hanging = block.textList() ? kBulletIndent : 0;
    std::string rtf = "\\pard";
    // The first group is a bullet as text for readers without lists; CRtfReader skips it and goes
    // by the \pnlvlblt in the second.
    if (hanging) rtf += "{\\pntext\\bullet\\tab}{\\*\\pn\\pnlvlblt{\\pntxtb\\bullet}}";
    if (format.alignment() & Qt::AlignHCenter) rtf += "\\qc";
    if (format.alignment() & Qt::AlignRight) rtf += "\\qr";
    if (format.alignment() & Qt::AlignJustify) rtf += "\\qj";
    // A bulleted block without margin gives \fi-360\li360, which CRtfReader adds up to 0 again.
    return rtf + Control("fi", format.textIndent() * kTwipsPerPixel - hanging) +
           Control("li", format.leftMargin() * kTwipsPerPixel + hanging);
}

}

std::string WriteRtf(const QTextDocument& document) {
    // Entry 0 is the font that \deff0 names.
    QStringList fonts{document.defaultFont().family()};
    QList<QColor> colors;
    std::string body;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        body += ParagraphStart(block);
        for (auto piece = block.begin(); !piece.atEnd(); ++piece) {
            const QTextCharFormat format = piece.fragment().charFormat();
            const QFont font = format.font().resolve(document.defaultFont());
            body += '{' + Control("f", double(Enter(fonts, font.family())));
            // A font sized in pixels reports -1 here.
            if (font.pointSizeF() > 0) body += Control("fs", 2 * font.pointSizeF());
            if (font.bold()) body += "\\b";
            if (font.italic()) body += "\\i";
            if (font.underline()) body += "\\ul";
            if (font.strikeOut()) body += "\\strike";
            // Numbers start at 1, since the lone semicolon in the colour table makes entry 0 the
            // automatic colour.
            if (format.foreground() != Qt::NoBrush)
                body += Control("cf", double(1 + Enter(colors, format.foreground().color())));
            // The space ends the last control word and is no part of the text.
            body += ' ' + Escaped(piece.fragment().text()) + '}';
        }
        body += "\\par\n";
    }

    std::string rtf = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl";
    for (qsizetype i = 0; i < fonts.size(); ++i)
        rtf += '{' + Control("f", double(i)) + "\\fnil " + Escaped(fonts[i]) + ";}";
    rtf += "}{\\colortbl ;";
    for (const QColor& color : colors)
        rtf += Control("red", color.red()) + Control("green", color.green()) + Control("blue", color.blue()) + ';';
    return rtf + "}\n" + body + "}\n";
}
