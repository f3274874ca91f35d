#include "zortools/foundation/text/UserTexts.h"

#include "platform/core/TextTable.h"
#include "zortools/foundation/text/Decimals.h"
#include "zortools/foundation/text/ScanText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"

#include <locale.h>
#include <time.h>

CString LoadStringW(unsigned id, const wchar_t* defaultText) {
    const wchar_t* text = FindText(id);
    return text && *text ? text : defaultText;
}

CString JoinSentences(CStringArray sentences) {
    for (int i = 0; i + 1 < sentences.GetSize(); ++i) sentences[i].TrimRight(L'.');
    return Join(sentences, GetTextLanguage() == TextLanguage::French ? L" ; " : L"; ");
}

CString ExtractString(unsigned id, unsigned index, bool newline) {
    CStringArray parts;
    ExtractString(LoadStringW(id), parts);
    return (index < parts.size() ? parts[index] : CString()) + (newline ? L"\n" : L"");
}

CString ExtractString(unsigned formatId, unsigned id, unsigned index, bool newline) {
    return FormatString(formatId, ExtractString(id, index)) + (newline ? L"\n" : L"");
}

int ExtractString(const CString& text, CStringArray& parts) {
    parts.RemoveAll();
    for (int start = 0; start < text.GetLength();) {
        const int separator = text.Find(L'|', start);
        const int end = separator < 0 ? text.GetLength() : separator;
        parts.Add(text.Mid(start, end - start));
        start = end + 1;
    }
    return parts.GetSize();
}

CString YesNoString(bool yes) { return yes ? LoadStringW(TEXT_YES, L"Yes") : LoadStringW(TEXT_NO, L"No"); }

CString YesNoString(unsigned labelId, bool yes, bool newline) {
    CString label = LoadStringW(labelId);
    if (label.Find(L"%s") < 0) label += LoadStringW(TEXT_COLON, L":") + (newline ? L"%s \n" : L"%s");
    return FormatString(label.GetString(), YesNoString(yes));
}

CString GetFileSizeString(int64_t size) {
    const auto real = static_cast<float>(size);
    if (size > 1 << 30) return FormatDecimals(TEXT_GIGABYTES, real / (1 << 30));
    if (size > 1 << 20) return FormatDecimals(TEXT_MEGABYTES, real / (1 << 20));
    if (size > 1 << 10) return FormatDecimals(TEXT_KILOBYTES_EXACT, real / (1 << 10));
    return FormatString(L"%d ", size) + LoadStringW(TEXT_BYTES);
}

CString GetFileDateString(const CTime& time, bool date, bool timeOfDay, bool longDate) {
    static const locale_t locale = newlocale(LC_ALL_MASK, "", nullptr); // the user's
    const std::tm fields = time.GetLocalTm();
    const auto show = [&](const char* format) {
        char text[200];
        const size_t length = locale ? strftime_l(text, sizeof text, format, &fields, locale)
                                     : strftime(text, sizeof text, format, &fields);
        return CString(FromUtf8({text, length}));
    };
    CString text;
    if (date) text = show(longDate ? "%A %-d %B %Y" : "%x");
    if (timeOfDay) text += show(" %H:%M");
    return text;
}

bool ConvertText2Time(const CString& text, CTime& time) {
    const CTime now = CTime::GetCurrentTime();
    std::tm fields = now.GetLocalTm();
    int year = fields.tm_year + 1900, month = fields.tm_mon + 1;
    SScanFS(text, "%d:%d:%d %d:%d:%d", year, month, fields.tm_mday, fields.tm_hour, fields.tm_min, fields.tm_sec);
    time = now;
    if (fields.tm_mday < 1 || fields.tm_mday > 31 || month < 1 || month > 12 || year < 1900 || year > 9999) return true;
    fields.tm_year = year - 1900;
    fields.tm_mon = month - 1;
    fields.tm_isdst = -1;
    fields.tm_wday = -1;
    const std::time_t seconds = std::mktime(&fields);
    if (fields.tm_wday < 0) return false; // how the C library tells failure from the last second of 1969
    time = CTime(seconds);
    return true;
}

CString Key2String(unsigned key, unsigned modifiers) {
    static constexpr TextEntry kNames[] = {
        {VK_BACK, L"Backspace", L"Retour arrière"},
        {VK_TAB, L"Tab"},
        {VK_RETURN, L"Enter", L"Entrée"},
        {VK_PAUSE, L"Pause"},
        {VK_ESCAPE, L"Esc", L"Échap"},
        {VK_SPACE, L"Space", L"Espace"},
        {VK_PRIOR, L"Page up", L"Page précédente"},
        {VK_NEXT, L"Page down", L"Page suivante"},
        {VK_END, L"End", L"Fin"},
        {VK_HOME, L"Home", L"Début"},
        {VK_LEFT, L"Left", L"Gauche"},
        {VK_UP, L"Up", L"Haut"},
        {VK_RIGHT, L"Right", L"Droite"},
        {VK_DOWN, L"Down", L"Bas"},
        {VK_INSERT, L"Insert", L"Inser"},
        {VK_DELETE, L"Delete", L"Suppr"},
        {VK_MULTIPLY, L"Num *"},
        {VK_ADD, L"Num +"},
        {VK_SUBTRACT, L"Num -"},
        {VK_DECIMAL, L"Num ."},
        {VK_DIVIDE, L"Num /"},
        {VK_NUMLOCK, L"Num lock", L"Verr. num"},
        {VK_OEM_PLUS, L"+"},
        {VK_OEM_COMMA, L","},
        {VK_OEM_MINUS, L"-"},
        {VK_OEM_PERIOD, L"."},
    };
    if (key == 0) return {};
    CString text;
    if (modifiers & KEY_CONTROL) text += L"Ctrl+";
    if (modifiers & KEY_ALT) text += L"Alt+";
    if (modifiers & KEY_SHIFT) text += L"Shift+";
    const bool isFrench = GetTextLanguage() == TextLanguage::French;
    for (const TextEntry& name : kNames)
        if (name.id == key) return text + (isFrench && name.french ? name.french : name.english);
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return text + FormatString(L"Num %d", key - VK_NUMPAD0);
    if (key >= VK_F1 && key <= VK_F24) return text + FormatString(L"F%d", key - VK_F1 + 1);
    return text + ToUpper(static_cast<wchar_t>(key & 0xFF));
}
