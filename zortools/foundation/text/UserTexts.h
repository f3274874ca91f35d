#pragma once

#include "platform/core/Array.h"
#include "platform/core/Time.h"
#include "platform/core/VirtualKeys.h"

// Texts for the user, by their numbers in the text tables. Formats are "%s" and "%d" texts with checked arguments.

/// The text of a number, or `defaultText` when the tables lack it.
CString LoadStringW(unsigned id, const wchar_t* defaultText = nullptr);

template <class... Arguments> CString FormatString(const wchar_t* format, const Arguments&... arguments) {
    CString text;
    text.Format(format, arguments...);
    return text;
}
template <class... Arguments> CString FormatString(unsigned id, const Arguments&... arguments) {
    return FormatString(LoadStringW(id).GetString(), arguments...);
}
/// The text of the number, a blank, and the formatted rest.
template <class... Arguments>
CString FormatStringEx(unsigned id, const wchar_t* format, bool newline, const Arguments&... arguments) {
    if (!format) return {};
    return FormatString((LoadStringW(id) + (*format == L' ' ? L"" : L" ") + format).GetString(), arguments...) +
           (newline ? L"\n" : L"");
}

/// One sentence of several, with the semicolons of the texts' language.
CString JoinSentences(CStringArray sentences);

/// One of the fields that "|" separates in a text, counted from 0; empty when there is no such field.
CString ExtractString(unsigned id, unsigned index, bool newline = false);
CString ExtractString(unsigned formatId, unsigned id, unsigned index, bool newline);
/// All fields; an empty one at the end is left out. Returns their number.
int ExtractString(const CString& text, CStringArray& parts);

CString YesNoString(bool yes);
/// "Visible: Yes"; a label with a "%s" receives the answer there.
CString YesNoString(unsigned labelId, bool yes, bool newline = false);

/// "1.50 Mb"; up to 1024 bytes in bytes.
CString GetFileSizeString(int64_t size);
/// The local date, time or both; the long date has the names of day and month.
CString GetFileDateString(const CTime& time, bool date, bool timeOfDay, bool longDate);
/// Reads "2003:9:1 10:0:0". A date that does not exist gives the current time; missing fields are taken from it.
bool ConvertText2Time(const CString& text, CTime& time);

/// "Ctrl+Page up": the name of a virtual key with its modifiers.
CString Key2String(unsigned key, unsigned modifiers);
