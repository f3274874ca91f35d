/*
 * Converts between CString, with one element for a whole code point, and the UTF-16 of QString,
 * passing single surrogates on as they are.
 */
#include "platform/ui/QtText.h"

// Qt's own conversions would replace lone surrogates.

QString ToQString(const CString& text) {
    QString result;
    result.reserve(text.GetLength());
    for (const char32_t c : text.Str()) {
        if (QChar::requiresSurrogates(c))
            result.append(QChar(QChar::highSurrogate(c))).append(QChar(QChar::lowSurrogate(c)));
        else
            result.append(QChar(static_cast<char16_t>(c)));
    }
    return result;
}

CString FromQString(const QString& text) {
    std::wstring result;
    result.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); i++) {
        // Only a high surrogate directly before a low one is joined: D83D DE00 becomes 1F600, and
        // the index then skips the second half.
        const bool pair = text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate();
        result += static_cast<wchar_t>(pair ? QChar::surrogateToUcs4(text[i], text[i + 1]) : text[i].unicode());
        i += pair;
    }
    return result;
}
