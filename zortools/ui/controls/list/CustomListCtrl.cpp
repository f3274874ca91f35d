// The list's items, selection and dragging.

#include "zortools/ui/controls/list/CustomListCtrl.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/controls/DragScroll.h"
#include "zortools/ui/controls/list/ListRoles.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QTreeView>
#include <QVBoxLayout>
#include <numeric>

CCustomListCtrl::CCustomListCtrl(ListView view, QWidget* parent)
    : QWidget(parent), m_kind(view), m_model(new QStandardItemModel(0, 1, this)) {
    // Reorder writes the wanted places into this role and then has the model sort by it.
    m_model->setSortRole(ListRankRole);
    CreateView();
    m_view->setModel(m_model);
    m_view->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_view->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_view->setDragEnabled(true); // so that a press on the selection keeps it, and the view tells of a drag
    // Mouse events go to the viewport, not to this widget, so eventFilter has to listen there.
    m_view->viewport()->installEventFilter(this);
    setFocusProxy(m_view);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
    connect(&m_dragTimer, &QTimer::timeout, this, &CCustomListCtrl::OnDragTick);
}

// As a child, the view would otherwise be deleted only by the QWidget destructor, when the members
// of this class are already gone.
CCustomListCtrl::~CCustomListCtrl() { delete m_view; }

QModelIndex CCustomListCtrl::Index(int item, int column) const { return m_model->index(item, column); }

void CCustomListCtrl::InsertColumn(int column, const CString& title, int width) {
    // The first call only gives column 0 its title, whatever index it names. Later calls can't
    // insert before column 0, because that cell carries the item's data, rank and icon: index 0
    // becomes 1.
    if (m_model->horizontalHeaderItem(0)) { // the first column is there from the start
        column = std::clamp(column, 1, m_model->columnCount());
        m_model->insertColumn(column);
    } else {
        column = 0;
    }
    m_model->setHorizontalHeaderItem(column, new QStandardItem(ToQString(title)));
    if (auto* report = qobject_cast<QTreeView*>(m_view)) {
        report->setHeaderHidden(false);
        if (width >= 0) report->setColumnWidth(column, width);
    }
}

int CCustomListCtrl::InsertItem(int item, const CString& text, void* data) {
    if (item < 0 || item > GetItemCount()) item = GetItemCount();
    auto* cell = new QStandardItem(ToQString(text));
    // Only the pointer is stored, and removing the item doesn't free what it points to. It sits in
    // the first cell and so travels with the row when the order changes.
    cell->setData(QVariant::fromValue(data), ListDataRole);
    m_model->insertRow(item, cell);
    return item;
}

void CCustomListCtrl::DeleteItem(int item) { m_model->removeRow(item); }

void CCustomListCtrl::DeleteAllItems() {
    m_view->selectionModel()->clear();
    // Unlike the model's clear(), this keeps the columns and their titles.
    m_model->setRowCount(0);
}

int CCustomListCtrl::GetItemCount() const { return m_model->rowCount(); }

CString CCustomListCtrl::GetItemText(int item, int column) const {
    return FromQString(Index(item, column).data().toString());
}

bool CCustomListCtrl::SetItemText(int item, int column, const CString& text) {
    return m_model->setData(Index(item, column), ToQString(text));
}

void CCustomListCtrl::SetItemIcon(int item, const QIcon& icon) {
    m_model->setData(Index(item), icon.isNull() ? QVariant() : icon, Qt::DecorationRole);
}

void* CCustomListCtrl::GetItemData(int item) const { return Index(item).data(ListDataRole).value<void*>(); }

void CCustomListCtrl::EnsureVisible(int item) { m_view->scrollTo(Index(item)); }

// `order[rank]` is the present row of the item that goes to `rank`, and each row must appear
// exactly once: {2, 0, 1} puts row 2 first, then rows 0 and 1.
void CCustomListCtrl::Reorder(const std::vector<int>& order) {
    {
        // The ranks are written silently, as the view needn't react to each one. The block must
        // end before the sort, whose signals tell the view of the new order; the sort also carries
        // the selection along with its items.
        const QSignalBlocker quiet(m_model);
        for (size_t rank = 0; rank < order.size(); ++rank)
            m_model->setData(Index(order[rank]), int(rank), ListRankRole);
    }
    m_model->sort(0);
}

void CCustomListCtrl::Sort(int column, bool ascending) {
    std::vector<int> order(static_cast<size_t>(GetItemCount()));
    std::iota(order.begin(), order.end(), 0);
    // Descending order swaps the arguments and doesn't reverse the result, so items that compare
    // equal keep their present order either way.
    std::ranges::stable_sort(order, [&](int a, int b) {
        return OnCompareItems(GetItemData(ascending ? a : b), GetItemData(ascending ? b : a), column) < 0;
    });
    Reorder(order);
}

bool CCustomListCtrl::IsItemSelected(int item) const { return m_view->selectionModel()->isSelected(Index(item)); }

void CCustomListCtrl::SetItemSelected(int item, bool selected) {
    if (!Index(item).isValid()) return;
    using Command = QItemSelectionModel;
    const bool single = m_view->selectionMode() == QAbstractItemView::SingleSelection;
    // The selection model doesn't enforce the view's single selection by itself, so the old
    // selection has to be cleared along with the new choice.
    const Command::SelectionFlags command = !selected ? Command::Deselect
                                            : single  ? Command::ClearAndSelect
                                                      : Command::Select;
    m_view->selectionModel()->select(Index(item), command | Command::Rows);
}

std::vector<int> CCustomListCtrl::GetSelectedItems() const {
    std::vector<int> items;
    // A selected row may be split into several ranges by column. Counting just those that start at
    // column 0 keeps a row from being listed twice.
    for (const QItemSelectionRange& range : m_view->selectionModel()->selection())
        for (int item = range.top(); range.left() == 0 && item <= range.bottom(); ++item) items.push_back(item);
    // Ranges come in the order of selection. MoveSelectedItemsToInsertionMark relies on the lowest
    // item being in front and the highest at the back, and SelectedItemOrderChanged on a binary
    // search.
    std::ranges::sort(items);
    return items;
}

void CCustomListCtrl::SelectItems(_LIST_SELECTION_MODE mode) {
    if (mode == ListUnselectAll || GetItemCount() == 0) return m_view->clearSelection();
    const QItemSelection all(Index(0), Index(GetItemCount() - 1, m_model->columnCount() - 1));
    m_view->selectionModel()->select(all,
                                     mode == ListSelectAll ? QItemSelectionModel::Select : QItemSelectionModel::Toggle);
}

int CCustomListCtrl::GetFocusedItem() const { return m_view->currentIndex().row(); }

void CCustomListCtrl::SetFocusedItem(int item) {
    m_view->selectionModel()->setCurrentIndex(Index(item), QItemSelectionModel::NoUpdate);
}

QRect CCustomListCtrl::GetItemRect(int item) const {
    const QRect first = m_view->visualRect(Index(item));
    if (m_kind != ListView::Report) return WithoutGroupSpace(item, first);
    return first | m_view->visualRect(Index(item, m_model->columnCount() - 1));
}

int CCustomListCtrl::CellRectFromPoint(const QPoint& point, QRect* cell, int* column) const {
    const QModelIndex index = m_view->indexAt(point);
    // With no item at the point, the index is invalid and its rectangle empty, so the test below
    // returns -1 and leaves both outputs untouched. A point in the space cut off for a group
    // counts as a miss too.
    QRect rect = WithoutGroupSpace(index.row(), m_view->visualRect(index));
    if (!rect.contains(point)) return -1;
    if (m_kind == ListView::Report) rect.setRight(std::min(rect.right(), m_view->viewport()->rect().right()));
    if (cell) *cell = rect;
    if (column) *column = index.column();
    return index.row();
}

int CCustomListCtrl::FindItemByTxt(const CString& text, bool ignoreCase, int column, int start) const {
    const int count = GetItemCount();
    if (start < -1 || start >= count) start = -1;
    for (int step = 1; step <= count; ++step) {
        // With 4 items and `start` 2, the order is 3, 0, 1, 2; with -1 it begins at 0. An empty
        // list never gets here, so there is no division by zero.
        const int item = (start + step) % count;
        const CString label = GetItemText(item, column);
        if (ignoreCase ? label.CompareNoCase(text) == 0 : label == text) return item;
    }
    return -1;
}

// Binary search for the first item that isn't wholly scrolled off, which needs edges that don't
// decrease with the index. The List view is judged by right edges, the others by bottom edges. If
// all items are scrolled off, the result is the last one.
int CCustomListCtrl::GetTopLeftItem() const {
    if (GetItemCount() == 0) return -1;
    int first = 0;
    for (int last = GetItemCount() - 1; first < last;) {
        const int middle = (first + last) / 2;
        const QRect rect = GetItemRect(middle);
        if ((m_kind == ListView::List ? rect.right() : rect.bottom()) < 0)
            first = middle + 1;
        else
            last = middle;
    }
    return first;
}

void CCustomListCtrl::StartDrag(CUSTOM_LIST_FLAGS kind) {
    if (IsDragging()) return;
    SetInsertionMark(-1, true);
    SetFlag(ListDragging | kind, true);
    m_dragTimer.start(kDragTickMs);
}

void CCustomListCtrl::EndDrag() {
    if (!IsDragging()) return;
    m_dragTimer.stop();
    // Must come before the cleanup, since the move reads both the mark and m_dragPoint. Clearing
    // ListDropRefused afterwards lets the next drag begin unrefused.
    if (IsFlagSet(ListDragReorder) && !IsFlagSet(ListDropRefused)) MoveSelectedItemsToInsertionMark();
    SetFlag(ListDragging | ListMouseDrag | ListOwnerDrag | ListDropRefused, false);
    SetInsertionMark(-1, true);
    m_dragPoint.reset();
}

bool CCustomListCtrl::eventFilter(QObject* watched, QEvent* event) {
    if (!IsDragging() || (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonRelease))
        return QWidget::eventFilter(watched, event);
    const auto* mouse = static_cast<QMouseEvent*>(event);
    if (event->type() == QEvent::MouseMove) {
        OnDragOver(mouse->pos(), mouse->modifiers().testFlag(Qt::ControlModifier) ? Qt::MoveAction : Qt::CopyAction);
    } else if (mouse->button() == Qt::LeftButton && IsFlagSet(ListMouseDrag)) {
        // The release may lie elsewhere than the last move, and the drop counts only if this point
        // is inside the viewport.
        m_dragPoint = mouse->pos();
        EndDrag();
    }
    return true;
}

void CCustomListCtrl::OnDragTick() {
    ++m_dragTicks;
    // Ends a drag whose release never reached the viewport, which would otherwise go on with no
    // button held.
    if (IsFlagSet(ListMouseDrag) && !QGuiApplication::mouseButtons().testFlag(Qt::LeftButton)) return EndDrag();
    if (IsFlagSet(ListDragReorder) && !IsMouseInClientRect()) return SetInsertionMark(-1, true);
    if (m_dragPoint) PerformScroll(*m_dragPoint);
}

void CCustomListCtrl::OnDragOver(const QPoint& point, Qt::DropAction effect) {
    if (!IsDragging()) return;
    // Stored even when reordering is off or refused, because the timer scrolls by this point.
    m_dragPoint = point;
    if (!IsFlagSet(ListDragReorder) || IsFlagSet(ListDropRefused)) return;
    if (effect != Qt::MoveAction) return SetInsertionMark(-1, true);
    // The owner is asked again at each such move until it refuses; the refusal then holds until
    // EndDrag.
    if (IsFlagSet(ListOwnerDrag) && !OrderChangeBegin()) return SetFlag(ListDropRefused, true);
    if (const int item = CellRectFromPoint(point, nullptr, nullptr); item >= 0)
        SetInsertionMark(item, true);
    else if (NearestItem(point) == GetItemCount() - 1)
        SetInsertionMark(GetItemCount() - 1, false);
}

/// Among the items that begin before the point, in the direction of reading.
int CCustomListCtrl::NearestItem(const QPoint& point) const {
    int nearest = -1;
    for (int item = std::max(GetTopLeftItem(), 0); item < GetItemCount(); ++item) {
        const QRect rect = GetItemRect(item);
        if (point.y() > rect.bottom() || (point.y() >= rect.top() && point.x() >= rect.left())) nearest = item;
    }
    return nearest;
}

void CCustomListCtrl::PerformScroll(const QPoint& point) {
    const QSize size = m_view->viewport()->size();
    const struct {
        int distance;
        QScrollBar* bar;
        QScrollBar::SliderAction step;
    } edges[] = {
        {point.y(), m_view->verticalScrollBar(), QScrollBar::SliderSingleStepSub},
        {size.height() - point.y(), m_view->verticalScrollBar(), QScrollBar::SliderSingleStepAdd},
        {point.x(), m_view->horizontalScrollBar(), QScrollBar::SliderSingleStepSub},
        {size.width() - point.x(), m_view->horizontalScrollBar(), QScrollBar::SliderSingleStepAdd},
    };
    for (const auto& edge : edges) {
        // Outside the viewport the distance is negative and still counts as near. The first edge
        // in reach ends the search even on a tick that doesn't scroll, so in a corner the vertical
        // direction wins.
        if (edge.distance >= kDragScrollZone) continue;
        if (IsDragScrollTick(m_dragTicks, edge.distance)) edge.bar->triggerAction(edge.step);
        return;
    }
}

void CCustomListCtrl::SpecificDraw(int item, int flags) {
    // The old place has to be repainted while m_markItem still names it, or the previous mark
    // would stay on the screen.
    m_view->viewport()->update(GetItemRect(m_markItem));
    m_markItem = item;
    m_markFlags = flags;
    m_view->viewport()->update(GetItemRect(item));
}

void CCustomListCtrl::SetInsertionMark(int item, bool before) {
    // Without an item the flag is always ListMarkBefore, so clearing the mark twice, or dragging
    // over an empty list, compares equal and repaints nothing.
    const int flags = before || item < 0 ? ListMarkBefore : ListMarkAfter;
    if (item != m_markItem || flags != m_markFlags) SpecificDraw(item, flags);
}

int CCustomListCtrl::GetInsertionMark() const {
    return m_markItem >= 0 && (m_markFlags & ListMarkAfter) ? m_markItem + 1 : m_markItem;
}

bool CCustomListCtrl::IsMouseInClientRect() const {
    return m_dragPoint && m_view->viewport()->rect().contains(*m_dragPoint);
}

bool CCustomListCtrl::MoveSelectedItemsToInsertionMark() {
    const int insertAt = GetInsertionMark();
    const std::vector<int> selected = GetSelectedItems();
    if (insertAt < 0 || selected.empty() || !OrderChangeEnd() || !IsMouseInClientRect()) return false;
    // The range that the move can affect. For items 1 and 2 dropped before 5 it is 1 to 4, four
    // places for two items, so they move. Dropped before 1, 2 or 3 it is 1 to 2, which they
    // already fill.
    const int first = std::min(insertAt, selected.front()), last = std::max(insertAt - 1, selected.back());
    const int count = int(selected.size());
    if (count == last - first + 1) return false; // one block, and in its place
    SelectedItemOrderChanged(insertAt, first, last, count);
    return true;
}

void CCustomListCtrl::SelectedItemOrderChanged(int insertAt, int, int, int) {
    const std::vector<int> selected = GetSelectedItems();
    std::vector<int> order;
    // Runs one past the last item so that a drop at the end is met too. With five items, 1 and 3
    // selected and `insertAt` 4, the order becomes 0, 2, 1, 3, 4. The clamp makes the selection go
    // in exactly once, as Reorder requires.
    for (int item = 0; item <= GetItemCount(); ++item) {
        if (item == std::clamp(insertAt, 0, GetItemCount()))
            order.insert(order.end(), selected.begin(), selected.end());
        if (item < GetItemCount() && !std::ranges::binary_search(selected, item)) order.push_back(item);
    }
    Reorder(order);
}
