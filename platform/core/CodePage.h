#pragma once

#include <optional>
#include <string>
#include <string_view>

// Text in any encoding that the system knows, named like "CP1251" or "BIG5".

/// Nothing when the encoding is unknown or the bytes are no text in it.
std::optional<std::wstring> FromCodePage(std::string_view bytes, const std::string& encoding);
/// Characters that the encoding lacks become `missing`. Nothing when the encoding is unknown.
std::optional<std::string> ToCodePage(std::wstring_view text, const std::string& encoding, char missing);
