#pragma once

#include "platform/core/Text.h"

#include <span>
#include <vector>

/// Joined to a tag's or a parameter's value type.
enum TagFlags : uint32_t {
    TAGFLAG_NOCOMPARE = 0x01000000,        ///< the value cannot be matched back from a produced text
    TAGFLAG_FINAL = 0x02000000,            ///< the picker offers no parameters below it
    TAGFLAG_NOEXPANDWRITABLE = 0x04000000, ///< nor when it offers only what can be matched back
};

/// A parameter of tags: one step that converts a value.
struct _TagParametersList {
    const wchar_t* name;
    uint32_t appliesTo;
    uint32_t result; ///< value type and TagFlags
    unsigned nameId;
    unsigned exampleId = 0;
};

std::span<const _TagParametersList> GetTagParameters();
/// Null when no parameter has that name.
const _TagParametersList* FindTagParameter(const CString& name);
/// "(a(b(c)))" gives a, b and c.
std::vector<CString> SplitTagParameters(std::wstring_view text);
