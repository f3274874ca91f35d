/*
 * Drives the tree control with real mouse and key events and compares the outcome with short
 * strings. A shape such as "a(bc)d" is built into nodes, the nodes are attached to a tree, and
 * after the input the selection, the check marks or the nodes are written back as letters. The
 * tree only borrows the nodes, but deleting, dragging and renaming in it are meant to act on them,
 * which is why many tests read the nodes and not the items. The test tree also overrides the
 * control's hooks to refuse one chosen letter and to count reports.
 */
#include "zortools/ui/controls/tree/CustomTree.h"

#include "tests/windows/Driver.h"
#include "zortools/foundation/records/Tree.h"

#include <QLineEdit>
#include <QScrollBar>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct CNamedNode : CTreeNode {
    explicit CNamedNode(wchar_t letter) : name(letter) {}
    CString GetDisplayName() const override { return CString(name); }
    // Returning null makes '!' a node that cannot be copied, which the drag tests use to have a
    // whole branch turned down.
    CTreeNode* Copy(uint32_t) const override { return name == L'!' ? nullptr : new CNamedNode(name); }
    wchar_t name;
};

/// "a(bc)d": a has the children b and c.
std::unique_ptr<CTree> MakeNodes(std::string_view shape) {
    auto tree = std::make_unique<CTree>();
    tree->SetRoot(new CTreeNode);
    // An opening bracket makes the node added last the parent, and a closing one goes back up. For
    // "a(bc)d", a goes under the root, b and c under a, and d under the root again. A shape must
    // not begin with a bracket, as there is no last node yet.
    CTreeNode *parent = tree->GetRoot(), *last = nullptr;
    for (const char c : shape) {
        if (c == '(')
            parent = last;
        else if (c == ')')
            parent = CTree::GetParent(parent);
        else
            tree->AddChild(parent, last = new CNamedNode(c), true);
    }
    return tree;
}

// The reverse of MakeNodes: brackets are written only around existing children, and the parent
// passed in is not named itself.
std::string ShapeOf(const CTreeNode* parent) {
    std::string shape;
    for (const CTreeNode* node = CTree::GetChild(parent); node; node = CTree::GetRight(node))
        shape += char(node->GetDisplayName()[0]) + (CTree::GetChild(node) ? "(" + ShapeOf(node) + ")" : "");
    return shape;
}

class CTestTree : public CCustomTree {
public:
    explicit CTestTree(int mode, std::string_view shape = "a(b(cd)e)f(g)h")
        : CCustomTree(mode), nodes(MakeNodes(shape)) {
        AttachTree(nodes.get(), true, false);
        resize(300, 300);
        show();
        setFocus();
        // Keys are sent to the window and not to the widget, so the window must be active before a
        // test goes on.
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
    }

    // Gives the first item with that letter in tree order, or null if there is none, so letters in
    // a shape should be unique where they are looked up.
    HTREEITEM operator[](char name) {
        HTREEITEM item = GetRootItem();
        while (item && GetItemText(item)[0] != name) item = GetNextItem(item);
        return item;
    }
    std::string Selected() const {
        std::string names;
        for (HTREEITEM item = GetFirstSelectedItem(); item; item = GetNextSelectedItem(item))
            names += char(GetItemText(item)[0]);
        // The walk over the selected items and the control's own count must agree, so every call
        // checks this as well.
        EXPECT_EQ(int(names.size()), GetSelectedItemsNbr());
        return names;
    }
    std::string Checks() const {
        std::string states;
        // The check state is the index into the string: '-' is unchecked, '+' checked and '~'
        // mixed. The result has one character for each item in tree order, folded ones included.
        for (HTREEITEM item = GetRootItem(); item; item = GetNextItem(item)) states += " -+~"[IsCheck(item)];
        return states;
    }
    /// In the window's coordinates.
    QPoint PointOf(char name, unsigned part = TreeHitLabel) {
        // Tries pixel after pixel from the left, at half the row's height, until the hit test
        // names the wanted part. The result lies one pixel further in, off the border. HitTest
        // works in viewport coordinates, so the point is mapped to the window at the end.
        QPoint point(0, visualItemRect((*this)[name]).center().y());
        for (unsigned hit = 0; point.x() < width() && (HitTest(point, &hit), hit != part);) ++point.rx();
        return viewport()->mapTo(this, point + QPoint(1, 0));
    }
    void Click(char name, Qt::KeyboardModifiers keys = {}, unsigned part = TreeHitLabel) {
        QTest::mouseClick(windowHandle(), Qt::LeftButton, keys, PointOf(name, part));
    }
    void Key(Qt::Key key, Qt::KeyboardModifiers keys = {}) { QTest::keyClick(windowHandle(), key, keys); }
    // The button is held for pressMs before the first move, which decides whether the press counts
    // as a drag. The keys are held only at the release, so it is then that a move turns into a
    // copy.
    void DragTo(char name, const QPoint& to, Qt::KeyboardModifiers keys = {}, int pressMs = 100) {
        QTest::mousePress(windowHandle(), Qt::LeftButton, {}, PointOf(name));
        QTest::mouseMove(windowHandle(), PointOf(name) + QPoint(30, 0), pressMs);
        QTest::mouseMove(windowHandle(), to);
        QTest::mouseRelease(windowHandle(), Qt::LeftButton, keys, to);
    }

    std::unique_ptr<CTree> nodes;
    // The letter whose item refuses to be checked, deleted or renamed; 0 matches no item of the
    // test shapes.
    char refuses = 0;
    int finalReports = 0, openBrackets = 0;

protected:
    bool IsRefusing(HTREEITEM item) const { return item && GetItemText(item)[0] == refuses; }
    bool CanChangeCheckState(HTREEITEM item, _TreeCheckState) override { return !IsRefusing(item); }
    bool UserCanDeleteItem(HTREEITEM item) override { return !IsRefusing(item); }
    bool UserRenameItem(HTREEITEM item, CString&) override { return !IsRefusing(item); }
    // Reports that come while a multiple selection is still in progress are not counted, so one
    // user action should add exactly one, whichever of the two hooks delivers it.
    void OnMultiSelectionChanged() override { finalReports += !IsMultiSelecting(); }
    void SelectionChange(HTREEITEM, bool) override { finalReports += !IsMultiSelecting(); }
    void BeginCheckStateChange() override { ++openBrackets; }
    void EndCheckStateChange() override { --openBrackets; }
    // A check state may change only between the begin and end calls. The tests also expect the
    // count to be back at 0 afterwards.
    void CheckStateChange(HTREEITEM, _TreeCheckState) override { EXPECT_GT(openBrackets, 0); }
};

// Plays each input on a fresh tree with everything unfolded. In "dh*e" the click on the top item h
// does not move the anchor from d, so Shift and e select "de". In "b<v" b is folded, so the next
// item down is e and not c.
TEST(CustomTree, SelectsByMouseAndKeys) {
    // A letter is a click, an arrow (^ v <) a key; + holds Ctrl for the next, * Shift.
    const struct {
        const char* name;
        int mode;
        const char* input;
        const char* selected;
    } cases[] = {
        {"a click replaces", 0, "ce", "e"},
        {"Ctrl toggles", 0, "c+e+g+c", "eg"},
        {"Shift takes what is visible between", 0, "g*d", "defg"},
        {"a top item leaves the anchor", 0, "dh*e", "de"},
        {"Ctrl and Shift take the branch", 0, "h+*b", "bcdh"},
        {"and drop it again", 0, "h+*b+*b", "h"},
        {"keep one", TreeKeepOne, "c+c", "c"},
        {"without keep one", 0, "c+c", ""},
        {"children come along", TreeSelectChildren, "e+b", "bcde"},
        {"a range of siblings", TreeSelectChildren, "e*b", "bcde"},
        {"no range across levels", TreeSelectChildren, "c*f", "fg"},
        {"single selection", TreeSingleSelection, "c+e*g", "g"},
        {"an arrow moves", 0, "c+gv", "d"},
        {"Shift and arrows extend and shrink", 0, "c*v*v*v*^", "cde"},
        {"the last item stays selected", 0, "hv", "h"},
        {"left collapses", 0, "b<v", "e"},
    };
    for (const auto& c : cases) {
        CTestTree tree(c.mode);
        Qt::KeyboardModifiers keys;
        for (const char step : std::string_view(c.input)) {
            if (step == '+' || step == '*') {
                // A modifier only collects here and applies to the next click or key, so "+*b" is
                // a click on b with both Ctrl and Shift.
                keys |= step == '+' ? Qt::ControlModifier : Qt::ShiftModifier;
                continue;
            }
            tree.finalReports = 0;
            if (step == '^' || step == 'v' || step == '<')
                tree.Key(step == '^' ? Qt::Key_Up : step == 'v' ? Qt::Key_Down : Qt::Key_Left, keys);
            else
                tree.Click(step, keys);
            // Holds for every step, even for Down on the last item, which leaves the selection as
            // it is.
            EXPECT_EQ(tree.finalReports, 1) << c.name;
            keys = {};
        }
        EXPECT_EQ(tree.Selected(), c.selected) << c.name;
    }
}

TEST(CustomTree, SelectsFromCode) {
    CTestTree tree(0);
    // With true the children come along, so b brings c and d. The caret goes to the first node in
    // the list, although h is last in the tree.
    tree.SelectItems({tree.GetItemNode(tree['h']), tree.GetItemNode(tree['b'])}, true);
    EXPECT_EQ(tree.Selected(), "bcdh");
    EXPECT_EQ(tree.GetCaretItem(), tree['h']);
    tree.InvertSelection();
    EXPECT_EQ(tree.Selected(), "aefg");
    // Qt's own selection may follow later than the control's, hence the wait.
    EXPECT_TRUE(WaitFor([&] { return tree.selectedItems().size() == 4 && tree['g']->isSelected(); }));
    tree.Expand(tree['b'], false);
    // The range runs upwards from an item inside the folded b. The named end d is selected
    // although it is hidden, while c, hidden as well, is left out.
    tree.SelectItems(tree['d'], tree['a'], false);
    EXPECT_EQ(tree.Selected(), "abd");
    // A click to the right of the label hits no item's text and clears the selection.
    tree.Click('e', {}, TreeHitRight);
    EXPECT_EQ(tree.Selected(), "");
}

// Checking an item spreads to its children, and each ancestor then sums up its children. If d
// refuses when a is clicked, c and e are checked, d is not, and so b and a stay mixed: "~~+-+---".
TEST(CustomTree, ChecksSpreadDownAndUp) {
    const struct {
        const char* name;
        char refuses;
        const char* clicks;
        const char* checks; // of a(b(cd)e)f(g)h
    } cases[] = {
        {"one leaf mixes its ancestors", 0, "c", "~~+-----"},
        {"a whole level checks its parent", 0, "cd", "~+++----"},
        {"and so on upwards", 0, "cde", "+++++---"},
        {"down", 0, "a", "+++++---"},
        {"mixed becomes unchecked", 0, "ca", "--------"},
        {"a refusal keeps the ancestors mixed", 'd', "a", "~~+-+---"},
        {"a refusing item", 'a', "a", "--------"},
    };
    for (const auto& c : cases) {
        CTestTree tree(TreeCheckBoxes);
        // Comes before the refusing letter is set, so that all items start out unchecked.
        tree.CheckAll(TreeUnchecked, false);
        tree.refuses = c.refuses;
        for (const char name : std::string_view(c.clicks)) tree.Click(name, {}, TreeHitCheckBox);
        EXPECT_EQ(tree.Checks(), c.checks) << c.name;
        EXPECT_EQ(tree.openBrackets, 0);
    }
}

TEST(CustomTree, ChecksTheSelectionAndKeepsChecksWhenFolded) {
    CTestTree tree(TreeCheckBoxes);
    tree.CheckItems({tree.GetItemNode(tree['h'])}, TreeChecked, true);
    tree.Click('c');
    tree.Click('g', Qt::ControlModifier);
    // A click on the box of a selected item checks the whole selection, here c and g. With its
    // only child checked, f becomes checked too, while a and b are mixed.
    tree.Click('g', {}, TreeHitCheckBox);
    tree.Click('f', {}, TreeHitButton);
    EXPECT_FALSE(tree.IsItemExpanded(tree['f']));
    EXPECT_EQ(tree.Checks(), "~~+--+++");
    SaveScreenshot(tree, "tree");
    // The leaves are turned round and the parents worked out anew: c, g and h lose their marks, d
    // and e gain them, and b and a remain mixed.
    tree.InvertCheck(true);
    EXPECT_EQ(tree.Checks(), "~~-++---");
}

// After a deletion the selection moves to the next sibling, else to the one before, else to the
// parent. If b refuses, only c goes and b stays selected.
TEST(CustomTree, DeletesTheSelectionWithItsNodes) {
    const struct {
        const char* selected;
        char refuses;
        const char *shape, *neighbour;
    } cases[] = {
        {"bc", 0, "a(e)f(g)h", "e"},       {"cd", 0, "a(be)f(g)h", "b"}, {"fh", 0, "a(b(cd)e)", "a"},
        {"bc", 'b', "a(b(d)e)f(g)h", "b"}, {"afh", 0, "", ""},
    };
    for (const auto& c : cases) {
        CTestTree tree(0);
        tree.refuses = c.refuses;
        for (const char name : std::string_view(c.selected)) tree.Click(name, Qt::ControlModifier);
        tree.Key(Qt::Key_Delete);
        EXPECT_EQ(ShapeOf(tree.nodes->GetRoot()), c.shape);
        EXPECT_EQ(tree.Selected(), c.neighbour) << c.selected;
    }
}

TEST(CustomTree, LeavesBorrowedNodesAlone) {
    const auto first = MakeNodes("b(c)a"), second = MakeNodes("z(yx)");
    {
        // The block destroys the tree first, so the shapes checked below show that the nodes
        // outlive it unchanged.
        CCustomTree tree;
        tree.AttachTree(first.get(), true, true);
        // Sorting puts a before b among the items only; the nodes keep their order.
        EXPECT_EQ(tree.GetItemText(tree.GetRootItem()), L"a");
        tree.AttachTree(second.get(), false, false);
        EXPECT_FALSE(tree.IsItemExpanded(tree.GetRootItem()));
        // Not asked to expand, the tree still unfolds b, because the expansion from the first
        // attachment is kept in the node.
        tree.AttachTree(first.get(), false, false);
        EXPECT_TRUE(tree.IsItemExpanded(tree.GetRootItem())) << "the node remembers it";
    }
    EXPECT_EQ(ShapeOf(first->GetRoot()), "b(c)a");
    EXPECT_EQ(ShapeOf(second->GetRoot()), "z(yx)");
}

TEST(CustomTree, ReplacingAnIconLeavesTheOthers) {
    CTestTree tree(0);
    // Compares pixels, since equal pictures may come from different icon objects.
    const auto picture = [&](char name) { return tree[name]->icon(0).pixmap(16).toImage(); };
    const QImage leaf = picture('h'), open = picture('a');
    EXPECT_FALSE(tree.SetOpenFolderIcon(1));
    ASSERT_TRUE(tree.SetOpenFolderIcon(5004));
    EXPECT_EQ(picture('h'), leaf);
    EXPECT_NE(picture('a'), open);
}

TEST(CustomTree, RenamesWhatTheOwnerAccepts) {
    CTestTree tree(0);
    tree.refuses = 'e';
    for (const char name : {'c', 'e'}) {
        tree.Click(name);
        tree.Key(Qt::Key_F2);
        ASSERT_TRUE(tree.GetEditControl());
        // While one name is being edited, no second edit may start.
        EXPECT_FALSE(tree.EditItem(tree['a']));
        tree.Key(Qt::Key_X);
        tree.Key(Qt::Key_Return);
        ASSERT_TRUE(QTest::qWaitFor([&] { return !tree.GetEditControl(); }));
    }
    // The typed letter replaces the whole name, so c is now x, while e refused and kept its own.
    EXPECT_TRUE(tree['x'] && tree['e'] && !tree['c']);
}

TEST(CustomTree, DropsOnlyWhereAllowed) {
    const struct {
        const char* name;
        char from, to; // 0: the empty space, 1: outside
        Qt::KeyboardModifiers keys;
        int pressMs;
        const char* shape;
    } cases[] = {
        {"moves", 'b', 'h', {}, 100, "a(e)f(!)h(b(cd))"},
        {"copies", 'e', 'h', Qt::ControlModifier, 100, "a(b(cd)e)f(!)h(e)"},
        {"to the top level", 'e', 0, {}, 100, "a(b(cd))f(!)he"},
        {"not into itself", 'b', 'd', {}, 100, "a(b(cd)e)f(!)h"},
        {"not outside", 'b', 1, {}, 100, "a(b(cd)e)f(!)h"},
        {"not what cannot be copied", 'f', 'h', {}, 100, "a(b(cd)e)f(!)h"},
        {"not by a sloppy click", 'b', 'h', {}, 10, "a(b(cd)e)f(!)h"},
    };
    for (const auto& c : cases) {
        CTestTree tree(0, "a(b(cd)e)f(!)h");
        // The window is 300 pixels wide and high, so x = 100 at y = 250 is empty space below the
        // items, and x = 400 lies outside.
        tree.DragTo(c.from, c.to > 1 ? tree.PointOf(c.to) : QPoint(c.to ? 400 : 100, 250), c.keys, c.pressMs);
        EXPECT_EQ(ShapeOf(tree.nodes->GetRoot()), c.shape) << c.name;
        // The dragged item ends up selected whether or not the drop was accepted.
        EXPECT_EQ(tree.Selected(), std::string(1, c.from)) << c.name;
        EXPECT_FALSE(tree.GetDragItem());
    }
}

TEST(CustomTree, ScrollsFasterNearTheEdge) {
    CTestTree tree(0, std::string(100, 'a'));
    // Over eight ticks, y = 2 scrolls a line each tick, y = 17 one line in four ticks, and y = 20
    // is too far from the edge to scroll.
    for (const auto& [y, lines] : {std::pair{2, 8}, {17, 2}, {20, 0}}) {
        tree.verticalScrollBar()->setValue(50);
        tree.BeginExternalDrag({});
        for (int tick = 0; tick < 8; ++tick) tree.PerformScroll({50, y});
        tree.EndDrag();
        EXPECT_EQ(tree.verticalScrollBar()->value(), 50 - lines) << y;
    }
}

TEST(CustomTree, WalksBackwardsFindsNodesAndDeletesFromASiblingOn) {
    CTestTree tree(0);
    std::string backwards;
    for (HTREEITEM item = tree.GetLastItem(nullptr); item; item = tree.GetPrevItem(item)) {
        backwards += char(tree.GetItemText(item)[0]);
        EXPECT_EQ(tree.FindItem(nullptr, tree.GetItemNode(item)), item);
    }
    EXPECT_EQ(backwards, "hgfedcba");
    // The search begins at f, so c in the branch of a is not found.
    EXPECT_FALSE(tree.FindItem(tree['f'], tree.GetItemNode(tree['c'])));
    // Deletes f with its child and also the sibling h after it, which leaves e as the last item.
    tree.DeleteItems(tree['f']);
    EXPECT_EQ(tree.GetLastItem(nullptr), tree['e']);
}

TEST(CustomTree, ADoubleClickFoldsUnlessTheModeKeepsTheExpansion) {
    for (const bool keeps : {false, true}) {
        CTestTree tree(keeps ? TreeDoubleClickKeepsExpansion : 0);
        tree.ExpandAll(nullptr, true);
        Settle();
        ASSERT_FALSE(tree.visualItemRect(tree['d']).isEmpty());
        DoubleClick(&tree, tree.PointOf('b'));
        // Qt gives an empty rectangle for an item inside a folded parent, so d tells whether b was
        // folded.
        EXPECT_EQ(tree.visualItemRect(tree['d']).isEmpty(), !keeps);
    }
}

}
