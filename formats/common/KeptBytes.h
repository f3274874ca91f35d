#pragma once

#include "3dzor/scene/materials/Material.h"

#include <string>
#include <string_view>

// What a binary file says of a material and scenes have no place for goes back into the next file of that format.

inline void KeepBytes(C3DMaterial& material, uint32_t format, std::string_view bytes) {
    if (bytes.empty()) return;
    std::wstring text(1, wchar_t(format));
    for (const char byte : bytes) text += wchar_t(static_cast<unsigned char>(byte));
    material.SetExtras({.statements = {{.keyword = {}, .arguments = CString(text)}}});
}

/// Empty for a material of another format.
inline std::string GetKeptBytes(const C3DMaterial& material, uint32_t format) {
    std::string bytes;
    for (const auto& [keyword, text, file] : material.GetExtras().statements)
        if (keyword.IsEmpty() && text.Str().starts_with(wchar_t(format)))
            for (const wchar_t byte : text.Str().substr(1)) bytes += static_cast<char>(byte);
    return bytes;
}
