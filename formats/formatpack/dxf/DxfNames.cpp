#include "formats/formatpack/dxf/DxfNames.h"

#include "platform/core/CodePage.h"
#include "zortools/foundation/files/StdioFileEx.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <optional>

namespace dxf {
namespace {

constexpr size_t kEscapeLength = 7;

/// False when the text begins with no escape.
bool ReadEscape(std::u16string_view text, char16_t& unit) {
    if (!text.starts_with(u"\\U+") || text.size() < kEscapeLength) return false;
    char digits[4];
    uint16_t value = 0;
    std::ranges::transform(text.substr(3, 4), digits, [](char16_t c) { return c < 128 ? static_cast<char>(c) : ' '; });
    if (std::from_chars(digits, std::end(digits), value, 16).ptr != std::end(digits)) return false;
    unit = value;
    return true;
}

}

CString DecodeName(std::string_view text, const std::string& codePage, const CStdioFileEx& file) {
    std::optional<std::wstring> converted;
    if (!codePage.empty() && !IsValidUtf8(text)) converted = FromCodePage(text, codePage);
    const std::u16string escaped = converted ? ToUtf16(*converted) : ToUtf16(file.Decode(text));
    std::u16string name;
    for (size_t at = 0; at < escaped.size();) {
        char16_t unit = escaped[at];
        at += ReadEscape(std::u16string_view(escaped).substr(at), unit) ? kEscapeLength : 1;
        name += unit;
    }
    return CString(FromUtf16(name)).MakeUpper();
}

std::string EncodeName(const CString& name) {
    constexpr std::u16string_view kForbidden = u"<>/\\\":;?*|=,`";
    std::string text;
    for (const char16_t unit : ToUtf16(name)) {
        char escape[kEscapeLength + 1];
        if (unit < ' ' || kForbidden.find(unit) != kForbidden.npos)
            text += '_';
        else if (unit < 127)
            text += static_cast<char>(unit);
        else
            text.append(escape, std::snprintf(escape, sizeof escape, "\\U+%04X", unsigned(unit)));
    }
    return text;
}

}
