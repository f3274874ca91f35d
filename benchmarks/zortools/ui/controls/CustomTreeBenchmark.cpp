/*
 * Times filling, selecting, inverting, checking and scrolling on a visible tree of 100,000 nodes
 * below a root. `BM_Tree` builds the tree and selects every other item before the timed loop; each
 * pass then applies one operation and repaints, so its state carries over to the next pass. Each
 * operation runs on a nested and on a flat tree.
 */
#include "zortools/ui/controls/tree/CustomTree.h"

#include "zortools/foundation/records/Tree.h"

#include <QApplication>
#include <QScrollBar>
#include <benchmark/benchmark.h>

namespace {

constexpr int kItems = 100000;

struct CNode : CTreeNode {
    CString GetDisplayName() const override { return L"Object"; }
};

/// A tree on screen, with so many children in each node that has some.
struct CLargeTree {
    explicit CLargeTree(int64_t fanOut) {
        std::vector<CTreeNode*> made{new CNode};
        nodes.SetRoot(made[0]);
        // With a fan-out of 10, nodes 0 to 9 go under the root, 10 to 19 under the root's first
        // child, and so on; with `kItems` all go under the root.
        for (int i = 0; i < kItems; ++i) nodes.AddChild(made[size_t(i / fanOut)], made.emplace_back(new CNode), true);
        view.resize(400, 900);
        view.show();
        Fill();
    }
    void Fill() {
        view.AttachTree(&nodes, true, false);
        view.CheckAll(TreeUnchecked, false);
        Paint();
    }
    void Paint() {
        QApplication::processEvents();
        // `repaint` draws at once, so the drawing falls within the pass.
        view.viewport()->repaint();
    }

    // Declared before the view, which is given its address, and therefore destroyed after it.
    CTree nodes;
    CCustomTree view{TreeCheckBoxes};
};

void BM_Tree(benchmark::State& state, void (*work)(CLargeTree&)) {
    CLargeTree tree(state.range(0));
    bool selected = false; // every other item: the most ranges that a selection can have
    for (HTREEITEM item = tree.view.GetRootItem(); item; item = tree.view.GetNextItem(item))
        tree.view.SetItemSelected(item, selected = !selected);
    for (auto _ : state) {
        work(tree);
        tree.Paint();
    }
}

void Fill(CLargeTree& tree) { tree.Fill(); }
// The argument follows the selected count, so that a pass does not just repeat the one before.
void SelectAll(CLargeTree& tree) { tree.view.SelectAll(tree.view.GetSelectedItemsNbr() < kItems); }
void Invert(CLargeTree& tree) { tree.view.InvertSelection(); }
void CheckAll(CLargeTree& tree) {
    tree.view.CheckAll(tree.view.IsCheck(tree.view.GetRootItem()) == TreeChecked ? TreeUnchecked : TreeChecked, true);
}
void Scroll(CLargeTree& tree) {
    QScrollBar& bar = *tree.view.verticalScrollBar();
    // The remainder wraps the position: with a maximum of 20,000 it goes 0, 7919, 15838, 3757.
    bar.setValue((bar.value() + 7919) % bar.maximum());
}

void NestedAndFlat(benchmark::internal::Benchmark* run) { run->Arg(10)->Arg(kItems)->Unit(benchmark::kMillisecond); }

BENCHMARK_CAPTURE(BM_Tree, Fill, Fill)->Apply(NestedAndFlat);
BENCHMARK_CAPTURE(BM_Tree, SelectAll, SelectAll)->Apply(NestedAndFlat);
BENCHMARK_CAPTURE(BM_Tree, Invert, Invert)->Apply(NestedAndFlat);
BENCHMARK_CAPTURE(BM_Tree, CheckAll, CheckAll)->Apply(NestedAndFlat);
BENCHMARK_CAPTURE(BM_Tree, Scroll, Scroll)->Apply(NestedAndFlat);

}
