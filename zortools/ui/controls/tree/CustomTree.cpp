// The tree's items: making, deleting, walking and drawing them, and their nodes.

#include "zortools/ui/controls/tree/CustomTree.h"

#include "platform/core/Lookup.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/records/Tree.h"

#include <QLineEdit>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>
#include <stdexcept>
#include <unordered_map>

namespace {

constexpr unsigned kClosedFolderPicture = 5004, kItemPicture = 5005, kOpenFolderPicture = 5006;
constexpr uint32_t kNodeExpanded = 1; // flag of a CTreeNode
// Bits above the lowest sixteen are dropped, in the constructor as in SetMode.
constexpr int kModeBits = 0xFFFF;

// Labels that differ only in case are equal, so neither sorts before the other: FindPrevious puts
// a new one behind its equals, and stable_sort keeps their order.
bool SortsBefore(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) < 0; }

}

// Answers Qt from the item's own fields, so a changed field needs only a Repaint. The tree is null
// while the item is not yet in a widget, as during AddNodes.
QVariant CTreeItem::data(int column, int role) const {
    const auto* tree = static_cast<const CCustomTree*>(treeWidget());
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole: return m_text;
    case Qt::DecorationRole: return tree && m_image >= 0 ? tree->IconOf(*this) : QVariant();
    case Qt::CheckStateRole:
        if (!tree || !tree->HasMode(TreeCheckBoxes) || m_check == TreeNoCheck) return {};
        return m_check == TreeChecked ? Qt::Checked : m_check == TreeMixed ? Qt::PartiallyChecked : Qt::Unchecked;
    case Qt::FontRole:
        // Bold marks the caret, and only while its item is selected too.
        if (tree && m_selected && tree->GetCaretItem() == this) {
            QFont font = tree->font();
            font.setBold(true);
            return font;
        }
    }
    return QTreeWidgetItem::data(column, role);
}

// Passes an edited label to EndLabelEdit instead of writing it to the model. initStyleOption is
// made public because HitTest calls it.
class CCustomTree::CLabelDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::initStyleOption;
    using QStyledItemDelegate::QStyledItemDelegate;

    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override {
        auto* tree = static_cast<CCustomTree*>(parent());
        tree->EndLabelEdit(static_cast<HTREEITEM>(tree->itemFromIndex(index)),
                           FromQString(static_cast<QLineEdit*>(editor)->text()));
    }
};

CCustomTree::CCustomTree(int mode, QWidget* parent) : QTreeWidget(parent), m_mode(mode & kModeBits) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setSelectionMode(NoSelection); // drawRow shows our own
    setEditTriggers(NoEditTriggers);
    setItemDelegate(new CLabelDelegate(this));
    // The signals keep m_expanded in step with Qt, whether the user or Expand opened the item. It
    // is set before OnItemExpanded runs.
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) {
        static_cast<HTREEITEM>(item)->m_expanded = true;
        OnItemExpanded(static_cast<HTREEITEM>(item), true);
    });
    connect(this, &QTreeWidget::itemCollapsed, this, [this](QTreeWidgetItem* item) {
        static_cast<HTREEITEM>(item)->m_expanded = false;
        OnItemExpanded(static_cast<HTREEITEM>(item), false);
    });
    connect(&m_dragTimer, &QTimer::timeout, this, &CCustomTree::OnDragTick);
    // An override in a derived class cannot be reached from this constructor, which the qualified
    // name makes plain.
    CCustomTree::InitializeControl();
}

// Without clear() the base class would delete the items when only a QTreeWidget is left, though
// data() casts it to CCustomTree. OnDeleteItem is not called here and m_tree is left alone;
// DetachTree(true) is what deletes a tree.
CCustomTree::~CCustomTree() {
    m_placingCaret = true;
    clear(); // while the items can still ask this object
}

void CCustomTree::InitializeControl() {
    SetCloseFolderIcon(kClosedFolderPicture);
    SetOpenFolderIcon(kOpenFolderPicture);
    SetItemIcon(kItemPicture);
}

// Sets or clears just the given bits: clearing 2 in mode 6 leaves 4. With resetFirst the mode
// becomes the given bits, or 0 if they are to be cleared.
void CCustomTree::SetMode(int bits, bool set, bool resetFirst) {
    if (resetFirst) m_mode = 0;
    m_mode = (set ? m_mode | bits : m_mode & ~bits) & kModeBits;
    Repaint();
}

// Links the item into our own lists only; the caller must also hand it to Qt at the same place.
// `previous` must be a child of the same parent, or null to become the first child.
HTREEITEM CCustomTree::NewItem(const CString& text, HTREEITEM parent, HTREEITEM previous) {
    auto* item = new CTreeItem;
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable);
    item->m_text = ToQString(text);
    // Top items hang under m_root, so the linking needs no special case for them.
    item->m_parent = parent ? parent : &m_root;
    item->m_previous = previous;
    // Whatever pointed to the next item now points to this one, and its old value becomes m_next.
    item->m_next = std::exchange(previous ? previous->m_next : item->m_parent->m_firstChild, item);
    (item->m_next ? item->m_next->m_previous : item->m_parent->m_lastChild) = item;
    // The parent counts its children by check state, and a new one starts without a check.
    ++item->m_parent->m_childrenInState[TreeNoCheck];
    return item;
}

// Finds the sibling that a new item goes behind; null means the first place. An `after` from
// another level is ignored, and the place is then chosen as if it had not been given.
HTREEITEM CCustomTree::FindPrevious(const CString& text, HTREEITEM parent, TreePlace place) const {
    const CTreeItem* const level = parent ? parent : &m_root;
    if (place.kind == TreePlace::First) return nullptr;
    if (place.after && place.after->m_parent == level) return place.after;
    HTREEITEM previous = level->m_lastChild;
    if (place.kind != TreePlace::Sorted) return previous;
    // Walks back from the end: for "c" among "b" and "D" it passes "D" and stops at "b". This
    // expects the level to be sorted already.
    for (const QString label = ToQString(text); previous && SortsBefore(label, previous->m_text);)
        previous = previous->m_previous;
    return previous;
}

HTREEITEM CCustomTree::InsertItem(const CString& text, HTREEITEM parent, TreePlace place) {
    const HTREEITEM item = NewItem(text, parent, FindPrevious(text, parent, place));
    QTreeWidgetItem* const holder = parent ? parent : invisibleRootItem();
    // The item is in our list but not yet in Qt's, so its place there is that of its successor, or
    // the end.
    holder->insertChild(item->m_next ? holder->indexOfChild(item->m_next) : holder->childCount(), item);
    return item;
}

// Must run before an item is deleted: it leaves the selection, and the anchor and drag pointers to
// it are cleared.
void CCustomTree::Forget(HTREEITEM item) {
    SetItemSelected(item, false);
    for (HTREEITEM* kept : {&m_anchor, &m_drag.item, &m_drag.target, &m_drag.hovered})
        if (*kept == item) *kept = nullptr;
}

// With a tree attached, the item's node goes with it. DetachTree and AttachTree clear m_tree
// before they delete items, and so spare the nodes.
void CCustomTree::OnDeleteItem(HTREEITEM item) {
    if (m_tree) m_tree->DeleteNode(GetItemNode(item));
}

bool CCustomTree::DeleteItem(HTREEITEM item) {
    if (!item) return false;
    const int selectedBefore = m_selectedCount;
    // The caret must leave the branch while its items still exist.
    if (IsInBranch(GetCaretItem(), item)) PlaceCaret(nullptr);
    const auto release = [this](HTREEITEM leaving) {
        OnDeleteItem(leaving);
        Forget(leaving);
    };
    VisitChildrenFirst(item, release);
    // The item itself comes last, after those below it. Then it is unlinked from its neighbours,
    // or from its parent where it has none.
    release(item);
    (item->m_previous ? item->m_previous->m_next : item->m_parent->m_firstChild) = item->m_next;
    (item->m_next ? item->m_next->m_previous : item->m_parent->m_lastChild) = item->m_previous;
    --item->m_parent->m_childrenInState[item->m_check];
    {
        // Qt may choose another current item while this one goes, and that must not pass for a
        // move by the user. Deleting the item also deletes its children.
        const QScopedValueRollback quiet(m_placingCaret, true);
        delete item;
    }
    // Only a deletion that took something out of the selection is reported, and only with single
    // selection.
    if (m_selectedCount != selectedBefore && !IsMultiSelecting()) ReportSelection(GetFirstSelectedItem());
    return true;
}

// Deletes the item and its later siblings. The successor is read before the deletion, as the item
// is gone afterwards.
void CCustomTree::DeleteItems(HTREEITEM first) {
    while (first) DeleteItem(std::exchange(first, first->m_next));
}

void CCustomTree::DeleteAllItems() {
    if (m_tree) DeleteAllItemsNodeData();
    VisitChildrenFirst(nullptr, [this](HTREEITEM item) {
        OnDeleteItem(item);
        Forget(item);
    });
    // clear() deletes the items all at once, so resetting the root replaces unlinking them one by
    // one.
    m_root.m_firstChild = m_root.m_lastChild = nullptr;
    std::ranges::fill(m_root.m_childrenInState, 0);
    const QScopedValueRollback quiet(m_placingCaret, true);
    clear();
}

// With a tree, the node is copied first, and if that fails no item is made. Without one, the copy
// shares the data pointer of the original.
HTREEITEM CCustomTree::CopyItem(HTREEITEM item, HTREEITEM parent, TreePlace place) {
    if (!item) return nullptr;
    CTreeNode* node = m_tree ? GetItemNode(item) : nullptr;
    if (node) {
        node = node->Copy(0);
        if (!node) return nullptr;
        m_tree->AddChild(GetItemNode(parent), node, true);
    }
    const HTREEITEM copy = InsertItem(GetItemText(item), parent, place);
    SetItemImage(copy, item->m_image, item->m_selectedImage);
    if (m_tree)
        SetItemNodeData(copy, node);
    else
        copy->m_data = item->m_data;
    SetCheck(copy, item->m_check, false);
    return copy;
}

// Copies all or nothing: if a child fails, the partial copy is deleted again, together with the
// nodes copied for it.
HTREEITEM CCustomTree::CopyBranch(HTREEITEM item, HTREEITEM parent, TreePlace place) {
    if (IsInBranch(parent, item)) return nullptr; // would copy its own copies
    const HTREEITEM copy = CopyItem(item, parent, place);
    if (!copy) return nullptr;
    for (HTREEITEM child = item->m_firstChild; child; child = child->m_next) {
        if (CopyBranch(child, copy, TreePlace::Last)) continue;
        DeleteItem(copy);
        return nullptr;
    }
    return copy;
}

CString CCustomTree::GetItemText(HTREEITEM item) const { return item ? FromQString(item->m_text) : CString(); }

// Changes the label alone; neither the node's name nor the place in a sorted level follows.
void CCustomTree::SetItemText(HTREEITEM item, const CString& text) {
    if (item) item->m_text = ToQString(text);
    Repaint();
}

// Null throws here because any returned pointer could be real data, while SetItemData ignores a
// null item.
void* CCustomTree::GetItemData(HTREEITEM item) const {
    if (!item) throw std::invalid_argument("a null tree item has no data");
    return item->m_data;
}

void CCustomTree::SetItemData(HTREEITEM item, void* data) {
    if (item) item->m_data = data;
}

// An item told to show the indicator counts as having children before any are made.
bool CCustomTree::ItemHasChildren(HTREEITEM item) const {
    return item && (item->m_firstChild || item->childIndicatorPolicy() == QTreeWidgetItem::ShowIndicator);
}

// Does nothing if the state is already right or there is nothing to open. m_expanded changes
// through the signal that setExpanded sends.
void CCustomTree::Expand(HTREEITEM item, bool expand) {
    if (item && item->m_expanded != expand && (!expand || ItemHasChildren(item))) item->setExpanded(expand);
}

// Covers the item, its later siblings and everything below them, since the walk ends only at the
// parent. Null covers the whole tree.
void CCustomTree::ExpandAll(HTREEITEM item, bool expand) {
    scheduleDelayedItemsLayout(); // one layout for all, instead of one for each
    const HTREEITEM top = GetParentItem(item);
    for (item = item ? item : GetRootItem(); item; item = NextBelow(item, top)) Expand(item, expand);
}

void CCustomTree::OnItemExpanded(HTREEITEM item, bool expanded) {
    // The flag stays with the node, so that AttachTree can open the item again.
    if (CTreeNode* node = m_tree ? GetItemNode(item) : nullptr) node->SetFlag(kNodeExpanded, expanded);
    ReplaceIcon(item, expanded);
    // Opening or closing a selected item renews the selection of everything below it, if the mode
    // selects children.
    if (SelectsChildren() && item->m_selected) SelectChild(item, TreeSelect | TreeAllLevels);
}

// In screen coordinates: the pointer if it is over the item's row, else the lower left corner of
// the row, as for a menu opened by key.
QPoint CCustomTree::GetMenuPoint(HTREEITEM item) const {
    const QRect row = visualItemRect(item);
    const QPoint pointer = viewport()->mapFromGlobal(QCursor::pos());
    return viewport()->mapToGlobal(row.contains(pointer) ? pointer : row.bottomLeft());
}

HTREEITEM CCustomTree::HitTest(const QPoint& point, unsigned* flags) const {
    const auto item = viewport()->rect().contains(point) ? static_cast<HTREEITEM>(itemAt(point)) : nullptr;
    // Measuring the parts of the row is left out when nobody asks for them.
    if (!flags) return item;
    *flags = TreeHitNowhere;
    if (!item) return nullptr;

    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const QModelIndex index = indexAt(point);
    const auto* delegate = static_cast<const CLabelDelegate*>(itemDelegate());
    option.rect = visualRect(index);
    const int right = option.rect.left() + delegate->sizeHint(option, index).width();
    delegate->initStyleOption(&option, index);
    // Looks only at the right edge, so the parts must be tested from left to right: the check box
    // before the icon, the icon before the label.
    const auto reaches = [&](QStyleOptionViewItem::ViewItemFeature feature, QStyle::SubElement part) {
        return option.features.testFlag(feature) && point.x() <= style()->subElementRect(part, &option, this).right();
    };
    // With an indentation of 20 and a row content starting at 40, 20 to 39 is the button and less
    // is indent. An item without children has only indent.
    if (point.x() < option.rect.left())
        *flags =
            ItemHasChildren(item) && point.x() >= option.rect.left() - indentation() ? TreeHitButton : TreeHitIndent;
    else if (reaches(QStyleOptionViewItem::HasCheckIndicator, QStyle::SE_ItemViewItemCheckIndicator))
        *flags = TreeHitCheckBox;
    else if (reaches(QStyleOptionViewItem::HasDecoration, QStyle::SE_ItemViewItemDecoration))
        *flags = TreeHitIcon;
    else
        *flags = point.x() <= right ? TreeHitLabel : TreeHitRight;
    return item;
}

void CCustomTree::AttachTree(CTree* tree, bool expandAll, bool sort) {
    // First the old tree is let go without being deleted. DeleteAllItems then finds m_tree null
    // and leaves that tree's nodes alone.
    DetachTree(false);
    DeleteAllItems();
    m_tree = tree;
    if (!tree || !tree->GetRoot()) return;
    AddNodes(sort);
    scheduleDelayedItemsLayout();
    // A second walk, because icons and expansion depend on children and nodes that must all be in
    // place. Each item starts with its closed icon, and Expand brings the open one.
    for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item)) {
        const CTreeNode* const node = GetItemNode(item);
        ReplaceIcon(item, false);
        if (expandAll || (node && (node->GetFlags() & kNodeExpanded))) Expand(item, true);
    }
}

/// Makes the items level by level, and hands them to Qt when they are all there.
void CCustomTree::AddNodes(bool sort) {
    // The first entry stands for the root node, which has no item of its own; its children become
    // the top level.
    std::vector<std::pair<HTREEITEM, CTreeNode*>> added{{nullptr, m_tree->GetRoot()}};
    std::vector<std::pair<QString, CTreeNode*>> children;
    QList<QTreeWidgetItem*> topLevel;
    for (size_t i = 0; i < added.size(); ++i) {
        // A copy, not a reference: emplace_back below may move the vector's contents.
        const auto [parent, parentNode] = added[i];
        children.clear();
        for (CTreeNode* node = CTree::GetChild(parentNode); node; node = CTree::GetRight(node))
            children.emplace_back(ToQString(node->GetDisplayName()), node);
        if (sort) std::ranges::stable_sort(children, SortsBefore, &std::pair<QString, CTreeNode*>::first);
        HTREEITEM item = nullptr;
        for (auto& [name, node] : children) {
            item = NewItem({}, parent, item);
            // Moved in here instead of passed to NewItem, which saves a conversion to CString and
            // back.
            item->m_text = std::move(name);
            added.emplace_back(item, node);
            if (parent)
                parent->addChild(item);
            else
                topLevel.append(item);
        }
    }
    addTopLevelItems(topLevel);
    // Starts at 1 to pass over the root. By now the items belong to the widget.
    for (size_t i = 1; i < added.size(); ++i) SetItemNodeData(added[i].first, added[i].second);
}

// Without deleteTree the items remain, but no longer have a tree behind them.
void CCustomTree::DetachTree(bool deleteTree) {
    if (!m_tree) return;
    DeleteAllItemsNodeData();
    // m_tree is null before the items go, so OnDeleteItem does not delete nodes one by one that
    // fall with the tree.
    CTree* const tree = std::exchange(m_tree, nullptr);
    if (!deleteTree) return;
    DeleteAllItems();
    delete tree;
}

void CCustomTree::DeleteAllItemsNodeData() {
    for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item)) DeleteItemNodeData(item);
}

// Searches `start`, its later siblings and all below them, children before their parent.
HTREEITEM CCustomTree::FindItem(HTREEITEM start, const CTreeNode* node) {
    for (HTREEITEM item = start ? start : GetRootItem(); item; item = item->m_next) {
        // The test for a first child is essential: null would mean the root again and the
        // recursion would not end.
        if (const HTREEITEM below = item->m_firstChild ? FindItem(item->m_firstChild, node) : nullptr) return below;
        if (GetItemNode(item) == node) return item;
    }
    return nullptr;
}

/// The items of those nodes that have one, in the nodes' order; one walk serves them all.
std::vector<HTREEITEM> CCustomTree::FindItems(const CArray<CTreeNode*>& nodes) {
    std::unordered_map<const CTreeNode*, HTREEITEM> found;
    // Each wanted node starts without an item, and the first one met is kept if several show the
    // same node. A node listed twice appears twice in the result.
    for (const CTreeNode* node : nodes) found[node] = nullptr;
    VisitChildrenFirst(nullptr, [&](HTREEITEM item) {
        if (HTREEITEM* const first = FindValue(found, GetItemNode(item)); first && !*first) *first = item;
    });
    std::vector<HTREEITEM> items;
    for (const CTreeNode* node : nodes)
        if (found[node]) items.push_back(found[node]);
    return items;
}

// Without a tree, m_data may be whatever SetItemData stored, so the cast holds only for items that
// show nodes.
CTreeNode* CCustomTree::GetItemNode(HTREEITEM item) { return item ? static_cast<CTreeNode*>(item->m_data) : nullptr; }

// A role keeps its index once it has one, so a new picture reaches every item that uses it. If the
// picture cannot be loaded, the old one stays.
bool CCustomTree::SetRoleIcon(int& image, unsigned picture) {
    const QIcon icon = LoadPicture(picture);
    if (icon.isNull()) return false;
    if (image < 0)
        image = AddIcon(icon);
    else
        m_icons[size_t(image)] = icon;
    Repaint();
    return true;
}

int CCustomTree::AddIcon(const QIcon& icon) {
    m_icons.push_back(icon);
    return int(m_icons.size()) - 1;
}

void CCustomTree::SetItemImage(HTREEITEM item, int image, int selectedImage) {
    if (!item) return;
    item->m_image = image;
    item->m_selectedImage = selectedImage;
    Repaint();
}

int CCustomTree::GetItemIcon(HTREEITEM item, bool expanded) {
    // The nodes decide when there is a tree, since they are complete even where items are not.
    const bool isFolder = m_tree ? CTree::GetChild(GetItemNode(item)) != nullptr : ItemHasChildren(item);
    return !isFolder ? m_itemImage : expanded ? m_openFolderImage : m_closedFolderImage;
}

void CCustomTree::ReplaceIcon(HTREEITEM item, bool expanded) {
    if (!item) return;
    SetItemImage(item, GetItemIcon(item, expanded), GetSelectedItemIcon(item, expanded));
    item->m_overlay = GetOverlayIcon(item, expanded);
    // TreeNoCheck means that the mask has no say, and the item keeps its check.
    if (const _TreeCheckState state = GetMaskIcon(item, expanded); state != TreeNoCheck) SetCheck(item, state, false);
}

QIcon CCustomTree::IconOf(const CTreeItem& item) const {
    // An index of -1 becomes a huge size_t and so gives an empty icon.
    const auto image = size_t(item.m_selected ? item.m_selectedImage : item.m_image);
    const QIcon icon = image < m_icons.size() ? m_icons[image] : QIcon();
    const QIcon* const overlay = FindValue(m_overlays, item.m_overlay);
    if (icon.isNull() || !overlay) return icon;
    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize);
    QPixmap both = icon.pixmap(QSize(side, side), devicePixelRatio());
    {
        // The painter must be finished before the pixmap is returned, hence the block.
        QPainter painter(&both);
        overlay->paint(&painter, 0, 0, side, side);
    }
    return both;
}

/// Cheap enough to call for each of many items.
void CCustomTree::Repaint() {
    // Any number of calls before the next turn of the event loop lead to one update. Since the
    // timer is tied to this object, it does not fire after the tree is gone.
    if (!std::exchange(m_repaintAsked, true))
        QTimer::singleShot(0, this, [this] {
            // Cleared first, so that a Repaint asked for by MirrorSelection gets an update of its
            // own.
            m_repaintAsked = false;
            MirrorSelection();
            viewport()->update();
        });
}

void CCustomTree::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const auto item = static_cast<HTREEITEM>(itemFromIndex(index));
    QStyleOptionViewItem row = option;
    // Qt's own selection is switched off, so our flag decides. The target of a drag is highlighted
    // in the same way.
    row.state.setFlag(QStyle::State_Selected, item->m_selected || item == m_drag.target);
    QTreeWidget::drawRow(painter, row, index);
}

// Hides m_root: a top item has no parent for callers.
HTREEITEM CCustomTree::GetParentItem(HTREEITEM item) const {
    return item && item->m_parent != &m_root ? item->m_parent : nullptr;
}

// The next item from top to bottom, without leaving the branch of `top`. In A(B, C), D the item
// after C is D by way of A, but null if `top` is A.
HTREEITEM CCustomTree::NextBelow(HTREEITEM item, HTREEITEM top, bool intoChildren) const {
    if (item && intoChildren && item->m_firstChild) return item->m_firstChild;
    for (; item && item != top; item = item->m_parent)
        if (item->m_next) return item->m_next;
    return nullptr;
}

HTREEITEM CCustomTree::GetNextItem(HTREEITEM item, bool intoChildren) const {
    return NextBelow(item, nullptr, intoChildren);
}

HTREEITEM CCustomTree::GetPrevItem(HTREEITEM item) const {
    // The reverse of GetNextItem: in A(B, C), D the item before D is C, and the one before B is A.
    return item && item->m_previous ? GetLastItem(item->m_previous) : GetParentItem(item);
}

HTREEITEM CCustomTree::GetLastItem(HTREEITEM item) const {
    // Null asks for the last item of the whole tree.
    if (!item) item = m_root.m_lastChild;
    while (item && item->m_lastChild) item = item->m_lastChild;
    return item;
}

HTREEITEM CCustomTree::GetPrevVisibleItem(HTREEITEM item) const {
    if (!item || !item->m_previous) return GetParentItem(item);
    // Goes down only through open items: before D comes C if A is open, else A itself.
    for (item = item->m_previous; item->m_expanded && item->m_lastChild;) item = item->m_lastChild;
    return item;
}

// An item is in its own branch. A null item or a null `top` gives false.
bool CCustomTree::IsInBranch(HTREEITEM item, HTREEITEM top) const {
    while (item && item != top) item = item->m_parent;
    return item != nullptr;
}
