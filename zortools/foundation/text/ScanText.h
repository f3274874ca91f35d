#pragma once

#include "platform/core/Text.h"

#include <initializer_list>
#include <string_view>
#include <variant>

/// Where a scanned field goes; it decides how the field is read.
using ScanField = std::variant<int32_t*, int64_t*, float*, double*, CString*>;

struct ScanResult {
    int fields = 0;          ///< how many were read; −1 when the text ended before the first
    size_t consumed = 0;     ///< bytes up to the end of what matched
    bool reachedEnd = false; ///< with more text the result might be another
};

/// Reads fields after a pattern such as "%d:%d %s": blanks match any blanks or none, a "%" field is a number or a word
/// as its target wants, anything else matches itself. Numbers have a decimal point, whatever the process's locale.
ScanResult ScanText(std::string_view text, std::string_view format, std::initializer_list<ScanField> fields);

/// Returns how many fields were read.
template <class... Fields> int SScanFS(std::wstring_view text, std::string_view format, Fields&... fields) {
    return ScanText(ToUtf8(text), format, {ScanField(&fields)...}).fields;
}
