#include "platform/core/TerminalText.h"

std::string ToTerminalText(CString text) {
    const auto isCommand = [](wchar_t c) { return (c < L' ' && c != L'\n') || (c >= L'\x7F' && c < L'\xA0'); };
    std::ranges::replace_if(text.Str(), isCommand, L'?');
    return ToUtf8(text);
}
