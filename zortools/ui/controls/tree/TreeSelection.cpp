// The tree's selection, and editing and deleting what is selected.

#include "zortools/ui/controls/tree/CustomTree.h"

#include <QLineEdit>
#include <QScopedValueRollback>

HTREEITEM CCustomTree::GetFirstSelectedItem() const {
    // A count above zero means that the tree has items, so the root item can be read below. It is
    // tested by itself because the search starts after the item it is given.
    if (m_selectedCount == 0) return nullptr;
    return GetRootItem()->m_selected ? GetRootItem() : GetNextSelectedItem(GetRootItem());
}

HTREEITEM CCustomTree::GetNextSelectedItem(HTREEITEM item, bool siblingsOnly) const {
    do item = siblingsOnly ? GetNextSiblingItem(item) : GetNextItem(item);
    while (item && !item->m_selected);
    return item;
}

HTREEITEM CCustomTree::GetPrevSelectedItem(HTREEITEM item, bool siblingsOnly) const {
    do item = siblingsOnly ? GetPrevSiblingItem(item) : GetPrevItem(item);
    while (item && !item->m_selected);
    return item;
}

// The top item counts as well, and a null one gives false. With expandedOnly, the children of
// collapsed items are not looked at.
bool CCustomTree::IsAllChildsSelected(HTREEITEM top, bool expandedOnly) const {
    for (HTREEITEM item = top; item; item = NextBelow(item, top, !expandedOnly || item->m_expanded))
        if (!item->m_selected) return false;
    return top != nullptr;
}

// Flag and count change together, and a call that changes nothing returns first. Selecting the
// same item twice therefore counts it once, which the loops that stop at a count of zero rely on.
void CCustomTree::SetItemSelected(HTREEITEM item, bool selected) {
    if (!item || item->m_selected == selected) return;
    item->m_selected = selected;
    m_selectedCount += selected ? 1 : -1;
    Repaint();
}

void CCustomTree::ClearSelection() {
    // If the caret was the only selected item, the count is now 0 and the loop ends before its
    // first step, however large the tree is. Nothing is reported from here; that is left to the
    // caller.
    SetItemSelected(GetCaretItem(), false); // mostly the only one
    for (HTREEITEM item = GetRootItem(); item && m_selectedCount > 0; item = GetNextItem(item))
        SetItemSelected(item, false);
}

/// Screen readers ask Qt for the selection. A large one is kept from it: each row that it draws searches the ranges.
void CCustomTree::MirrorSelection() {
    constexpr int kLargestMirrored = 200;
    QItemSelection selection;
    HTREEITEM item = nullptr;
    // With 201 selected items the loop does not run, and the empty selection passed on below
    // clears Qt's.
    for (int i = 0; m_selectedCount <= kLargestMirrored && i < m_selectedCount; ++i) {
        item = item ? GetNextSelectedItem(item) : GetFirstSelectedItem();
        selection.append(QItemSelectionRange(indexFromItem(item)));
    }
    selectionModel()->select(selection, QItemSelectionModel::ClearAndSelect);
}

// Brackets nest: after two Begins the first End lowers the depth from 2 to 1 silently, and the
// second reaches 0 and reports. A single-selection tree leaves the depth at 0, where End does
// nothing.
void CCustomTree::BeginMultiSelection() {
    if (!IsSingle()) ++m_selectionDepth;
}

void CCustomTree::EndMultiSelection() {
    if (m_selectionDepth > 0 && --m_selectionDepth == 0) ReportSelection(GetFirstSelectedItem());
}

// The count decides which notice goes out. An empty selection also goes through SelectionChange,
// with the item passed as not selected.
void CCustomTree::ReportSelection(HTREEITEM item) {
    if (m_selectedCount > 1)
        OnMultiSelectionChanged();
    else
        SelectionChange(item, IsItemSelected(item));
}

/// Brings the item into view and selects nothing.
void CCustomTree::PlaceCaret(HTREEITEM item) {
    // Qt calls currentChanged from within setCurrentItem; without the flag it would select the
    // item and deselect the previous one.
    const QScopedValueRollback quiet(m_placingCaret, true);
    for (HTREEITEM above = GetParentItem(item); above; above = GetParentItem(above)) Expand(above, true);
    setCurrentItem(item, 0, QItemSelectionModel::NoUpdate);
}

// This adds to the selection; callers that want the item alone call ClearSelection first.
void CCustomTree::MoveCaret(HTREEITEM item) {
    PlaceCaret(item);
    SetItemSelected(item, true);
    ReportSelection(item);
}

void CCustomTree::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QTreeWidget::currentChanged(current, previous);
    if (m_placingCaret) return;
    // One of Qt's keys has moved the caret.
    const auto item = static_cast<HTREEITEM>(itemFromIndex(current));
    // Only the item that the caret left is deselected. An invalid index gives a null item, which
    // SetItemSelected ignores.
    SetItemSelected(static_cast<HTREEITEM>(itemFromIndex(previous)), false);
    SetItemSelected(item, true);
    ReportSelection(item);
}

void CCustomTree::SelectItem(HTREEITEM item) {
    // The anchor is set even when the selection already fits and the method returns below.
    m_anchor = item;
    const bool isSelection = item == GetCaretItem() && (item ? item->m_selected : m_selectedCount == 0);
    // With multiple selection, a selected caret does not prove that it is the only one, so the
    // method goes on and clears the others.
    if (isSelection && (IsSingle() || !item)) return;
    ClearSelection();
    MoveCaret(item);
    if (item && SelectsChildren()) SelectChild(item, TreeSelect | TreeExpandedLevels);
}

// The top item itself stays as it is. TreeInvert outranks TreeSelect, and with neither the
// children are deselected.
void CCustomTree::SelectChild(HTREEITEM top, int flags) {
    if (IsSingle() || !GetChildItem(top) || (top && (flags & TreeExpandedLevels) && !top->m_expanded)) return;
    BeginMultiSelection();
    for (HTREEITEM item = GetChildItem(top); item;) {
        SetItemSelected(item, flags & TreeInvert ? !item->m_selected : (flags & TreeSelect) != 0);
        // Without a level flag the walk stays on the direct children; TreeExpandedLevels enters
        // expanded items only, TreeAllLevels enters them all.
        item = NextBelow(item, top, (flags & TreeAllLevels) || ((flags & TreeExpandedLevels) && item->m_expanded));
    }
    EndMultiSelection();
}

void CCustomTree::SelectBranch(HTREEITEM item, bool withChildren) {
    SetItemSelected(item, true);
    if (withChildren) SelectChild(item, TreeSelect | TreeAllLevels);
}

bool CCustomTree::SelectItems(HTREEITEM from, HTREEITEM to, bool childrenMode) {
    if (IsSingle() || !from || !to) return false;
    BeginMultiSelection();
    ClearSelection();
    // The caret goes to the requested end before the two ends may be swapped. This also expands
    // the branches above it.
    MoveCaret(to);
    const bool isRange = !childrenMode || IsSibling(from, to);
    // Where children go with their parents, a range needs siblings. Otherwise the target alone is
    // selected, becomes the anchor, and the result is false.
    if (!isRange) from = m_anchor = to;

    HTREEITEM item = from;
    while (item && item != to) item = GetNextItem(item);
    // The forward walk ran off the end, so the target comes first. From row 5 to row 2 becomes
    // from 2 to 5.
    if (!item) std::swap(from, to);
    // The last item may lie in a collapsed branch, which the walk must not run past.
    for (item = from; item && item != to; item = childrenMode ? item->m_next : GetNextVisibleItem(item)) {
        SelectBranch(item, childrenMode);
        // The target is hidden below this collapsed item, so the next visible row would already be
        // past it. The target is still selected after the loop.
        if (!item->m_expanded && IsInBranch(to, item)) break;
    }
    SelectBranch(to, childrenMode);
    EndMultiSelection();
    return isRange;
}

void CCustomTree::SelectItems(const CArray<CTreeNode*>& nodes, bool withChildren) {
    if (IsSingle()) return;
    BeginMultiSelection();
    ClearSelection();
    // An empty result leaves the selection cleared; otherwise the first item found gets the caret.
    const std::vector<HTREEITEM> items = FindItems(nodes);
    if (!items.empty()) MoveCaret(items.front());
    for (const HTREEITEM item : items) SelectBranch(item, withChildren);
    EndMultiSelection();
}

bool CCustomTree::EditItem(HTREEITEM item) {
    if (!item || state() == EditingState || !UserCanRenameItem(item)) return false;
    // The edited item has to be the current one, because GetEditControl looks for the editor at
    // the current index.
    SelectItem(item);
    editItem(item);
    return true;
}

QLineEdit* CCustomTree::GetEditControl() const {
    return state() == EditingState ? qobject_cast<QLineEdit*>(indexWidget(currentIndex())) : nullptr;
}

void CCustomTree::EndLabelEdit(HTREEITEM item, CString text) {
    if (!item || text == GetItemText(item)) return;
    const QPersistentModelIndex place = indexFromItem(item); // the owner may refill the tree
    // If the owner removed the item, the persistent index is no longer valid and the pointer is
    // not used again.
    if (UserRenameItem(item, text) && place.isValid()) SetItemText(item, text);
}

/// The item that takes the selection's place; it stands in no selected branch.
HTREEITEM CCustomTree::FindUnselectedNeighbour() const {
    // The selection must not be empty, as first is read below. First comes earliest in tree order,
    // so its previous sibling and its parent are unselected. With rows 1 to 4 as siblings,
    // selecting 2 and 3 gives 4, selecting 2 to 4 gives 1, and selecting all gives the parent.
    const HTREEITEM first = GetFirstSelectedItem();
    HTREEITEM item = first;
    while (item && item->m_selected) item = item->m_next;
    return item ? item : first->m_previous ? first->m_previous : GetParentItem(first);
}

void CCustomTree::UserDeleteSelectedItems(bool selectNeighbour) {
    if (m_selectedCount == 0) return;
    BeginMultiSelection();
    // The neighbour is worked out while the selection still exists. A persistent index shows later
    // whether the item survived the deletions.
    const QPersistentModelIndex neighbour = indexFromItem(selectNeighbour ? FindUnselectedNeighbour() : nullptr);
    for (HTREEITEM item = GetFirstSelectedItem(); item;) {
        // Fetched before the deletion, which takes the item and its whole branch away. An item
        // that stays is followed by the next selected one, possibly inside its own branch.
        HTREEITEM afterBranch = GetNextItem(item, false);
        if (UserCanDeleteItem(item) && UserDeleteItem(item))
            item = !afterBranch || afterBranch->m_selected ? afterBranch : GetNextSelectedItem(afterBranch);
        else
            item = GetNextSelectedItem(item);
    }
    // Items that could not be deleted remain selected, and then the neighbour is not.
    if (m_selectedCount == 0 && neighbour.isValid()) SelectItem(static_cast<HTREEITEM>(itemFromIndex(neighbour)));
    EndMultiSelection();
}

bool CCustomTree::UserCanDeleteSelectedItems() {
    // One refusal is enough for false, while an empty selection gives true.
    for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item))
        if (!UserCanDeleteItem(item)) return false;
    return true;
}
