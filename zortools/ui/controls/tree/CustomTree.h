#pragma once

#include "platform/core/Array.h"
#include "zortools/ui/controls/tree/TreeItem.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QTreeWidget>
#include <map>
#include <optional>

class CTree;
class CTreeNode;
class QLineEdit;

/// Bits above these are free for derived trees.
enum TreeMode {
    TreeSingleSelection = 0x01,
    TreeSelectChildren = 0x02, ///< an item brings its descendants; ranges are taken among siblings
    TreeKeepOne = 0x04,        ///< Ctrl and Shift never leave the selection empty
    TreeNoEdit = 0x08,         ///< no Delete, no F2, no scrolling during a drag
    TreeCheckBoxes = 0x10,
    TreeDoubleClickKeepsExpansion = 0x20,
};

enum TreeDragDropMode { TreeNoDrag = 0, TreeDragInside = 1, TreeDragByOwner = 2 };

/// What SelectChild does; without the first two it unselects.
enum TreeSelectFlags { TreeSelect = 0x01, TreeInvert = 0x02, TreeAllLevels = 0x10, TreeExpandedLevels = 0x20 };

enum TreeHitFlags : unsigned {
    TreeHitNowhere = 0x01,
    TreeHitIcon = 0x02,
    TreeHitLabel = 0x04,
    TreeHitIndent = 0x08,
    TreeHitButton = 0x10,
    TreeHitRight = 0x20,
    TreeHitCheckBox = 0x40,
    TreeHitItem = TreeHitIcon | TreeHitLabel | TreeHitCheckBox,
};

/// Where a new item goes among its siblings: first, last, in the order of the texts, or after a given one.
struct TreePlace {
    enum Kind { First, Last, Sorted, After };
    TreePlace(Kind where) : kind(where) {}
    TreePlace(HTREEITEM sibling) : kind(After), after(sibling) {}

    Kind kind;
    HTREEITEM after = nullptr;
};

/// A tree with multi-selection, three-state check boxes, label editing and dragging, whose items may stand for the
/// nodes of a CTree. What belongs to the application is asked or told through the virtual functions.
///
/// Change items, selection and checks through the functions here, not through QTreeWidget's. A null item is the top
/// level where a parent is asked for; elsewhere it does nothing. Points are those of the viewport.
class CCustomTree : public QTreeWidget {
    Q_OBJECT
public:
    explicit CCustomTree(int mode = 0, QWidget* parent = nullptr);
    /// Leaves the attached tree alone. A derived class that keeps data for its items calls DetachTree itself.
    ~CCustomTree() override;

    void SetMode(int bits, bool set = true, bool resetFirst = false);
    int GetMode() const { return m_mode; }

    // Items

    HTREEITEM InsertItem(const CString& text, HTREEITEM parent = nullptr, TreePlace place = TreePlace::Last);
    /// With its descendants; the nodes of an attached tree go with their items.
    bool DeleteItem(HTREEITEM item);
    /// `first` and the siblings after it.
    void DeleteItems(HTREEITEM first);
    void DeleteAllItems();
    /// With an attached tree the node is copied too; null when it has no copy.
    HTREEITEM CopyItem(HTREEITEM item, HTREEITEM parent, TreePlace place);
    /// The whole branch or nothing.
    HTREEITEM CopyBranch(HTREEITEM item, HTREEITEM parent, TreePlace place);

    CString GetItemText(HTREEITEM item) const;
    void SetItemText(HTREEITEM item, const CString& text);
    /// Throws std::invalid_argument for a null item.
    void* GetItemData(HTREEITEM item) const;
    void SetItemData(HTREEITEM item, void* data);
    /// Also true for an item whose children come later: setChildIndicatorPolicy(ShowIndicator).
    bool ItemHasChildren(HTREEITEM item) const;
    bool IsItemExpanded(HTREEITEM item) const { return item && item->m_expanded; }
    void Expand(HTREEITEM item, bool expand);
    /// The item (null: the first), the siblings after it, and all below them.
    void ExpandAll(HTREEITEM item, bool expand);
    HTREEITEM HitTest(const QPoint& point, unsigned* flags = nullptr) const;
    /// Where on the screen a menu for the item opens: at the pointer, or below the item when that is elsewhere.
    QPoint GetMenuPoint(HTREEITEM item) const;

    // Items that stand for nodes

    /// Replaces the items by the nodes below the root. The tree stays the caller's.
    void AttachTree(CTree* tree, bool expandAll, bool sort);
    /// Without `deleteTree` the items stay.
    void DetachTree(bool deleteTree);
    CTree* GetTree() const { return m_tree; }
    void DeleteAllItemsNodeData();
    /// Looks at `start` (null: the first item), the siblings after it, and all below them.
    HTREEITEM FindItem(HTREEITEM start, const CTreeNode* node);
    virtual CTreeNode* GetItemNode(HTREEITEM item);
    virtual void SetItemNodeData(HTREEITEM item, CTreeNode* node) { SetItemData(item, node); }
    virtual void DeleteItemNodeData(HTREEITEM) {}

    // Icons

    /// These take a picture's number; false when there is no such picture.
    bool SetOpenFolderIcon(unsigned picture) { return SetRoleIcon(m_openFolderImage, picture); }
    bool SetCloseFolderIcon(unsigned picture) { return SetRoleIcon(m_closedFolderImage, picture); }
    bool SetItemIcon(unsigned picture) { return SetRoleIcon(m_itemImage, picture); }
    /// Returns the index by which items use it.
    int AddIcon(const QIcon& icon);
    void SetItemImage(HTREEITEM item, int image, int selectedImage);
    int GetItemImage(HTREEITEM item) const { return item ? item->m_image : -1; }
    /// What is drawn over the icon of items for which GetOverlayIcon gives `overlay`, from 1.
    void SetOverlayIcon(int overlay, const QIcon& icon) { m_overlays[overlay] = icon; }
    virtual void ReplaceIcon(HTREEITEM item, bool expanded);

    // Walking; all give null at the end

    HTREEITEM GetRootItem() const { return m_root.m_firstChild; }
    HTREEITEM GetChildItem(HTREEITEM item) const { return (item ? item : &m_root)->m_firstChild; }
    HTREEITEM GetParentItem(HTREEITEM item) const;
    HTREEITEM GetNextSiblingItem(HTREEITEM item) const { return item ? item->m_next : nullptr; }
    HTREEITEM GetPrevSiblingItem(HTREEITEM item) const { return item ? item->m_previous : nullptr; }
    /// In depth-first order.
    HTREEITEM GetNextItem(HTREEITEM item, bool intoChildren = true) const;
    HTREEITEM GetPrevItem(HTREEITEM item) const;
    HTREEITEM GetLastItem(HTREEITEM item) const;
    HTREEITEM GetNextVisibleItem(HTREEITEM item) const { return GetNextItem(item, IsItemExpanded(item)); }
    HTREEITEM GetPrevVisibleItem(HTREEITEM item) const;
    int GetChildCount(HTREEITEM item) const { return item ? item->childCount() : topLevelItemCount(); }
    bool IsSibling(HTREEITEM a, HTREEITEM b) const { return a && b && a->m_parent == b->m_parent; }
    /// Whether `item` is `top` or stands below it.
    bool IsInBranch(HTREEITEM item, HTREEITEM top) const;

    // Selection

    HTREEITEM GetCaretItem() const { return static_cast<HTREEITEM>(currentItem()); }
    HTREEITEM GetFirstSelectedItem() const;
    HTREEITEM GetNextSelectedItem(HTREEITEM item, bool siblingsOnly = false) const;
    HTREEITEM GetPrevSelectedItem(HTREEITEM item, bool siblingsOnly = false) const;
    int GetSelectedItemsNbr() const { return m_selectedCount; }
    bool IsItemSelected(HTREEITEM item) const { return item && item->m_selected; }
    bool IsAllChildsSelected(HTREEITEM item, bool expandedOnly) const;

    /// Makes the item the selection, the caret and the anchor of ranges; null clears the selection.
    void SelectItem(HTREEITEM item);
    /// The visible items between the two, or with `childrenMode` the siblings between them with all below. False when
    /// there is no such range.
    bool SelectItems(HTREEITEM from, HTREEITEM to, bool childrenMode);
    void SelectItems(const CArray<CTreeNode*>& nodes, bool withChildren);
    /// Applies TreeSelectFlags to what stands below the item.
    void SelectChild(HTREEITEM item, int flags);
    void SelectAll(bool select) { SelectChild(nullptr, select ? TreeSelect | TreeAllLevels : TreeAllLevels); }
    void InvertSelection() { SelectChild(nullptr, TreeInvert | TreeAllLevels); }
    /// These two tell nobody.
    void ClearSelection();
    void SetItemSelected(HTREEITEM item, bool selected);
    /// Brackets nest; the end of the outermost reports the selection.
    void BeginMultiSelection();
    void EndMultiSelection();
    bool IsMultiSelecting() const { return m_selectionDepth > 0; }

    // Check boxes

    /// Asks no permission and changes no other item.
    void SetCheck(HTREEITEM item, _TreeCheckState state, bool notify);
    _TreeCheckState IsCheck(HTREEITEM item) const { return item ? item->m_check : TreeNoCheck; }
    void CheckAll(_TreeCheckState state, bool notify);
    /// All other items get the opposite state.
    void CheckItems(const CArray<CTreeNode*>& nodes, _TreeCheckState state, bool notify);
    void InvertCheck(bool notify);
    void SetParentGrayState(HTREEITEM item, bool notify);
    /// Checks the item and all below it, and brings its ancestors in step. Null is the whole tree.
    virtual void UserCheckItem(HTREEITEM item, _TreeCheckState state);

    // Editing

    bool EditItem(HTREEITEM item);
    /// Null while no label is edited.
    QLineEdit* GetEditControl() const;
    void UserDeleteSelectedItems(bool selectNeighbour);
    bool UserCanDeleteSelectedItems();

    // Dragging

    void BeginDrag(HTREEITEM item, const QPoint& point);
    /// For a drag from outside, which the owner follows with OnDrag and ends with EndDrag.
    void BeginExternalDrag(const QPoint& point);
    /// True when there is a valid target at the point.
    bool OnDrag(const QPoint& point);
    void EndDrag();
    /// One tick of scrolling near the upper or lower edge.
    void PerformScroll(const QPoint& point);
    HTREEITEM GetDragItem() const { return m_drag.item; }
    HTREEITEM GetDropTarget() const { return m_drag.target; }

protected:
    /// True keeps the new label.
    virtual bool UserRenameItem(HTREEITEM, CString& /*newText*/) { return true; }
    virtual bool UserCanRenameItem(HTREEITEM) { return true; }
    virtual bool UserCanDeleteItem(HTREEITEM) { return true; }
    virtual bool UserDeleteItem(HTREEITEM item) { return DeleteItem(item); }
    /// Ctrl with Z, C, X and V while no label is edited; true when handled.
    virtual bool OnUndo() { return false; }
    virtual bool OnCopy() { return false; }
    virtual bool OnCut() { return false; }
    virtual bool OnPaste() { return false; }
    virtual void ShowRightMenu(HTREEITEM, unsigned /*hitFlags*/) {}
    virtual void DoubleClick(HTREEITEM, unsigned /*hitFlags*/) {}
    /// The check state that ReplaceIcon gives the item; TreeNoCheck leaves its own.
    virtual _TreeCheckState GetMaskIcon(HTREEITEM, bool /*expanded*/) { return TreeNoCheck; }
    virtual int GetOverlayIcon(HTREEITEM, bool /*expanded*/) { return 0; }
    virtual int GetItemIcon(HTREEITEM item, bool expanded);
    virtual int GetSelectedItemIcon(HTREEITEM item, bool expanded) { return CCustomTree::GetItemIcon(item, expanded); }
    /// One of these two reports the selection, also at each move of the caret inside a bracket.
    virtual void OnMultiSelectionChanged() {}
    virtual void SelectionChange(HTREEITEM, bool /*selected*/) {}
    virtual bool CanChangeCheckState(HTREEITEM, _TreeCheckState) { return true; }
    virtual void CheckStateChange(HTREEITEM, _TreeCheckState) {}
    /// Around the check changes of one action; they nest.
    virtual void BeginCheckStateChange() {}
    virtual void EndCheckStateChange() {}
    virtual TreeDragDropMode UserCanDragItem(HTREEITEM) { return TreeDragInside; }
    virtual bool DoDrag(HTREEITEM, const QPoint&) { return true; }
    /// The item that takes the drop, or null.
    virtual HTREEITEM DropIsValid(HTREEITEM dragged, HTREEITEM target);
    virtual void OnItemExpanded(HTREEITEM item, bool expanded);
    /// Before an item goes; its children come first.
    virtual void OnDeleteItem(HTREEITEM item);
    /// Loads the three standard icons. A derived constructor calls its own.
    virtual void InitializeControl();

    /// The state that the item and its siblings share (with `recurse`: all below them too), else TreeMixed. A `state`
    /// other than TreeNoCheck must be the item's.
    _TreeCheckState GetCheckLevelState(HTREEITEM item, bool recurse, _TreeCheckState state) const;
    /// Gives the state to all below the item; false when one of them refused and differs.
    bool RecurseCheckItem(HTREEITEM item, _TreeCheckState state);

    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;

private:
    friend class CTreeItem;
    class CLabelDelegate;

    struct Press {
        QPoint point;
        quint64 time;
    };
    struct Drag {
        TreeDragDropMode mode = TreeNoDrag;
        HTREEITEM item = nullptr;
        HTREEITEM target = nullptr;
        HTREEITEM hovered = nullptr;
        QElapsedTimer hoverTime;
        QPixmap image;
        QPoint point;
        int ticks = 0;
    };

    bool HasMode(int bits) const { return (m_mode & bits) != 0; }
    bool IsSingle() const { return HasMode(TreeSingleSelection); }
    bool SelectsChildren() const { return HasMode(TreeSelectChildren) && !IsSingle(); }
    /// The next item of a depth-first walk that stays below `top`.
    HTREEITEM NextBelow(HTREEITEM item, HTREEITEM top, bool intoChildren = true) const;
    /// Visits all below `top`, children before their parent.
    template <class Visit> void VisitChildrenFirst(HTREEITEM top, Visit visit);
    HTREEITEM NewItem(const CString& text, HTREEITEM parent, HTREEITEM previous);
    HTREEITEM FindPrevious(const CString& text, HTREEITEM parent, TreePlace place) const;
    void AddNodes(bool sort);
    std::vector<HTREEITEM> FindItems(const CArray<CTreeNode*>& nodes);
    void Forget(HTREEITEM item);
    bool SetRoleIcon(int& image, unsigned picture);
    QIcon IconOf(const CTreeItem& item) const;
    void Repaint();

    void PlaceCaret(HTREEITEM item);
    void MoveCaret(HTREEITEM item);
    void ReportSelection(HTREEITEM item);
    void MirrorSelection();
    void SelectBranch(HTREEITEM item, bool withChildren);
    void SelectByClick(HTREEITEM item, Qt::KeyboardModifiers keys);
    void ToggleByClick(HTREEITEM item, bool shift);
    void ExtendSelection(bool down, bool shift);
    bool HandleClipboardKey(const QKeyEvent& event);
    HTREEITEM FindUnselectedNeighbour() const;
    void EndLabelEdit(HTREEITEM item, CString text);

    void SetCheckIfAllowed(HTREEITEM item, _TreeCheckState state, bool notify);
    void CheckSelectionByClick(HTREEITEM item);
    void OnDragTick();
    void Drop(const QPoint& point, bool copy);

    int m_mode;
    CTreeItem m_root; // holds the links of the top level; Qt never sees it
    CTree* m_tree = nullptr;

    std::vector<QIcon> m_icons;
    std::map<int, QIcon> m_overlays;
    int m_closedFolderImage = -1, m_openFolderImage = -1, m_itemImage = -1;
    bool m_repaintAsked = false;

    HTREEITEM m_anchor = nullptr;
    int m_selectedCount = 0;
    int m_selectionDepth = 0;
    bool m_placingCaret = false; // the caret moves without selecting
    bool m_focusedByPress = false;

    std::optional<Press> m_press; // of the left button, while it may still become a drag
    Drag m_drag;
    QTimer m_dragTimer;
};

template <class Visit> void CCustomTree::VisitChildrenFirst(HTREEITEM top, Visit visit) {
    const auto deepest = [](HTREEITEM item) {
        while (item->m_firstChild) item = item->m_firstChild;
        return item;
    };
    if (!top) top = &m_root;
    for (HTREEITEM item = deepest(top); item != top; item = item->m_next ? deepest(item->m_next) : item->m_parent)
        visit(item);
}
