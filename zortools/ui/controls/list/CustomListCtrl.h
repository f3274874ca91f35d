#pragma once

#include "platform/core/Text.h"

#include <QStyle>
#include <QTimer>
#include <QWidget>
#include <optional>

class QAbstractItemView;
class QStandardItemModel;

enum class ListView { Report, Icons, SmallIcons, List };

enum CUSTOM_LIST_FLAGS : unsigned {
    ListDragReorder = 0x00001, ///< the owner's option; the others tell of the running drag
    ListDragging = 0x10000,
    ListMouseDrag = 0x20000,
    ListOwnerDrag = 0x40000,
    ListDropRefused = 0x80000,
};

enum _LIST_SELECTION_MODE { ListSelectAll = 0, ListUnselectAll = 1, ListInvertSelection = 2 };

/// The edge of an item at which SpecificDraw puts the insertion mark.
enum ListMarkFlags { ListMarkBefore = 1, ListMarkAfter = 2 };

/// A list in columns or of icons, whose drawing a derived class can change stage by stage, and whose selected items
/// can be dragged to another place. Items are counted from 0, with -1 for none. Points are those of the viewport.
class CCustomListCtrl : public QWidget {
    Q_OBJECT
public:
    explicit CCustomListCtrl(ListView view = ListView::Report, QWidget* parent = nullptr);
    ~CCustomListCtrl() override;

    /// For what Qt does by itself: selection mode, edit triggers, icon size, scrolling.
    QAbstractItemView* GetView() const { return m_view; }

    void InsertColumn(int column, const CString& title, int width = -1);
    /// An index outside the list appends. Returns the item's index.
    int InsertItem(int item, const CString& text, void* data = nullptr);
    void DeleteItem(int item);
    void DeleteAllItems();
    int GetItemCount() const;
    CString GetItemText(int item, int column = 0) const;
    bool SetItemText(int item, int column, const CString& text);
    void SetItemIcon(int item, const QIcon& icon);
    void* GetItemData(int item) const;
    /// In the icon view, neighbours of one group stand in lines of their own, below the group's title.
    void SetItemGroup(int item, int group, const CString& title);
    QRect GetItemRect(int item) const;
    void EnsureVisible(int item);
    /// Orders the items by OnCompareItems, as a click on the column's header does.
    void Sort(int column, bool ascending);

    bool IsItemSelected(int item) const;
    void SetItemSelected(int item, bool selected);
    /// In ascending order.
    std::vector<int> GetSelectedItems() const;
    virtual void SelectItems(_LIST_SELECTION_MODE mode);
    int GetFocusedItem() const;
    void SetFocusedItem(int item);

    /// The item at the point, with the rectangle and the column of its cell.
    int CellRectFromPoint(const QPoint& point, QRect* cell, int* column) const;
    /// Searches from the item after `start`, round to `start` itself.
    int FindItemByTxt(const CString& text, bool ignoreCase, int column, int start) const;

    void SetFlag(unsigned flags, bool on) { m_flags = on ? m_flags | flags : m_flags & ~flags; }
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    bool IsDragging() const { return IsFlagSet(ListDragging); }
    /// For a drag that the owner runs.
    void BeginDrag() { StartDrag(ListOwnerDrag); }
    void EndDrag();
    /// Draws the insertion mark at that item (ListMarkFlags).
    void SpecificDraw(int item, int flags);

protected:
    /// What the drawing hooks know of an item, or of one of its cells.
    struct DrawnItem {
        int item;
        int subItem;
        QStyle::State state;
        void* data;
        QRect rect;
    };

    // Each On...Draw is called when its Is...Draw says so; before the default drawing, true replaces it. Items are
    // asked about only when IsNotifyItemDraw says so, cells when IsNotifySubItemDraw does, and what comes after the
    // default drawing when the stage's IsNotify...PostPaint does. An invalid colour is the list's own.
    virtual bool IsDraw() { return false; }
    virtual bool OnDraw(QPainter&) { return false; }
    virtual bool IsNotifyItemDraw() { return IsDragging(); }
    virtual bool IsNotifyPostPaint() { return false; }
    virtual bool IsPostDraw() { return false; }
    virtual bool OnPostDraw(QPainter&) { return false; }
    virtual const QFont* FontForItem(const DrawnItem&) { return nullptr; }
    virtual QColor TextColorForItem(const DrawnItem&) { return {}; }
    virtual QColor BkColorForItem(const DrawnItem&) { return {}; }
    virtual bool IsItemDraw(const DrawnItem&) { return false; }
    virtual bool OnItemDraw(QPainter&, const DrawnItem&) { return false; }
    virtual bool IsNotifySubItemDraw(const DrawnItem&) { return false; }
    virtual bool IsNotifyItemPostPaint(const DrawnItem&) { return IsDragging(); }
    virtual bool IsItemPostDraw() { return IsDragging(); }
    /// Draws the insertion mark.
    virtual bool OnItemPostDraw(QPainter& painter, const DrawnItem& item);
    virtual const QFont* FontForSubItem(const DrawnItem&) { return nullptr; }
    virtual QColor TextColorForSubItem(const DrawnItem&) { return {}; }
    virtual QColor BkColorForSubItem(const DrawnItem&) { return {}; }
    virtual bool IsSubItemDraw(const DrawnItem&) { return false; }
    virtual bool OnSubItemDraw(QPainter&, const DrawnItem&) { return false; }
    virtual bool IsNotifySubItemPostPaint(const DrawnItem&) { return IsDragging(); }
    virtual bool IsSubItemPostDraw() { return false; }
    virtual bool OnSubItemPostDraw(QPainter&, const DrawnItem&) { return false; }

    /// Negative when the item with the first data comes first.
    virtual int OnCompareItems(void*, void*, int /*column*/) { return 0; }
    /// Moves the selected items before `insertAt`; only those from `first` to `last` change places.
    virtual void SelectedItemOrderChanged(int insertAt, int first, int last, int count);
    /// False refuses a drag begun by BeginDrag.
    virtual bool OrderChangeBegin() { return true; }
    /// False refuses the drop.
    virtual bool OrderChangeEnd() { return true; }

    /// Only Qt::MoveAction shows the mark; the mouse gives it while Ctrl is held.
    void OnDragOver(const QPoint& point, Qt::DropAction effect);
    /// One tick of scrolling near an edge.
    void PerformScroll(const QPoint& point);
    void SetInsertionMark(int item, bool before);
    /// The index that dropped items would be put before.
    int GetInsertionMark() const;
    bool MoveSelectedItemsToInsertionMark();
    /// As the running drag last saw it.
    bool IsMouseInClientRect() const;
    int GetTopLeftItem() const;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    template <class Base> class CView;
    class CReportView;
    class CIconView;
    class CDelegate;

    QModelIndex Index(int item, int column = 0) const;
    void CreateView();
    QRect WithoutGroupSpace(int item, QRect rect) const;
    int PlaceInGroup(int item) const;
    void Reorder(const std::vector<int>& order);
    void StartDrag(CUSTOM_LIST_FLAGS kind);
    void OnDragTick();
    int NearestItem(const QPoint& point) const;

    const ListView m_kind;
    QStandardItemModel* m_model;
    QAbstractItemView* m_view = nullptr;
    unsigned m_flags = 0;

    int m_markItem = -1;
    int m_markFlags = 0;
    std::optional<QPoint> m_dragPoint;
    int m_dragTicks = 0;
    QTimer m_dragTimer;
};
