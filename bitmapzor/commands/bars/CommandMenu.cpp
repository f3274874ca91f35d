/*
 * Puts commands into menus. One overload turns the command's placement into a menu and a position
 * with `FindPlace`, inserts the frame's own item for the command there, then adds the separator
 * that the placement asks for. The other inserts a new entry at a position that the caller gives.
 * Positions count separators too, and a group is the run of items between two of them.
 */
#include "bitmapzor/commands/bars/CommandMenu.h"

#include "bitmapzor/commands/frame/CommandFrameWnd.h"

namespace {

int GetCount(const CCustomMenu& menu) { return int(menu.GetMenuItemCount()); }

/// The first separator from that position on, or the menu's end.
int FindSeparator(const CCustomMenu& menu, int position) {
    while (position < GetCount(menu) && !menu.GetItem(unsigned(position))->isSeparator()) ++position;
    return position;
}

int GetPositionByReference(const CCustomMenu& menu, int reference, const CommandPlacement& placement) {
    if (placement.kind & PLACE_BEFORE_GROUP) {
        while (reference > 0 && !menu.GetItem(unsigned(reference))->isSeparator()) --reference;
        // This is the separator that opens the group, so the item lands in front of it; in the
        // first group the search stops at 0.
        return reference;
    }
    if (placement.kind & PLACE_AFTER_GROUP) return FindSeparator(menu, reference);
    const bool hasOffset = placement.kind & PLACE_WITH_OFFSET;
    // With the reference at 4, "after" gives 5, or 6 with an offset of 2; "before" gives 4, or 2
    // with that offset.
    if (placement.kind & PLACE_AFTER) return reference + (hasOffset ? placement.GetOffset() : 1);
    return reference - (hasOffset ? placement.GetOffset() : 0);
}

/// Appends the separators that are missing.
int GetPositionInGroup(CCustomMenu& menu, const CommandPlacement& placement) {
    int start = 0;
    for (int group = 0; group < placement.GetGroup(); ++group) {
        start = FindSeparator(menu, start) + 1;
        // With three items, no separator and group 1 wanted, `start` becomes 4, past the count of
        // 3; the appended separator makes 4 the menu's end, where the new group begins.
        if (start > GetCount(menu)) menu.AppendMenuW(MF_SEPARATOR);
    }
    // In group 0 the item goes to the group's end even with `PLACE_FIRST_IN_GROUP`.
    return placement.kind & PLACE_FIRST_IN_GROUP && start > 0 ? start : FindSeparator(menu, start);
}

MenuPosition FindPlace(const CCommandMgr& manager, CCustomMenu& menu, const CommandPlacement& placement) {
    if (placement.IsRelative()) {
        const unsigned id = manager.GetReferenceId(placement);
        unsigned reference;
        CCustomMenu* holder = id ? menu.FindMenuOption(id, reference, true) : nullptr;
        // The position counts within the menu that holds the reference, which need not be the one
        // passed in.
        if (holder) return {holder, unsigned(GetPositionByReference(*holder, int(reference), placement))};
    } else if (placement.kind & PLACE_IN_GROUP) {
        return {&menu, unsigned(GetPositionInGroup(menu, placement))};
    } else if (placement.kind & PLACE_AT) {
        return {&menu, unsigned(placement.GetRank())};
    }
    return {&menu, kNoMenuPosition};
}

}

bool AddCommandToMenu(CCommandMgr& manager, CZorCommand* command, CCommandMenu* menu) {
    if (!command || !menu || command->IsHidden() || !command->IsInMenu()) return false;
    const CommandPlacement& placement = command->GetMenuPosition();
    CMenuItem* item = manager.GetCommandWnd()->GetCommandItem(command);
    if (!item) return false;
    const auto [holder, position] = FindPlace(manager, *menu, placement);
    holder->InsertItem(position, item);

    const bool hasOffset = placement.IsRelative() && placement.kind & PLACE_WITH_OFFSET;
    // The sign picks the side: positive puts the separator below the item, negative above, zero
    // adds none. With an offset only the low byte counts, so 0xFF reads as −1. The item is looked
    // up again by its id because `kNoMenuPosition` is not its real index.
    if (const int separator = hasOffset ? int8_t(placement.separator) : placement.separator)
        holder->InsertMenuW(GetMenuPositionFromID(holder, item->GetId()) + (separator > 0),
                            MF_BYPOSITION | MF_SEPARATOR);
    return true;
}

unsigned AddCommandToMenu(CCommandMenu* menu, CCommandMgr* manager, uint32_t id, unsigned position, unsigned flags) {
    CZorCommand* command = menu && manager ? manager->GetCommandById(id) : nullptr;
    const CMenuItem* model = command ? manager->GetCommandWnd()->GetCommandItem(command) : nullptr;
    if (!model) return position;
    // The frame's item is only a model here: the new entry takes its id and icon, and the item
    // itself stays where it is.
    menu->InsertMenuW(position, flags, model->GetId(), command->GetMenuName(false), model->icon());
    return position + 1;
}
