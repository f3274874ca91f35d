// Dragging in the tree.

#include "zortools/ui/controls/DragScroll.h"
#include "zortools/ui/controls/tree/CustomTree.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScrollBar>

namespace {

// Carries a drag from its start to the drop, with all its state in m_drag. BeginDrag or
// BeginExternalDrag fills that state and starts the timer, OnDrag follows the pointer and picks
// the target, and ticks scroll near the edges. Drop moves or copies the branch after EndDrag has
// reset everything.
constexpr int kExternalTickMs = 1;
constexpr int kHoverToExpandMs = 500;
constexpr QPoint kImageHotSpot(5, 5);

}

// Refuses targets below the dragged item, which would put a branch inside itself. The dragged item
// itself passes here; Drop treats it as no move.
HTREEITEM CCustomTree::DropIsValid(HTREEITEM dragged, HTREEITEM target) {
    return IsInBranch(GetParentItem(target), dragged) ? nullptr : target;
}

void CCustomTree::BeginDrag(HTREEITEM item, const QPoint& point) {
    if (m_drag.mode != TreeNoDrag || !item) return;
    m_drag.mode = UserCanDragItem(item);
    if (m_drag.mode == TreeNoDrag) return;
    m_drag.item = item;
    m_drag.point = point;
    // Grabbed before the selection is cleared, so the picture keeps the item's look.
    if (m_drag.mode == TreeDragInside) m_drag.image = viewport()->grab(visualItemRect(item));
    SelectItem(nullptr);
    m_dragTimer.start(kDragTickMs);
    DoDrag(item, point);
}

void CCustomTree::BeginExternalDrag(const QPoint& point) {
    m_drag = {};
    m_drag.mode = TreeDragByOwner;
    m_drag.point = point;
    m_dragTimer.start(kExternalTickMs);
}

bool CCustomTree::OnDrag(const QPoint& point) {
    m_drag.point = point;
    const HTREEITEM item = HitTest(point);
    // The clock restarts only when the hovered item changes. With calls at 0, 300 and 520 ms over
    // one item, the last expands it.
    if (std::exchange(m_drag.hovered, item) != item)
        m_drag.hoverTime.start();
    else if (item && m_drag.hoverTime.hasExpired(kHoverToExpandMs))
        Expand(item, true);
    m_drag.target = DropIsValid(m_drag.item, item);
    Repaint();
    return m_drag.target != nullptr;
}

void CCustomTree::EndDrag() {
    m_dragTimer.stop();
    m_drag = {};
    m_press.reset();
    Repaint();
}

void CCustomTree::OnDragTick() {
    if (HasMode(TreeNoEdit)) return;
    if (m_drag.mode == TreeDragInside && !QGuiApplication::mouseButtons().testFlag(Qt::LeftButton)) return EndDrag();
    PerformScroll(m_drag.point);
}

void CCustomTree::PerformScroll(const QPoint& point) {
    ++m_drag.ticks;
    const int bottom = viewport()->height();
    const bool up = point.y() < kDragScrollZone;
    if (!up && point.y() <= bottom - kDragScrollZone) return;
    if (!IsDragScrollTick(m_drag.ticks, up ? point.y() : bottom - point.y())) return;
    // Looked up before scrolling, so the target is the row that was at the edge until now.
    const HTREEITEM candidate = HitTest(QPoint(0, up ? 0 : bottom - 1));
    verticalScrollBar()->triggerAction(up ? QScrollBar::SliderSingleStepSub : QScrollBar::SliderSingleStepAdd);
    m_drag.target = DropIsValid(m_drag.item, candidate);
    Repaint();
}

/// The empty space below the items stands for the top level; an item that refuses, or a point outside, for nothing.
void CCustomTree::Drop(const QPoint& point, bool copy) {
    OnDrag(point);
    const HTREEITEM item = m_drag.item, target = m_drag.target;
    // Must be worked out before EndDrag, which clears the hovered item.
    const bool onEmptySpace = !m_drag.hovered && viewport()->rect().contains(point);
    EndDrag();
    if (!item || item == target || (!target && !onEmptySpace)) return SelectItem(item);
    Expand(target, true); // a derived tree may fill it now
    const HTREEITEM dropped = CopyBranch(item, target, TreePlace::Sorted);
    // The original goes only once its copy exists, so a failed copy loses nothing.
    if (dropped && !copy) DeleteItem(item);
    SelectItem(dropped ? dropped : item);
}

void CCustomTree::paintEvent(QPaintEvent* event) {
    QTreeWidget::paintEvent(event);
    if (m_drag.image.isNull()) return;
    QPainter painter(viewport());
    painter.setOpacity(0.5);
    // With the pointer at (40, 60) the picture's corner is at (35, 55).
    painter.drawPixmap(m_drag.point - kImageHotSpot, m_drag.image);
}
