#pragma once

#include "zortools/foundation/graphics/Rect.h"
#include "zortools/foundation/tags/TagMenu.h"

/// Shows the menu of `BuildTagMenu` at that point of the screen and returns the text of the tag that the user picks.
/// `cancelled` (may be null) tells a menu closed without a choice from the entry for no tag.
CString DoPopupMenu(const CTags& tags, const CPoint& point, unsigned flags, const CHashTable<unsigned>* classes,
                    const CHashTable<unsigned>* excludedTypes, bool* cancelled);
