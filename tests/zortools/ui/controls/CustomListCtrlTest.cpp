/*
 * Tests CCustomListCtrl on a visible list of the letters a to f, with each capital in the second
 * column. CLetterList turns order and selection into one string, so a drag can be checked by
 * comparing texts. Some tests send mouse events to the window, others call the drag methods
 * directly. The rest cover searching, hit tests, the drawing hooks and the layout of groups.
 */
#include "zortools/ui/controls/list/CustomListCtrl.h"

#include <QAbstractItemView>
#include <QCursor>
#include <QPainter>
#include <QScrollBar>
#include <QTest>
#include <gtest/gtest.h>

namespace {

class CLetterList : public CCustomListCtrl {
public:
    explicit CLetterList(ListView view = ListView::Report) : CCustomListCtrl(view) {
        InsertColumn(0, L"Letter", 100);
        InsertColumn(1, L"Capital", 100);
        // An index of -1 appends, and the returned index is the row for the capital.
        for (wchar_t c = L'a'; c <= L'f'; ++c) SetItemText(InsertItem(-1, CString(c)), 1, CString(ToUpper(c)));
        resize(300, 400);
        show();
        // The mouse events of the tests go to the native window, which has to be on screen first.
        EXPECT_TRUE(QTest::qWaitForWindowExposed(this));
    }
    std::string Letters() const {
        std::string letters;
        // The selection flag serves as the column: 0 reads the small letter and 1 the capital.
        for (int item = 0; item < GetItemCount(); ++item) letters += char(GetItemText(item, IsItemSelected(item))[0]);
        return letters;
    }
    QPoint PointOf(int item) const {
        // Items from 6 on do not exist, so they stand for a point in the empty area, which means
        // the end of the list. The result is in the list's coordinates, not the viewport's.
        return GetView()->viewport()->mapTo(this, item < 6 ? GetItemRect(item).center() : QPoint(250, 300));
    }
    using CCustomListCtrl::OnDragOver;
    // The answer to OrderChangeBegin; false refuses the new order.
    bool mayChange = true;

protected:
    bool OrderChangeBegin() override { return mayChange; }
};

TEST(CustomListCtrl, DragsTheSelectionToTheMark) {
    const struct {
        std::vector<int> selected;
        // The item before which the selection is dropped, counted in the old order. With 0 and 2
        // dropped at 4, b and d stay in front and A and C land before e. A drop within or right
        // behind the selection changes nothing.
        int target;
        const char* letters; // the selected ones in capitals
    } cases[] = {
        {{0, 2}, 4, "bdACef"}, {{3, 5}, 1, "aDFbce"}, {{1}, 6, "acdefB"}, {{1, 2}, 2, "aBCdef"}, {{1, 2}, 3, "aBCdef"},
    };
    for (const ListView view : {ListView::Report, ListView::Icons}) {
        for (const auto& c : cases) {
            CLetterList list(view);
            list.SetFlag(ListDragReorder, true);
            for (const int item : c.selected) list.SetItemSelected(item, true);
            const QPoint from = list.PointOf(c.selected[0]), to = list.PointOf(c.target);
            QTest::mousePress(list.windowHandle(), Qt::LeftButton, {}, from);
            // A drag starts after the pointer has moved some distance, so the press is followed by
            // several moves.
            for (const int step : {2, 20, 22}) QTest::mouseMove(list.windowHandle(), from + QPoint(step, 0));
            ASSERT_TRUE(list.IsDragging());
            // QTest::mouseMove takes no modifiers, hence the general call. Control is held at the
            // drop, and the items are still moved, not copied.
            QTest::mouseEvent(QTest::MouseMove, list.windowHandle(), Qt::NoButton, Qt::ControlModifier, to);
            QTest::mouseRelease(list.windowHandle(), Qt::LeftButton, Qt::ControlModifier, to);
            EXPECT_EQ(list.Letters(), c.letters);
            EXPECT_FALSE(list.IsDragging() || list.IsFlagSet(ListMouseDrag));
        }
    }
}

TEST(CustomListCtrl, ARefusalEndsWithItsDrag) {
    CLetterList list;
    list.SetFlag(ListDragReorder, true);
    list.SetItemSelected(3, true);
    // The refusal comes first, to show that it does not carry over to the next drag of the same
    // list.
    for (const bool allowed : {false, true}) {
        list.mayChange = allowed;
        list.BeginDrag();
        list.OnDragOver(list.GetItemRect(0).center(), Qt::MoveAction);
        list.EndDrag();
        EXPECT_EQ(list.Letters(), allowed ? "Dabcef" : "abcDef");
        EXPECT_FALSE(list.IsFlagSet(ListDropRefused) || list.IsFlagSet(ListOwnerDrag));
    }
}

TEST(CustomListCtrl, FindsTextsAndCells) {
    CLetterList list;
    // Gives column 1 a second "B", in row 4 beside the one in row 1.
    list.SetItemText(4, 1, L"B");
    // The search begins behind the given row: from 1 it finds 4, and from 4 it wraps round to 1.
    // The starting row is tried last, so "F" is still found from 5. The flag ignores case, and a
    // start of 99 is allowed.
    EXPECT_EQ(list.FindItemByTxt(L"B", false, 1, 1), 4);
    EXPECT_EQ(list.FindItemByTxt(L"b", true, 1, 4), 1);
    EXPECT_EQ(list.FindItemByTxt(L"F", false, 1, 5), 5);
    EXPECT_EQ(list.FindItemByTxt(L"b", false, 1, 99), -1);
    QRect cell;
    int column = -1;
    // The first column is 100 wide, so x = 150 lies in column 1. The point at y = 350 is below the
    // last row.
    EXPECT_EQ(list.CellRectFromPoint({150, list.GetItemRect(2).center().y()}, &cell, &column), 2);
    EXPECT_EQ(column, 1);
    EXPECT_EQ(cell.left(), 100);
    EXPECT_EQ(list.CellRectFromPoint({50, 350}, &cell, &column), -1);
    list.SetItemSelected(0, true);
    list.SelectItems(ListInvertSelection);
    EXPECT_EQ(list.GetSelectedItems(), (std::vector{1, 2, 3, 4, 5}));
}

TEST(CustomListCtrl, DrawsThroughTheHooks) {
    struct CPaintedList : CLetterList {
        bool IsNotifyItemDraw() override { return true; }
        // An invalid colour leaves the row with its usual background.
        QColor BkColorForItem(const DrawnItem& item) override { return item.item == 1 ? Qt::red : QColor(); }
        // Cells are asked about for row 2 alone, and there just column 1 is painted by the hook.
        // Column 0 has to look like that of the untouched row 3.
        bool IsNotifySubItemDraw(const DrawnItem& item) override { return item.item == 2; }
        bool IsSubItemDraw(const DrawnItem& cell) override { return cell.subItem == 1; }
        bool OnSubItemDraw(QPainter& painter, const DrawnItem& cell) override {
            painter.fillRect(cell.rect, Qt::green);
            return true;
        }
    } list;
    const QImage picture = list.GetView()->viewport()->grab().toImage();
    // The x values 80 and 180 lie to the right in their columns, away from the short texts.
    const auto colour = [&](int item, int x) { return picture.pixelColor(x, list.GetItemRect(item).center().y()); };
    EXPECT_EQ(colour(1, 80), Qt::red);
    EXPECT_EQ(colour(1, 180), Qt::red);
    EXPECT_EQ(colour(2, 80), colour(3, 80));
    EXPECT_EQ(colour(2, 180), Qt::green);
}

TEST(CustomListCtrl, GroupsBeginLinesOfTheirOwn) {
    CLetterList list(ListView::Icons);
    for (int item = 0; item < 6; ++item) list.SetItemGroup(item, item < 4 ? 0 : 1, L"title");
    // Lays the items out now, as Qt would otherwise put it off until events are processed.
    list.GetView()->doItemsLayout();
    // The title takes up room above the first item.
    EXPECT_GT(list.GetItemRect(0).top(), 0);
    EXPECT_EQ(list.GetItemRect(1).top(), list.GetItemRect(0).top());
    EXPECT_EQ(list.GetItemRect(4).left(), list.GetItemRect(0).left());
    EXPECT_GT(list.GetItemRect(4).top(), list.GetItemRect(3).bottom() + 5);
    // The last item of a group must not grow to make room for the next title.
    EXPECT_EQ(list.GetItemRect(3).size(), list.GetItemRect(0).size());
}

TEST(CustomListCtrl, ScrollsWhileADragRestsAtItsEdge) {
    CLetterList list;
    // Makes the list much longer than its 400 pixels, so that there is something to scroll.
    for (int more = 0; more < 100; ++more) list.InsertItem(-1, L"z");
    list.SetFlag(ListDragReorder, true);
    list.SetItemSelected(0, true);
    const QWidget* const area = list.GetView()->viewport();
    // The edge point lies 2 pixels above the lower end of the viewport.
    const QPoint from = list.PointOf(0), edge = area->mapTo(&list, QPoint(50, area->height() - 2));
    QTest::mousePress(list.windowHandle(), Qt::LeftButton, {}, from);
    for (const int step : {2, 20, 22}) QTest::mouseMove(list.windowHandle(), from + QPoint(step, 0));
    // Places the real pointer there too, for code that asks for its position instead of waiting
    // for an event.
    QCursor::setPos(list.mapToGlobal(edge));
    QTest::mouseMove(list.windowHandle(), edge);
    // No further move is sent, so the scrolling has to go on by itself while the pointer rests.
    EXPECT_TRUE(QTest::qWaitFor([&] { return list.GetView()->verticalScrollBar()->value() > 1; }));
    QTest::mouseRelease(list.windowHandle(), Qt::LeftButton, {}, edge);
}

}
