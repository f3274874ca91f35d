/*
 * Brings shortcuts given as characters or as virtual keys into one form, a virtual key with
 * modifiers, before they join the list.
 */
#include "bitmapzor/commands/core/CommandAccess.h"

#include "platform/core/Text.h"
#include "platform/ui/QtKeys.h"

void CCommandAccess::AddKeyAccess(unsigned key, unsigned modifiers) {
    if (key == 0) return;
    if (!(modifiers & KEY_VIRTUAL)) {
        const auto character = wchar_t(key), capital = ToUpper(character);
        // "A" becomes the A key with Shift, and "a" the same key without it.
        modifiers = KEY_VIRTUAL | (character != ToLower(character) ? unsigned(KEY_SHIFT) : 0);
        // The control characters Backspace, Tab, Return and Escape have their keys' numbers.
        if (key >= ' ') key = ToVirtualKey(QKeyCombination(Qt::Key(capital)));
    }
    // A character for which `ToVirtualKey` gives 0 adds no shortcut.
    if (key != 0) m_keys.push_back({key, modifiers});
}

void CCommandAccess::SetKeyAccess(unsigned key, unsigned modifiers) {
    m_keys.clear();
    AddKeyAccess(key, modifiers);
}

void CCommandAccess::SetAccess(unsigned key, unsigned modifiers, unsigned options) {
    SetKeyAccess(key, modifiers);
    m_options |= options;
}

void CCommandAccess::SetBitmap(unsigned bitmapId, unsigned maskId) {
    m_bitmapId = bitmapId;
    m_maskId = maskId;
    m_options |= ACCESS_BITMAP;
}
