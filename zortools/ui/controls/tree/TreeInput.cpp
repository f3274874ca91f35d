// The tree under mouse and keyboard.

#include "zortools/ui/controls/tree/CustomTree.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScopedValueRollback>

namespace {

constexpr quint64 kShortestDragPressMs = 80; // a quicker move is a sloppy click

}

// m_placingCaret makes currentChanged return early, so a caret that Qt sets here selects nothing
// and reports nothing. The next press reads m_focusedByPress.
void CCustomTree::focusInEvent(QFocusEvent* event) {
    const QScopedValueRollback quiet(m_placingCaret, true); // Qt puts a missing caret on the first item
    QTreeWidget::focusInEvent(event);
    m_focusedByPress = event->reason() == Qt::MouseFocusReason;
}

void CCustomTree::mousePressEvent(QMouseEvent* event) {
    // The flag is read and cleared before any return, so a press with another button uses it up
    // too.
    const bool bringsFocus = std::exchange(m_focusedByPress, false);
    unsigned hit;
    const HTREEITEM item = HitTest(event->pos(), &hit);
    if (event->button() != Qt::LeftButton) return;
    // With multiple selection, a press that only brings the focus and misses icon, label and
    // button leaves the selection as it was; further down it could have cleared it.
    if (bringsFocus && !IsSingle() && !(hit & (TreeHitIcon | TreeHitLabel | TreeHitButton))) return;

    if (hit & (TreeHitIcon | TreeHitLabel)) m_press = Press{event->pos(), event->timestamp()};
    if (hit & TreeHitButton)
        Expand(item, !item->m_expanded);
    else if (hit & TreeHitCheckBox)
        return; // it changes at the release
    else if (IsSingle())
        SelectItem(item);
    else if (hit & (TreeHitNowhere | TreeHitRight))
        SelectItem(nullptr);
    else
        SelectByClick(item, event->modifiers());
}

// The bracket lets the nested calls open and close their own; the outermost end reports the final
// selection.
void CCustomTree::SelectByClick(HTREEITEM item, Qt::KeyboardModifiers keys) {
    BeginMultiSelection();
    if (keys.testFlag(Qt::ControlModifier)) {
        ToggleByClick(item, keys.testFlag(Qt::ShiftModifier));
    } else if (keys.testFlag(Qt::ShiftModifier)) {
        // Without an anchor the clicked item is both ends, so the range is that one item.
        if (!m_anchor) m_anchor = item;
        SelectItems(m_anchor, item, SelectsChildren());
    } else {
        ClearSelection();
        if (GetParentItem(item)) m_anchor = item;
        MoveCaret(item);
    }
    EndMultiSelection();
}

void CCustomTree::ToggleByClick(HTREEITEM item, bool shift) {
    // Where children go with their parent, the selection stays among siblings. An item elsewhere
    // starts a new one with its whole branch.
    if (SelectsChildren() && !IsSibling(item, m_anchor)) {
        ClearSelection();
        MoveCaret(item);
        // With Shift the test covers the item and what is expanded below it, so a partly selected
        // branch is completed first and cleared by the next such click.
        SelectBranch(item, true);
    } else if (shift ? !IsAllChildsSelected(item, true) : !item->m_selected) {
        SelectBranch(item, SelectsChildren());
        if (shift) SelectChild(item, TreeSelect | TreeExpandedLevels);
    } else {
        // SelectChild without TreeSelect deselects. A collapsed item takes its descendants along,
        // or they would stay selected out of sight.
        SetItemSelected(item, false);
        if (shift || SelectsChildren() || !item->m_expanded) SelectChild(item, TreeAllLevels);
    }
    m_anchor = item;
    // Ctrl+click on the only selected item brings the count from 1 to 0; this sets it back to 1.
    if (HasMode(TreeKeepOne) && m_selectedCount == 0) SetItemSelected(item, true);
}

void CCustomTree::mouseMoveEvent(QMouseEvent* event) {
    if (m_press && (event->pos() - m_press->point).manhattanLength() >= QApplication::startDragDistance()) {
        // The press is used up whether or not a drag follows. If the distance is reached after 50
        // ms, which is below 80, this press starts no drag, however far the mouse goes on.
        const Press press = *std::exchange(m_press, std::nullopt);
        // The item is looked up where the button went down, as the pointer may already be over
        // another row.
        const HTREEITEM item = HitTest(press.point);
        if (event->timestamp() - press.time >= kShortestDragPressMs && (!m_tree || GetItemNode(item)))
            BeginDrag(item, press.point);
    }
    if (m_drag.mode == TreeDragInside)
        OnDrag(event->pos());
    else if (!event->buttons())
        QTreeWidget::mouseMoveEvent(event);
}

void CCustomTree::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    m_press.reset();
    // The end of an inside drag returns here, so a release over a check box does not change it as
    // well.
    if (m_drag.mode == TreeDragInside) return Drop(event->pos(), event->modifiers().testFlag(Qt::ControlModifier));
    unsigned hit;
    const HTREEITEM item = HitTest(event->pos(), &hit);
    if (hit & TreeHitCheckBox) CheckSelectionByClick(item);
}

void CCustomTree::mouseDoubleClickEvent(QMouseEvent* event) {
    unsigned hit;
    const HTREEITEM item = HitTest(event->pos(), &hit);
    // Qt sends a double click in place of the second press, and a release still follows. The check
    // box changes at that release, so changing it here would count the click twice.
    if (event->button() != Qt::LeftButton || (hit & TreeHitCheckBox)) return;
    // The button toggles here too, otherwise the second of two quick clicks on it would be lost.
    if ((hit & TreeHitButton) || ((hit & TreeHitItem) && !HasMode(TreeDoubleClickKeepsExpansion)))
        Expand(item, !item->m_expanded);
    if (!(hit & TreeHitButton)) DoubleClick(item, hit);
}

void CCustomTree::contextMenuEvent(QContextMenuEvent* event) {
    // A menu opened by key belongs to the caret and is treated as a hit on its label, or on
    // nothing if there is no caret.
    unsigned hit = GetCaretItem() ? TreeHitLabel : TreeHitNowhere;
    const HTREEITEM item = event->reason() == QContextMenuEvent::Mouse ? HitTest(event->pos(), &hit) : GetCaretItem();
    SelectItem(item);
    ShowRightMenu(item, hit);
}

bool CCustomTree::HandleClipboardKey(const QKeyEvent& event) {
    if (!event.modifiers().testFlag(Qt::ControlModifier)) return false;
    switch (event.key()) {
    case Qt::Key_C: return OnCopy();
    case Qt::Key_V: return OnPaste();
    case Qt::Key_X: return OnCut();
    case Qt::Key_Z: return OnUndo();
    default: return false;
    }
}

void CCustomTree::keyPressEvent(QKeyEvent* event) {
    if (state() == EditingState) return QTreeWidget::keyPressEvent(event); // a key that the label's editor left
    // A handler that returns false lets the key go on to the tests below.
    if (HandleClipboardKey(*event)) return;
    const int key = event->key();
    if (key == Qt::Key_Delete && !HasMode(TreeNoEdit)) return UserDeleteSelectedItems(true);
    if (key == Qt::Key_F2 && !HasMode(TreeNoEdit)) return void(EditItem(GetFirstSelectedItem()));

    const bool vertical = key == Qt::Key_Up || key == Qt::Key_Down;
    const bool sideways = key == Qt::Key_Left || key == Qt::Key_Right;
    if (IsSingle() || !(vertical || sideways || key == Qt::Key_Space)) return QTreeWidget::keyPressEvent(event);

    BeginMultiSelection();
    if (vertical && (event->modifiers() & (Qt::ControlModifier | Qt::ShiftModifier))) {
        ExtendSelection(key == Qt::Key_Down, event->modifiers().testFlag(Qt::ShiftModifier));
    } else {
        m_anchor = nullptr;
        // The old selection goes before Qt moves the caret; currentChanged then selects and
        // reports the item that the caret reaches.
        ClearSelection();
        QTreeWidget::keyPressEvent(event);
        // Left and Right may only fold or unfold, which moves no caret and so selects nothing by
        // itself.
        if (sideways) SelectItem(GetCaretItem());
        // On the first or last row the caret stays put and currentChanged does not run, so the
        // item just cleared is selected again here. It also becomes the anchor for a later Shift
        // or Ctrl step.
        if (vertical) SetItemSelected(m_anchor = GetCaretItem(), true);
        event->accept();
    }
    EndMultiSelection();
}

void CCustomTree::ExtendSelection(bool down, bool shift) {
    const HTREEITEM caret = GetCaretItem();
    if (!caret) return;
    const HTREEITEM target = down ? GetNextVisibleItem(caret) : GetPrevVisibleItem(caret);
    // The first step only adds to the selection; later ones rebuild the range from the anchor.
    // With the anchor on row 3 and the caret on row 5, Up selects rows 3 to 4 and drops row 5.
    if (!m_anchor) {
        m_anchor = caret;
        SelectBranch(caret, SelectsChildren());
        if (shift) SelectChild(caret, TreeSelect | TreeExpandedLevels);
        if (target) MoveCaret(target);
        return;
    }
    if (target)
        SelectItems(m_anchor, target, SelectsChildren());
    else if (SelectsChildren())
        SelectItem(GetParentItem(m_anchor));
    else
        SelectItems(m_anchor, GetParentItem(m_anchor), false);
    // SelectItem clears everything when the anchor has no parent to give; in this mode the caret
    // from the start of the step is then selected again.
    if (HasMode(TreeKeepOne) && m_selectedCount == 0) SelectItem(caret);
}
