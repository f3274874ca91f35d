#pragma once

#include "platform/core/Text.h"

/// A text in which tags are replaced in place, such as that of a rich edit. Positions are in the text's own units; a
/// range ends before `end`. A line break takes one position and reads as "\n".
class CEditableText {
public:
    virtual int GetTextLength() const = 0;
    virtual CString GetTextRange(int start, int end) const = 0;
    /// -1 when the character does not come at or after `start`.
    virtual int FindCharacter(wchar_t character, int start) const = 0;
    virtual void SetSel(int start, int end) = 0;
    virtual void ReplaceSel(const CString& text) = 0;

protected:
    ~CEditableText() = default;
};
