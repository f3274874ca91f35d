/*
 * Times adding a folder with many subfolders to a visible shell tree and expanding it until it is
 * drawn. The subfolders are made once, before the loop; each pass ends by emptying the tree with
 * the timer paused, so the next starts from nothing.
 */
#include "tests/TemporaryFolder.h"
#include "zortools/shell/tree/ShellTreeCtrl.h"

#include <QApplication>
#include <benchmark/benchmark.h>

static void BM_ExpandFolders(benchmark::State& state) {
    const TemporaryFolder folder;
    for (int i = 0; i < state.range(0); i++) create_directory(folder.Path() / ("folder " + std::to_string(i)));
    CShellTreeCtrl tree;
    tree.resize(400, 900);
    tree.show();
    for (auto _ : state) {
        tree.Expand(tree.AddRootItem(CShellPidl(folder.File("")), 0), true);
        for (int i = 0; i < 3; i++) QApplication::processEvents(); // drawn, completed, drawn again
        state.PauseTiming();
        tree.DeleteAllItems();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_ExpandFolders)->Arg(50000)->Iterations(3)->Unit(benchmark::kMillisecond);
