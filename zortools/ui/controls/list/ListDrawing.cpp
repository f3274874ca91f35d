// The list's views, which call its drawing hooks, and the groups of the icon view.

#include "zortools/ui/controls/list/CustomListCtrl.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/controls/list/ListRoles.h"

#include <QHeaderView>
#include <QListView>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace {

// Also the width of the mark's bar in the icon view.
constexpr int kMarkThickness = 2;
constexpr int kIconMargin = 6;

// A null font or an invalid colour means that the hook has no wish, so the option keeps what the
// view gave it. The metrics must change together with the font, because the style measures and
// elides the text by them.
void ApplyLook(QStyleOptionViewItem& option, const QFont* font, const QColor& text, const QColor& background) {
    if (font) {
        option.font = *font;
        option.fontMetrics = QFontMetrics(*font);
    }
    if (text.isValid()) option.palette.setColor(QPalette::Text, text);
    if (background.isValid()) option.backgroundBrush = background;
}

int GroupTitleHeight(const QWidget& view) { return view.fontMetrics().height() + kIconMargin; }

/// Room for the icon and one line of text.
QSize IconCellSize(const QAbstractItemView& view) {
    // With 64 pixel icons and a font 16 pixels high, a cell is 64 + 12 = 76 wide and 64 + 16 + 12
    // = 92 high.
    return view.iconSize() + QSize(2 * kIconMargin, view.fontMetrics().height() + 2 * kIconMargin);
}

// Tells how many cells fit on a line; sizeHint needs it to know where a group's lines break. The
// result is at least 1, even in a very narrow view, since sizeHint takes a remainder by it.
int IconColumns(const QAbstractItemView& view) {
    // Room for the scroll bar is always left, as the view does when it wraps its lines.
    const int width = view.maximumViewportSize().width() - view.style()->pixelMetric(QStyle::PM_ScrollBarExtent) -
                      2 * view.frameWidth() - 1;
    return std::max(1, width / IconCellSize(view).width());
}

}

// Paints whole items in the icon and list views, but only single cells in the report, where
// CReportView::drawRow has already called the hooks for the row.
class CCustomListCtrl::CDelegate : public QStyledItemDelegate {
public:
    explicit CDelegate(CCustomListCtrl& list) : QStyledItemDelegate(&list), m_list(list) {}

    /// Draws an item by the hooks; `drawDefault` takes the option that they have changed.
    template <class Draw>
    static void DrawItem(CCustomListCtrl& list, QPainter& painter, QStyleOptionViewItem option, int row,
                         Draw drawDefault) {
        // Without this consent no item hook is asked at all, and the view's own look is used.
        if (!list.IsNotifyItemDraw()) return drawDefault(option);
        DrawnItem item{row, 0, option.state, list.GetItemData(row), list.GetItemRect(row)};
        // Selection and focus are read from the list for the hooks' sake; the state in `option`,
        // which the default drawing uses, stays as given.
        item.state.setFlag(QStyle::State_Selected, list.IsItemSelected(row));
        item.state.setFlag(QStyle::State_HasFocus, list.m_view->hasFocus() && list.GetFocusedItem() == row);
        const QFont* const font = list.FontForItem(item);
        ApplyLook(option, font, list.TextColorForItem(item), list.BkColorForItem(item));
        // The hook replaces the default drawing only if it is wanted and returns true; when it
        // returns false, the item is drawn as usual, in the changed look.
        if (!list.IsItemDraw(item) || !Hook(painter, option, [&] { return list.OnItemDraw(painter, item); }))
            drawDefault(option);
        // A font from FontForItem asks for the later hook too, even if IsNotifyItemPostPaint
        // declines; IsItemPostDraw must agree in both cases. The result of the hook is not used.
        if ((font || list.IsNotifyItemPostPaint(item)) && list.IsItemPostDraw())
            Hook(painter, option, [&] { return list.OnItemPostDraw(painter, item); });
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& given, const QModelIndex& index) const override {
        if (m_list.m_kind == ListView::Report) return DrawCell(*painter, given, index);
        QStyleOptionViewItem option = given;
        // The rectangle from the view includes the title's height and the widening made in
        // sizeHint; without this cut the icon would be drawn into that space.
        option.rect = m_list.WithoutGroupSpace(index.row(), option.rect);
        DrawItem(m_list, *painter, option, index.row(),
                 [&](const QStyleOptionViewItem& look) { DrawDefault(*painter, look, index); });
    }

    /// A group's first line is higher by the title, and its last item fills the line, so that the next group wraps.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        // Example with 5 columns and a group of 7: places 0 to 4 get the extra title height, and
        // place 6 is in column 6 % 5 = 1, so it becomes 5 - 1 = 4 cells wide and fills its line.
        if (m_list.m_kind != ListView::Icons) return QStyledItemDelegate::sizeHint(option, index);
        QSize size = IconCellSize(*m_list.m_view);
        const int place = m_list.PlaceInGroup(index.row()), columns = IconColumns(*m_list.m_view);
        if (place < 0) return size;
        if (place < columns) size.rheight() += GroupTitleHeight(*m_list.m_view);
        // The next item's place is 0 where another group starts and -1 where there is no group;
        // either way this item is the last of its group.
        if (m_list.PlaceInGroup(index.row() + 1) <= 0) size.rwidth() *= columns - place % columns;
        return size;
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        // The base class sets the brush anew from the model, which would lose a background chosen
        // by a hook, so it is kept here and put back.
        const QBrush background = option->backgroundBrush;
        QStyledItemDelegate::initStyleOption(option, index);
        if (background != Qt::NoBrush) option->backgroundBrush = background;
        if (m_list.m_kind != ListView::Icons) return;
        option->features |= QStyleOptionViewItem::HasDecoration; // labels line up, with an icon or without
        // Set after the base call, which takes the size from the item's own icon; a smaller icon
        // would otherwise shift its label.
        option->decorationSize = m_list.m_view->iconSize();
        option->showDecorationSelected = true;
    }

private:
    // Runs a hook with the font and text colour of the option. Saving and restoring the painter
    // keeps whatever the hook changes from reaching the next drawing step.
    template <class Call> static bool Hook(QPainter& painter, const QStyleOptionViewItem& option, Call call) {
        painter.save();
        painter.setFont(option.font);
        painter.setPen(option.palette.color(QPalette::Text));
        const bool result = call();
        painter.restore();
        return result;
    }

    void DrawDefault(QPainter& painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
        // Names the base class on purpose: a call to the delegate's own paint would run the hooks
        // again without end.
        QStyledItemDelegate::paint(&painter, option, index);
    }

    void DrawCell(QPainter& painter, QStyleOptionViewItem option, const QModelIndex& index) const {
        const DrawnItem cell{index.row(), index.column(), option.state, m_list.GetItemData(index.row()), option.rect};
        // A cell's hooks need the consent for items as well as the one for this cell. The option
        // already carries the look of the row, so a cell hook that returns nothing special leaves
        // the row's font and colours.
        if (!m_list.IsNotifyItemDraw() || !m_list.IsNotifySubItemDraw(cell)) return DrawDefault(painter, option, index);
        const QFont* const font = m_list.FontForSubItem(cell);
        ApplyLook(option, font, m_list.TextColorForSubItem(cell), m_list.BkColorForSubItem(cell));
        if (!m_list.IsSubItemDraw(cell) || !Hook(painter, option, [&] { return m_list.OnSubItemDraw(painter, cell); }))
            DrawDefault(painter, option, index);
        if ((font || m_list.IsNotifySubItemPostPaint(cell)) && m_list.IsSubItemPostDraw())
            Hook(painter, option, [&] { return m_list.OnSubItemPostDraw(painter, cell); });
    }

    CCustomListCtrl& m_list;
};

template <class Base> class CCustomListCtrl::CView : public Base {
public:
    explicit CView(CCustomListCtrl& list) : Base(&list), m_list(list) {}

protected:
    // Replaces Qt's own drag, so the list alone decides what is dragged.
    void startDrag(Qt::DropActions) override { m_list.StartDrag(ListMouseDrag); }

    // OnDraw may take over the whole painting by returning true; then neither the items nor
    // OnPostDraw follow.
    void paintEvent(QPaintEvent* event) override {
        if (m_list.IsDraw()) {
            // This painter must end with its block before the base class paints, since a widget
            // can have only one active painter at a time.
            QPainter painter(this->viewport());
            if (m_list.OnDraw(painter)) return;
        }
        Base::paintEvent(event);
        if (!m_list.IsNotifyPostPaint() || !m_list.IsPostDraw()) return;
        QPainter painter(this->viewport());
        m_list.OnPostDraw(painter);
    }

    CCustomListCtrl& m_list;
};

class CCustomListCtrl::CReportView : public CView<QTreeView> {
public:
    explicit CReportView(CCustomListCtrl& list) : CView(list) {
        setRootIsDecorated(false);
        setUniformRowHeights(true);
        setAllColumnsShowFocus(true);
        setHeaderHidden(true); // until there is a column
        header()->setSectionsClickable(true);
        header()->setSectionsMovable(false);
        // The header has already turned its sort order when it reports the click, so the order
        // read here is the new one. Sorting is done by the list, not by the view.
        connect(header(), &QHeaderView::sectionClicked, this, [this](int column) {
            header()->setSortIndicatorShown(true);
            m_list.Sort(column, header()->sortIndicatorOrder() == Qt::AscendingOrder);
        });
    }

protected:
    // Puts the item hooks around a complete row; the default drawing then goes on to the
    // delegate's paint for each cell.
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        CDelegate::DrawItem(m_list, *painter, option, index.row(),
                            [&](const QStyleOptionViewItem& look) { QTreeView::drawRow(painter, look, index); });
    }
};

class CCustomListCtrl::CIconView : public CView<QListView> {
public:
    explicit CIconView(CCustomListCtrl& list) : CView(list) {
        if (list.m_kind == ListView::Icons) {
            setViewMode(IconMode);
            setIconSize(QSize(64, 64));
            setTextElideMode(Qt::ElideMiddle);
        }
        // The list kind fills a column downwards before it starts the next; the other kinds fill
        // lines.
        setFlow(list.m_kind == ListView::List ? TopToBottom : LeftToRight);
        // Needed after IconMode, which by default lets the user move items freely.
        setMovement(Static);
        setWrapping(true);
        // Lays the items out again on resizing, so that the sizes follow the new number of
        // columns.
        setResizeMode(Adjust);
        // In the icon view this also serves as the sign that no group exists, until SetItemGroup
        // turns it off.
        setUniformItemSizes(list.m_kind == ListView::Icons);
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        CView::paintEvent(event);
        // The list kind passes this test too, but its items have no group, so the loop draws
        // nothing for them.
        if (uniformItemSizes()) return; // no groups
        QPainter painter(viewport());
        // Starts at the first visible item and stops at the first one below the viewport, so the
        // items out of sight are not walked through. GetTopLeftItem may be negative, hence the
        // lower limit.
        for (int item = std::max(m_list.GetTopLeftItem(), 0); item < m_list.GetItemCount(); ++item) {
            const QModelIndex index = m_list.Index(item);
            const QRect title(kIconMargin, visualRect(index).top(), viewport()->width() - 2 * kIconMargin,
                              GroupTitleHeight(*this));
            if (title.top() > viewport()->height()) break;
            // Only the first item of a group draws the title; -1 means no group.
            if (m_list.PlaceInGroup(item) != 0) continue;
            const QString text = index.data(ListGroupTitleRole).toString();
            painter.drawText(title, Qt::AlignVCenter, fontMetrics().elidedText(text, Qt::ElideMiddle, title.width()));
            painter.fillRect(title.left(), title.bottom() - 1, title.width(), 1, palette().mid());
        }
    }
};

void CCustomListCtrl::CreateView() {
    if (m_kind == ListView::Report)
        m_view = new CReportView(*this);
    else
        m_view = new CIconView(*this);
    // A view does not own its delegate, which is why the delegate is given the list as its parent.
    // The kind must be set before this call, as the view's constructor reads it.
    m_view->setItemDelegate(new CDelegate(*this));
}

// Groups exist only as equal numbers on neighbouring items: if another group stands between them,
// the same number gives two groups, each with a title.
void CCustomListCtrl::SetItemGroup(int item, int group, const CString& title) {
    if (m_kind != ListView::Icons) return;
    m_model->setData(Index(item), group, ListGroupRole);
    m_model->setData(Index(item), ToQString(title), ListGroupTitleRole);
    // With uniform sizes the view would measure one item and use that for all, ignoring the title
    // space. The cast holds because the icon kind has a CIconView.
    static_cast<QListView*>(m_view)->setUniformItemSizes(false);
}

/// -1 for an item without a group.
int CCustomListCtrl::PlaceInGroup(int item) const {
    // Counts back over neighbours with the same group: for groups 5, 5, 7 the places are 0, 1, 0.
    // The walk has no lower limit of its own and relies on Index(-1) having no group.
    const QVariant group = Index(item).data(ListGroupRole);
    int place = -1;
    while (group.isValid() && Index(item--).data(ListGroupRole) == group) ++place;
    return place;
}

QRect CCustomListCtrl::WithoutGroupSpace(int item, QRect rect) const {
    if (PlaceInGroup(item) < 0) return rect;
    const QSize size = IconCellSize(*m_view);
    // The cell sits at the bottom left, below the title and left of the widening. With a cell 92
    // high and a title of 22, a rectangle from 100 to 213 gives a top of 213 + 1 - 92 = 122.
    return {QPoint(rect.left(), rect.bottom() + 1 - size.height()), size};
}

// Draws the mark at one edge of the marked item: upright in the icon view, level in the others. If
// both flags are set, the one for before wins.
bool CCustomListCtrl::OnItemPostDraw(QPainter& painter, const DrawnItem& item) {
    if (item.item != m_markItem || !(m_markFlags & (ListMarkBefore | ListMarkAfter))) return false;
    const bool before = m_markFlags & ListMarkBefore;
    // Only one edge is moved. For a right edge at 175, the left becomes 175 + 1 - 2 = 174, which
    // leaves two pixels.
    QRect mark = item.rect;
    if (m_kind == ListView::Icons)
        before ? mark.setWidth(kMarkThickness) : mark.setLeft(mark.right() + 1 - kMarkThickness);
    else
        before ? mark.setHeight(kMarkThickness) : mark.setTop(mark.bottom() + 1 - kMarkThickness);
    painter.fillRect(mark, palette().link());
    return true;
}
