#include "platform/core/CodePage.h"

#include <iconv.h>

namespace {

/// Without `missing` a unit that cannot be converted is a failure; with it, it is replaced.
template <class To, class From>
std::optional<std::basic_string<To>> Convert(std::basic_string_view<From> text, const char* from, const char* to,
                                             std::optional<To> missing) {
    const iconv_t converter = iconv_open(to, from);
    if (converter == iconv_t(-1)) return {};
    constexpr size_t kLongestCharacter = 8; // with the shifts of encodings that have states
    std::basic_string<To> result(kLongestCharacter * (text.size() + 1), To());
    char* in = reinterpret_cast<char*>(const_cast<From*>(text.data()));
    char* out = reinterpret_cast<char*>(result.data());
    size_t inLeft = text.size() * sizeof(From), outLeft = result.size() * sizeof(To);
    while (inLeft > 0 && iconv(converter, &in, &inLeft, &out, &outLeft) == size_t(-1) && missing && outLeft > 0) {
        *reinterpret_cast<To*>(out) = *missing;
        in += sizeof(From), inLeft -= sizeof(From);
        out += sizeof(To), outLeft -= sizeof(To);
    }
    iconv(converter, nullptr, nullptr, &out, &outLeft); // a letter may be waiting for its accent
    iconv_close(converter);
    if (inLeft > 0) return {};
    result.resize(result.size() - outLeft / sizeof(To));
    return result;
}

}

std::optional<std::wstring> FromCodePage(std::string_view bytes, const std::string& encoding) {
    return Convert<wchar_t>(bytes, encoding.c_str(), "WCHAR_T", {});
}

std::optional<std::string> ToCodePage(std::wstring_view text, const std::string& encoding, char missing) {
    return Convert<char>(text, "WCHAR_T", encoding.c_str(), missing);
}
