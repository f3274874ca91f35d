/*
 * Checks linking, moving, copying, walking, sorting and storing of a CTree. The tests share a
 * small tree of named nodes, and Shape turns it into text, so that one comparison shows order and
 * nesting. A null parent stands for the root, which is left out of the shape and of the counts.
 * Nodes are created here and handed over to the tree.
 */
#include "zortools/foundation/records/Tree.h"

#include "tests/zortools/foundation/Streams.h"

#include <gtest/gtest.h>

namespace {

class CNamedNode : public CTreeNode {
    DECLARE_SERIAL(CNamedNode)
public:
    // The default argument provides the constructor without arguments that reading from an archive
    // needs.
    explicit CNamedNode(const char* name = "") : m_name(name) {}
    CTreeNode* Copy(uint32_t) const override { return new CNamedNode(m_name); }
    bool operator==(const CTreeNode& other) const override { return GetDisplayName() == other.GetDisplayName(); }
    CString GetDisplayName() const override { return FromUtf8(m_name); }
    void Serialize(CArchiveEx& archive) override {
        CTreeNode::Serialize(archive);
        if (archive.IsStoring())
            archive << m_name;
        else
            archive >> m_name;
    }

private:
    CStringA m_name;
};
// The 1 is the schema number that HasItsStoredForm expects in the bytes before the class name.
IMPLEMENT_SERIAL(CNamedNode, CTreeNode, 1)

/// The shape as text: "A(A1 A2) B".
std::string Shape(const CTreeNode* first) {
    std::string text;
    for (; first; first = CTree::GetRight(first)) {
        text += (text.empty() ? "" : " ") + ToUtf8(first->GetDisplayName());
        if (CTree::GetChild(first)) text += "(" + Shape(CTree::GetChild(first)) + ")";
        // The walk follows the right links, so the left ones are checked against them here.
        EXPECT_TRUE(!CTree::GetRight(first) || CTree::GetLeft(CTree::GetRight(first)) == first);
    }
    return text;
}

/// A(A1 A2) B
class Tree : public testing::Test {
protected:
    Tree() {
        tree.SetRoot(new CNamedNode("root"));
        // True puts a node behind its siblings and false before them, so A, added second, comes
        // first.
        tree.AddChild(nullptr, b, true);
        tree.AddChild(nullptr, a, false);
        tree.AddChild(a, a1, true);
        tree.AddChild(a, a2, true);
    }
    std::string Shape() const { return ::Shape(tree.GetFirstNode(nullptr)); }

    CTree tree;
    CTreeNode *a = new CNamedNode("A"), *b = new CNamedNode("B"), *a1 = new CNamedNode("A1"),
              *a2 = new CNamedNode("A2");
};

} // namespace

TEST_F(Tree, LinksMovesAndDeletes) {
    EXPECT_EQ(Shape(), "A(A1 A2) B");
    EXPECT_EQ(tree.GetDepth(a1), 2);
    // False counts the whole tree below, true the direct children.
    EXPECT_EQ(tree.GetChildNbr(nullptr, false), 4);
    EXPECT_EQ(tree.GetChildNbr(nullptr, true), 2);
    EXPECT_EQ(tree.GetCommonParent(a1, a2), a);
    EXPECT_EQ(tree.GetCommonParent(a1, b), nullptr);
    tree.MoveNode(a2, b);
    tree.MoveRight(a, a1);
    EXPECT_EQ(Shape(), "A A1 B(A2)");
    EXPECT_EQ(tree.DeleteNode(a), tree.GetRoot());
    tree.AddChild(nullptr, new CNamedNode("C"), true);
    EXPECT_EQ(Shape(), "A1 B(A2) C");
    // D takes the place of B, whose child A2 goes with it.
    EXPECT_TRUE(tree.ReplaceNode(new CNamedNode("D"), b, true));
    EXPECT_EQ(Shape(), "A1 D C");
    tree.DeleteAll();
    EXPECT_TRUE(tree.IsEmpty());
}

TEST_F(Tree, CopiesNodesAndBranches) {
    tree.CopyNode(a, b, true, 0);
    // CopyBranch brings a2 with a copy of its parent A, but without A1.
    tree.CopyBranch(a2, b, 0);
    EXPECT_EQ(Shape(), "A(A1 A2) B(A(A1 A2) A(A2))");
    // Takes the first node of a list and deletes that node and its siblings to the right.
    // CopyChilds below copies such a list, here A and B.
    tree.DeleteChilds(tree.GetChild(b));
    tree.CopyChilds(a, a, 0); // into itself: the copies are not copied again
    EXPECT_EQ(Shape(), "A(A1 A2 A(A1 A2) B) B");
}

TEST_F(Tree, IsWalkedInOrder) {
    // Writes each step as name and number: 3 on entering a node with children, 2 on leaving it, 1
    // for a leaf. Returning false at b ends the walk.
    const auto steps = [&](CTreeNode* start, TreeTraversalMode mode) {
        std::string text;
        tree.DoTraversal(start, mode, [&](CTreeNode* node, TreeTraversalStep step) {
            text += ToUtf8(node->GetDisplayName()) + "/" + std::to_string(step) + " ";
            return node != b;
        });
        return text;
    };
    EXPECT_EQ(steps(nullptr, treeBelow), "A/3 A1/1 A2/1 A/2 B/1 ");
    EXPECT_EQ(steps(a, treeWithStart), "A/3 A1/1 A2/1 ");
    EXPECT_EQ(steps(a1, treeWithStart), "A1/1 ");
    EXPECT_EQ(steps(nullptr, treeChildren), "A/3 B/1 ");
    // This mode starts behind the given node, wraps at the end of the tree and comes to the start
    // last.
    EXPECT_EQ(steps(b, treeAround), "A/3 A1/1 A2/1 B/1 ");
    EXPECT_EQ(steps(a1, treeAround), "A2/1 B/1 ");

    std::string below;
    for (CTreeNode* node = tree.GetFirstNode(a); node; node = tree.GetNextNode(node, a))
        below += ToUtf8(node->GetDisplayName());
    EXPECT_EQ(below, "A1A2");
    const CNamedNode wanted("A2");
    EXPECT_EQ(tree.NodeExist(treeBelow, nullptr, &wanted), a2);
    EXPECT_EQ(tree.NodeExist(treeBelow, b, &wanted), nullptr);
    EXPECT_EQ(tree.NodeExist(treeAround, a2, &wanted), a2);
    const CNamedNode absent("C");
    // A search without a hit has to end after one round.
    for (CTreeNode* start : {a, tree.GetRoot()}) EXPECT_EQ(tree.NodeExist(treeAround, start, &absent), nullptr);
}

TEST_F(Tree, SortsEveryListOfSiblings) {
    tree.Sort(nullptr, [](const CTreeNode* one, const CTreeNode* other) {
        return one->GetDisplayName() > other->GetDisplayName();
    });
    // The children of A are turned round as well, not just the top list.
    EXPECT_EQ(Shape(), "B A(A2 A1)");
}

TEST_F(Tree, HasItsStoredForm) {
    tree.DeleteNode(a2);
    a1->SetFlag(6, true);
    // newClass is followed by the schema, the length of the class name and the name. sameClass
    // refers back by number to a class already written, here the second, CNamedNode. The 6 in the
    // bytes below is the flag value set on A1.
    const uint16_t newClass = 0xFFFF, schema = 2, sameClass = 0x8002;
    const uint32_t record = "CUS5"_4cc;
    EXPECT_EQ(Stored(tree),
              Bytes({newClass, schema,    uint16_t(5), "CTree",      4u,           1u,                                //
                     3u,       newClass,  uint16_t(1), uint16_t(10), "CNamedNode", 2u, 0u,     record, 0u, "\1A", 1u, //
                     3u,       sameClass, 2u,          6u,           record,       0u, "\2A1", 2u,     0u,            //
                     3u,       sameClass, 2u,          0u,           record,       0u, "\1B",  2u,     0u,            //
                     0u}));
}

TEST_F(Tree, ComesBackFromItsStreamOrRefusesADamagedOne) {
    a2->SetFlag(6, true);
    a2->GetCustomData().SetInt("NUMB"_4cc, 3);
    const auto bytes = Stored(tree);
    for (size_t length = 0; length < bytes.size(); ++length) {
        CTree cut;
        EXPECT_ANY_THROW(Load(cut, std::span(bytes).first(length))) << length;
    }
    LoadDamaged<CTree>(bytes);
    CTree loaded;
    Load(loaded, bytes);
    EXPECT_EQ(::Shape(loaded.GetFirstNode(nullptr)), "A(A1 A2) B");
    // Two steps on from A, past A1, is A2.
    const CTreeNode* node = loaded.GetNextNode(loaded.GetNextNode(loaded.GetFirstNode(nullptr)));
    EXPECT_EQ(node->GetFlags(), 6u);
    EXPECT_TRUE(node->GetCustomData().IsEqual(a2->GetCustomData()));
}

TEST(DeepTree, NeedsNoStack) {
    CTree tree, loaded;
    tree.SetRoot(new CNamedNode);
    CTreeNode* last = tree.GetRoot();
    // Each node is the child of the one before, 200,000 deep, so loading, counting or copying by
    // recursion could exhaust the stack. Shape recurses and would not do here.
    for (int i = 0; i < 200'000; ++i) {
        CTreeNode* const node = new CNamedNode;
        tree.AddChild(last, node, true);
        last = node;
    }
    Load(loaded, Stored(tree));
    EXPECT_EQ(loaded.GetChildNbr(nullptr, false), 200'000);
    // The copy stands beside the original below the root and doubles the count.
    tree.CopyNode(tree.GetFirstNode(nullptr), nullptr, true, 0);
    EXPECT_EQ(tree.GetChildNbr(nullptr, false), 400'000);
}
