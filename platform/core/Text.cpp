#include "platform/core/Text.h"

#include <charconv>
#include <locale.h>
#include <wctype.h>

namespace {

constexpr wchar_t kEscapedByte = 0xDC00; // plus the byte: how an undecodable byte travels in wide text

/// Reads one character of UTF-8 at `at` and moves behind it; an undecodable byte comes back escaped.
wchar_t DecodeUtf8(std::string_view text, size_t& at) {
    const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
    const uint8_t lead = byte(at);
    if (lead < 0x80) return static_cast<wchar_t>(text[at++]);
    const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    if (lead >= 0xC2 && lead <= 0xF4 && at + length <= text.size()) {
        uint32_t value = lead & (0x7Fu >> length);
        size_t i = 1;
        for (; i < length && (byte(at + i) & 0xC0) == 0x80; i++) value = value << 6 | (byte(at + i) & 0x3F);
        constexpr uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
        const bool surrogate = value >= 0xD800 && value < 0xE000;
        if (i == length && value >= kSmallest[length] && value <= 0x10FFFF && !surrogate) {
            at += length;
            return static_cast<wchar_t>(value);
        }
    }
    at++;
    return static_cast<wchar_t>(kEscapedByte + lead);
}

bool IsEscapedByte(wchar_t c) { return c >= kEscapedByte + 0x80 && c <= kEscapedByte + 0xFF; }

/// The characters of Windows-1252 from 0x80 to 0x9F; the five unused codes stand for themselves.
constexpr char16_t kCodePage1252[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                        0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                        0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                        0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

locale_t UnicodeLocale() {
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return locale;
}

std::wstring Widen(std::string_view ascii) { return std::wstring(ascii.begin(), ascii.end()); }

template <class T, class... How> std::wstring NumberText(T value, How... how) {
    char text[512]; // room for the longest double in plain notation
    const auto end = std::to_chars(text, text + sizeof text, value, how...);
    return end.ec == std::errc() ? Widen({text, end.ptr}) : std::wstring();
}

std::wstring RealText(double value, wchar_t type, int precision) {
    const int digits = std::clamp(precision < 0 ? 6 : precision, 0, 100);
    switch (type) {
    case L'e':
    case L'E': return NumberText(value, std::chars_format::scientific, digits);
    case L'f':
    case L'F': return NumberText(value, std::chars_format::fixed, digits);
    case L'g':
    case L'G': return NumberText(value, std::chars_format::general, digits);
    default: return NumberText(value);
    }
}

} // namespace

std::string ToUtf8(std::wstring_view text) {
    std::string result;
    result.reserve(text.size());
    for (const wchar_t wide : text) {
        const auto c = static_cast<uint32_t>(wide);
        const auto tail = [&](int shift) { result += static_cast<char>(0x80 | (c >> shift & 0x3F)); };
        if (c < 0x80) {
            result += static_cast<char>(c);
        } else if (IsEscapedByte(wide)) {
            result += static_cast<char>(c - kEscapedByte);
        } else if (c < 0x800) {
            result += static_cast<char>(0xC0 | c >> 6);
            tail(0);
        } else if (c < 0x10000) {
            result += static_cast<char>(0xE0 | c >> 12);
            tail(6);
            tail(0);
        } else {
            result += static_cast<char>(0xF0 | (c >> 18 & 7));
            tail(12);
            tail(6);
            tail(0);
        }
    }
    return result;
}

std::wstring FromUtf8(std::string_view text) {
    std::wstring result;
    result.reserve(text.size());
    for (size_t at = 0; at < text.size();) result += DecodeUtf8(text, at);
    return result;
}

bool IsValidUtf8(std::string_view text) {
    for (size_t at = 0; at < text.size();)
        if (IsEscapedByte(DecodeUtf8(text, at))) return false;
    return true;
}

std::u16string ToUtf16(std::wstring_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (const wchar_t wide : text) {
        const auto c = static_cast<uint32_t>(wide);
        if (c < 0x10000) {
            result += static_cast<char16_t>(c);
        } else {
            result += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10 & 0x3FF));
            result += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
        }
    }
    return result;
}

std::wstring FromUtf16(std::u16string_view text) {
    std::wstring result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        uint32_t c = text[i];
        if (c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000)
            c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00u);
        result += static_cast<wchar_t>(c);
    }
    return result;
}

std::string ToCodePage1252(std::wstring_view text, char missing) {
    std::string result;
    result.reserve(text.size());
    for (const wchar_t c : text) {
        if (c < 0x80 || (c >= 0xA0 && c < 0x100)) {
            result += static_cast<char>(c);
        } else if (IsEscapedByte(c)) {
            result += static_cast<char>(c - kEscapedByte);
        } else {
            const auto code = std::ranges::find(kCodePage1252, c) - std::begin(kCodePage1252);
            result += code < std::ssize(kCodePage1252) ? static_cast<char>(0x80 + code) : missing;
        }
    }
    return result;
}

std::wstring FromCodePage1252(std::string_view text) {
    std::wstring result;
    result.reserve(text.size());
    for (const char byte : text) {
        const auto c = static_cast<uint8_t>(byte);
        result += static_cast<wchar_t>(c >= 0x80 && c < 0xA0 ? kCodePage1252[c - 0x80] : c);
    }
    return result;
}

CString FromNarrowText(std::string_view bytes) {
    return IsValidUtf8(bytes) ? FromUtf8(bytes) : FromCodePage1252(bytes);
}

std::string ToNarrowText(std::wstring_view text) {
    std::string bytes = ToCodePage1252(text);
    return FromNarrowText(bytes).Str() == text ? bytes : ToUtf8(text);
}

wchar_t ToLower(wchar_t c) {
    if (c < 0x80) return c >= L'A' && c <= L'Z' ? c + 32 : c;
    return UnicodeLocale() ? static_cast<wchar_t>(towlower_l(static_cast<wint_t>(c), UnicodeLocale())) : c;
}

wchar_t ToUpper(wchar_t c) {
    if (c < 0x80) return c >= L'a' && c <= L'z' ? c - 32 : c;
    return UnicodeLocale() ? static_cast<wchar_t>(towupper_l(static_cast<wint_t>(c), UnicodeLocale())) : c;
}

std::wstring CFormatArgument::Show(wchar_t type, int precision) const {
    const bool real = std::wstring_view(L"eEfFgG").find(type) != std::wstring_view::npos;
    const bool hexadecimal = type == L'x' || type == L'X';
    switch (m_kind) {
    case Kind::Text: return m_text.substr(0, precision < 0 ? std::wstring::npos : static_cast<size_t>(precision));
    case Kind::Real: return RealText(m_real, real ? type : L's', precision);
    case Kind::Unsigned:
        if (type == L'c') return std::wstring(1, static_cast<wchar_t>(m_unsigned));
        if (real) return RealText(static_cast<double>(m_unsigned), type, precision);
        return NumberText(m_unsigned, hexadecimal ? 16 : 10);
    case Kind::Signed: break;
    }
    if (type == L'c') return std::wstring(1, static_cast<wchar_t>(m_signed));
    if (real) return RealText(static_cast<double>(m_signed), type, precision);
    if (hexadecimal) return NumberText(static_cast<uint32_t>(m_signed), 16);
    return NumberText(m_signed);
}

std::wstring FormatWithArguments(std::wstring_view format, std::initializer_list<CFormatArgument> arguments) {
    std::wstring result;
    auto next = arguments.begin();
    const auto character = [&](size_t i) { return i < format.size() ? format[i] : L'\0'; };
    const auto number = [&](size_t& i) {
        int value = 0;
        for (; character(i) >= L'0' && character(i) <= L'9'; i++)
            value = std::min(value * 10 + (format[i] - L'0'), 4096);
        return value;
    };
    for (size_t i = 0; i < format.size(); i++) {
        if (format[i] != L'%') {
            result += format[i];
            continue;
        }
        if (character(++i) == L'%') {
            result += L'%';
            continue;
        }
        bool left = false, zero = false, plus = false;
        for (;; i++) {
            if (character(i) == L'-')
                left = true;
            else if (character(i) == L'0')
                zero = true;
            else if (character(i) == L'+')
                plus = true;
            else if (character(i) != L' ' && character(i) != L'#')
                break;
        }
        const auto width = static_cast<size_t>(number(i));
        int precision = -1;
        if (character(i) == L'.') precision = number(++i);
        if (format.substr(std::min(i, format.size())).starts_with(L"I64")) i += 3;
        while (character(i) == L'l' || character(i) == L'h' || character(i) == L'z') i++;
        const wchar_t type = character(i);
        if (next == arguments.end() || type == 0) continue;
        std::wstring text = next->Show(type, precision);
        if (type == L'X' || type == L'E' || type == L'G')
            std::transform(text.begin(), text.end(), text.begin(), ToUpper);
        if (plus && next->IsNumber() && !text.starts_with(L'-')) text.insert(0, 1, L'+');
        if (text.size() < width) {
            const size_t gap = width - text.size();
            if (left)
                text.append(gap, L' ');
            else if (zero && next->IsNumber())
                text.insert(text.starts_with(L'-') || text.starts_with(L'+'), gap, L'0');
            else
                text.insert(0, gap, L' ');
        }
        result += text;
        ++next;
    }
    return result;
}

template <class Char> int CStringT<Char>::CompareNoCase(View other) const {
    const size_t common = std::min(m_text.size(), other.size());
    for (size_t i = 0; i < common; i++) {
        wchar_t a = static_cast<wchar_t>(m_text[i]), b = static_cast<wchar_t>(other[i]);
        if (a == b) continue;
        if (sizeof(Char) > 1 || (m_text[i] > 0 && other[i] > 0)) a = ToLower(a), b = ToLower(b);
        if (a != b) return a < b ? -1 : 1;
    }
    return (m_text.size() > other.size()) - (m_text.size() < other.size());
}

template <class Char> CStringT<Char>& CStringT<Char>::MakeLower() {
    for (Char& c : m_text)
        if (sizeof(Char) > 1 || c > 0) c = static_cast<Char>(ToLower(static_cast<wchar_t>(c)));
    return *this;
}

template <class Char> CStringT<Char>& CStringT<Char>::MakeUpper() {
    for (Char& c : m_text)
        if (sizeof(Char) > 1 || c > 0) c = static_cast<Char>(ToUpper(static_cast<wchar_t>(c)));
    return *this;
}

template <class Char> int CStringT<Char>::Replace(Char from, Char to) {
    const auto count = std::count(m_text.begin(), m_text.end(), from);
    std::replace(m_text.begin(), m_text.end(), from, to);
    return static_cast<int>(count);
}

template <class Char> int CStringT<Char>::Replace(View from, View to) {
    if (from.empty()) return 0;
    Storage result;
    int count = 0;
    size_t at = 0;
    for (size_t found; (found = m_text.find(from, at)) != Storage::npos; at = found + from.size(), count++)
        result.append(m_text, at, found - at).append(to);
    if (count) m_text = result.append(m_text, at);
    return count;
}

template <class Char> CStringT<Char> CStringT<Char>::Tokenize(View separators, int& start) const {
    const size_t first = start < 0 ? Storage::npos : m_text.find_first_not_of(separators, Start(start));
    if (first == Storage::npos) {
        start = -1;
        return {};
    }
    const size_t last = std::min(m_text.find_first_of(separators, first), m_text.size());
    start = static_cast<int>(last) + 1;
    return View(m_text).substr(first, last - first);
}

template <class Char>
auto CStringT<Char>::Formatted(View format, std::initializer_list<CFormatArgument> arguments) -> Storage {
    if constexpr (sizeof(Char) > 1)
        return FormatWithArguments(format, arguments);
    else
        return ToUtf8(FormatWithArguments(FromUtf8(format), arguments));
}

template class CStringT<wchar_t>;
template class CStringT<char>;
