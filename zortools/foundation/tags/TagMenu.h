#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/containers/HashTable.h"

#include <vector>

class CTags;

enum TagMenuFlags : unsigned {
    TAGMENU_COMPARABLE_ONLY = 0x1, ///< only tags that can be matched back from a produced text
    TAGMENU_NO_CRITERIA = 0x2,     ///< an entry for no tag
    TAGMENU_ALL_TAGS = 0x4,        ///< entries for "<alltags>" and "<allwritabletags>"
};

/// An entry of the menu from which the user picks a tag.
struct TagMenuEntry {
    CString label;
    CString tag; ///< the text to insert
    bool isSubmenu = false;
    std::vector<TagMenuEntry> entries = {};
};

/// A submenu for each class, and below a tag one for its parameters; all sorted. `classes` (null: all) says what is
/// offered, `excludedTypes` (may be null) which value types must not come out. Empty for an empty table.
std::vector<TagMenuEntry> BuildTagMenu(const CTags& tags, unsigned flags, const CHashTable<unsigned>* classes,
                                       const CHashTable<unsigned>* excludedTypes);
