/*
 * Converts layer and block names between the bytes of a file and text. Reading resolves the code
 * page and then the escapes, and ends in capitals so that names compare equal; writing replaces
 * forbidden characters and looks for an encoding that keeps all names intact.
 */
#include "formats/formatpack/dxf/DxfNames.h"

#include "platform/core/CodePage.h"
#include "zortools/foundation/files/StdioFileEx.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>

namespace dxf {
namespace {

constexpr size_t kEscapeLength = 7;

/// False when the text begins with no escape.
bool ReadEscape(std::u16string_view text, char16_t& unit) {
    if (!text.starts_with(u"\\U+") || text.size() < kEscapeLength) return false;
    char digits[4];
    uint16_t value = 0;
    // Characters beyond ASCII become blanks, at which from_chars stops, so the text is then no
    // escape. "\U+4E2D" gives 0x4E2D.
    std::ranges::transform(text.substr(3, 4), digits, [](char16_t c) { return c < 128 ? static_cast<char>(c) : ' '; });
    if (std::from_chars(digits, std::end(digits), value, 16).ptr != std::end(digits)) return false;
    unit = value;
    return true;
}

}

CString DecodeName(std::string_view text, const std::string& codePage, const CStdioFileEx& file) {
    std::optional<std::wstring> converted;
    // Text that is valid UTF-8 is not converted from the code page, even if the header names one.
    if (!codePage.empty() && !IsValidUtf8(text)) converted = FromCodePage(text, codePage);
    const std::u16string escaped = converted ? ToUtf16(*converted) : ToUtf16(file.Decode(text));
    std::u16string name;
    for (size_t at = 0; at < escaped.size();) {
        char16_t unit = escaped[at];
        // Without an escape, `unit` keeps the plain character. Two escapes in a row can form a
        // surrogate pair, which is why this works in UTF-16.
        at += ReadEscape(std::u16string_view(escaped).substr(at), unit) ? kEscapeLength : 1;
        name += unit;
    }
    return CString(FromUtf16(name)).MakeUpper();
}

CString CleanName(const CString& name) {
    const auto isForbidden = [](wchar_t c) {
        return c < L' ' || c == 0x7F || (c >= 0xD800 && c < 0xE000) ||
               std::wstring_view(L"<>/\\\":;?*|=,`").find(c) != std::wstring_view::npos;
    };
    CString clean = name;
    std::ranges::replace_if(clean.Str(), isForbidden, L'_');
    return clean;
}

NameEncoding::NameEncoding(const CString& allNames) {
    const std::wstring& text = allNames.Str();
    if (std::ranges::all_of(text, [](wchar_t c) { return c < 0x80; })) return;
    for (const char* page :
         {"1252", "1250", "1251", "1253", "1254", "1255", "1256", "1257", "1258", "874", "932", "936", "949", "950"}) {
        codePage = page;
        // A page fits if the names survive the way there and back, as a missing character turns
        // into '_'. Cyrillic fails with 1252 and 1250 and ends at 1251.
        if (FromCodePage(Encode(allNames), "CP" + codePage) == text) return;
    }
    codePage = "1252";
    isUtf8 = true;
}

std::string NameEncoding::Encode(const CString& name) const {
    if (codePage.empty() || isUtf8) return ToUtf8(name);
    return ToCodePage(name.Str(), "CP" + codePage, '_').value_or("");
}

}
