// The tree's check boxes.

#include "zortools/ui/controls/tree/CustomTree.h"

// Changes check states and keeps ancestors in step with what stands below them. SetCheck writes
// the state and moves the item between the per-state counters of its parent, which is m_root for
// the top level. Permission is asked before it is called. A click goes through UserCheckItem,
// which sets the item, then its branch, then climbs the ancestors.
void CCustomTree::SetCheck(HTREEITEM item, _TreeCheckState state, bool notify) {
    if (!item) return;
    --item->m_parent->m_childrenInState[item->m_check];
    ++item->m_parent->m_childrenInState[state];
    item->m_check = state;
    Repaint();
    if (notify) CheckStateChange(item, state);
}

void CCustomTree::SetCheckIfAllowed(HTREEITEM item, _TreeCheckState state, bool notify) {
    if (CanChangeCheckState(item, state)) SetCheck(item, state, notify);
}

void CCustomTree::CheckAll(_TreeCheckState state, bool notify) {
    if (!HasMode(TreeCheckBoxes)) return;
    if (notify) BeginCheckStateChange();
    for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item))
        if (item->m_check != state) SetCheckIfAllowed(item, state, notify);
    if (notify) EndCheckStateChange();
}

void CCustomTree::CheckItems(const CArray<CTreeNode*>& nodes, _TreeCheckState state, bool notify) {
    // With no nodes, all items keep their states instead of getting the opposite one.
    if (nodes.IsEmpty()) return;
    if (notify) BeginCheckStateChange();
    CheckAll(state == TreeUnchecked ? TreeChecked : TreeUnchecked, true);
    for (const HTREEITEM item : FindItems(nodes))
        if (item->m_check != state) SetCheckIfAllowed(item, state, notify);
    if (notify) EndCheckStateChange();
}

void CCustomTree::InvertCheck(bool notify) {
    if (!HasMode(TreeCheckBoxes)) return;
    if (notify) BeginCheckStateChange();
    for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item))
        if (item->m_check != TreeMixed)
            SetCheckIfAllowed(item, item->m_check == TreeUnchecked ? TreeChecked : TreeUnchecked, notify);
    if (notify) EndCheckStateChange();
}

void CCustomTree::SetParentGrayState(HTREEITEM item, bool notify) {
    if (!HasMode(TreeCheckBoxes)) return;
    while ((item = GetParentItem(item))) SetCheckIfAllowed(item, TreeMixed, notify);
}

_TreeCheckState CCustomTree::GetCheckLevelState(HTREEITEM item, bool recurse, _TreeCheckState state) const {
    if (!item) return TreeNoCheck;
    if (state != TreeNoCheck && state != item->m_check) return TreeMixed;
    const HTREEITEM parent = GetParentItem(item);
    // Reads the counters through m_parent, since `parent` is null at the top level. If two of
    // three siblings are checked, a checked item compares 2 with 3 and the level is mixed.
    if (item->m_parent->m_childrenInState[item->m_check] != GetChildCount(parent)) return TreeMixed;
    for (HTREEITEM other = GetChildItem(parent); recurse && other; other = NextBelow(other, parent))
        if (other->m_check != item->m_check) return TreeMixed;
    return item->m_check;
}

bool CCustomTree::RecurseCheckItem(HTREEITEM top, _TreeCheckState state) {
    std::vector<HTREEITEM> refusing;
    VisitChildrenFirst(top, [&](HTREEITEM item) {
        SetCheckIfAllowed(item, state, true);
        if (item->m_check != state) refusing.push_back(item);
    });
    // Only now, or the walk would check the ancestors again.
    for (const HTREEITEM item : refusing) SetParentGrayState(item, true);
    return refusing.empty();
}

void CCustomTree::UserCheckItem(HTREEITEM item, _TreeCheckState state) {
    if (!HasMode(TreeCheckBoxes) || !CanChangeCheckState(item, state)) return;
    BeginCheckStateChange();
    if (CanChangeCheckState(item, state)) { // the bracket's start may have changed the owner's mind
        SetCheck(item, state, true);
        // The item was set first so that a refusal below can still turn it mixed. The ancestors
        // have then been offered the mixed state too, so the climb is skipped.
        if (RecurseCheckItem(item, state)) {
            // A level that agrees passes its state up: with both children checked, the parent is
            // checked too. If the parent's own siblings differ from it, the climb stops there.
            for (; GetParentItem(item); item = item->m_parent) {
                const _TreeCheckState common = GetCheckLevelState(item, false, TreeNoCheck);
                if (common == TreeMixed) break;
                SetCheckIfAllowed(item->m_parent, common, true);
            }
            // Starts above the level that disagrees; after a climb to the top no parent is left.
            SetParentGrayState(item, true);
        }
    }
    EndCheckStateChange();
}

void CCustomTree::CheckSelectionByClick(HTREEITEM clicked) {
    BeginCheckStateChange();
    if (!clicked->m_selected) SelectItem(clicked);
    // Fixed before the loop, because checking the selected items may change the clicked one. Mixed
    // becomes unchecked.
    const _TreeCheckState state = clicked->m_check == TreeUnchecked ? TreeChecked : TreeUnchecked;
    for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item)) UserCheckItem(item, state);
    EndCheckStateChange();
}
