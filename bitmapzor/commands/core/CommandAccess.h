#pragma once

#include "platform/core/VirtualKeys.h"

#include <compare>
#include <cstddef>
#include <vector>

/// A shortcut: a virtual key, and `KeyModifiers` that include `KEY_VIRTUAL`.
struct KeyAccess {
    unsigned key = 0;
    unsigned modifiers = 0;
    auto operator<=>(const KeyAccess&) const = default;
};

enum CommandAccessOptions : unsigned {
    ACCESS_NO_MENU = 0x10,
    ACCESS_CONTEXT_MENU = 0x20,
    ACCESS_TOOLBAR = 0x40,
    ACCESS_TOOLBAR_MENU = 0x80, ///< the button has a drop-down menu
    ACCESS_HIDDEN = 0x100,      ///< neither menu item nor button
    ACCESS_BITMAP = 0x200,
};

/// Where a menu item or a toolbar button goes, and what the placement's value means. Without any it is appended.
enum CommandPlacementKind : unsigned {
    PLACE_BY_COMMAND = 0x1, ///< before the command whose id is the value
    PLACE_BY_ITEM = 0x2,    ///< before the item whose window id is the value
    PLACE_AT = 0x4,         ///< at the position `value >> 16`; on a toolbar, with a group, that far behind its end
    PLACE_IN_GROUP = 0x8,   ///< behind as many separators as the value's low byte says, ranked by `value >> 16`

    PLACE_AFTER = 0x10,           ///< after the reference
    PLACE_BEFORE_GROUP = 0x20,    ///< menus: before the separator that begins the reference's group
    PLACE_AFTER_GROUP = 0x40,     ///< menus: at the end of the reference's group
    PLACE_WITH_OFFSET = 0x80,     ///< menus: `separator >> 16` items away from the reference
    PLACE_FIRST_IN_GROUP = 0x100, ///< menus: at the start of the numbered group
};

struct CommandPlacement {
    unsigned kind = 0;
    int separator = 0; ///< positive: one follows the item; negative: one precedes it
    int value = 0;

    bool IsRelative() const { return kind & (PLACE_BY_COMMAND | PLACE_BY_ITEM); }
    int GetGroup() const { return value & 0xFF; }
    int GetRank() const { return value >> 16; }
    int GetOffset() const { return separator >> 16; }
};

/// How the user reaches a command: its shortcuts, its picture, and its places in menu and toolbar.
class CCommandAccess {
public:
    CCommandAccess() = default;
    CCommandAccess(unsigned key, unsigned modifiers, unsigned options) { SetAccess(key, modifiers, options); }

    /// Without `KEY_VIRTUAL` the key is a character, which brings the modifiers that it needs in place of the given
    /// ones. A key of 0 adds nothing.
    void AddKeyAccess(unsigned key, unsigned modifiers);
    void SetKeyAccess(unsigned key, unsigned modifiers);
    /// Replaces the shortcuts and adds to the options.
    void SetAccess(unsigned key, unsigned modifiers, unsigned options);
    void SetOptions(unsigned options) { m_options = options; }
    /// Numbers of pictures; the mask, unless 0, tells the opacity.
    void SetBitmap(unsigned bitmapId, unsigned maskId = 0);
    void SetMenuPosition(unsigned kind, int value, int separator = 0) { m_menu = {kind, separator, value}; }
    void SetToolbarPosition(unsigned kind, int value, int separator = 0) { m_toolbar = {kind, separator, value}; }

    const CommandPlacement& GetMenuPosition() const { return m_menu; }
    const CommandPlacement& GetToolbarPosition() const { return m_toolbar; }
    const std::vector<KeyAccess>& GetKeys() const { return m_keys; }
    /// 0 without shortcuts; any other index outside the list throws.
    unsigned GetKey(int index) const { return m_keys.empty() ? 0 : m_keys.at(std::size_t(index)).key; }
    unsigned GetModifier(int index) const { return m_keys.empty() ? 0 : m_keys.at(std::size_t(index)).modifiers; }
    int GetKeyNbr() const { return int(m_keys.size()); }
    bool HasKeyShortcut() const { return !m_keys.empty(); }
    unsigned GetOptions() const { return m_options; }
    unsigned GetBitmapID() const { return m_bitmapId; }
    unsigned GetBitmapMaskID() const { return m_maskId; }

    bool IsInMenu() const { return !(m_options & ACCESS_NO_MENU); }
    bool IsInContextualMenu() const { return m_options & ACCESS_CONTEXT_MENU; }
    bool IsInToolbar() const { return m_options & ACCESS_TOOLBAR; }
    bool HasToolbarMenu() const { return m_options & ACCESS_TOOLBAR_MENU; }
    bool IsHidden() const { return m_options & ACCESS_HIDDEN; }
    bool HasBitmap() const { return m_options & ACCESS_BITMAP; }

private:
    std::vector<KeyAccess> m_keys;
    unsigned m_options = 0;
    unsigned m_bitmapId = 0, m_maskId = 0;
    CommandPlacement m_menu, m_toolbar;
};
