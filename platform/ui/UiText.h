#pragma once

#include "platform/core/TextTable.h"

/// A text for a window, given by its number in the text tables or as it is. An unknown number gives an empty text.
struct UiText : CString {
    UiText() = default;
    UiText(const CString& text) : CString(text) {}
    UiText(const wchar_t* text) : CString(text) {}
    template <class Id>
    requires std::is_integral_v<Id> || std::is_enum_v<Id> UiText(Id id)
        : CString(FindText(static_cast<unsigned>(id))) {}
};
