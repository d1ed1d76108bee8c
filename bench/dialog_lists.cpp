// Filling, selecting through and emptying a dialog's list and a tree. Ten times the entries may
// take twelve times as long.

#include "bench/viewer.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/views/container_views.h"
#include "forms/host/dialogkit/views/tree_view.h"
#include "pellumo/ui/views/tree.h"

#include <benchmark/benchmark.h>

namespace {

// The dialog and its item are made once, and each iteration starts and ends with an empty list.
void list(benchmark::State& state)
{
    pellumo::startViewer();
    constexpr std::string_view resource = "dialog(){ list(identifier:'list'); }";
    UITCORE.registerDialogResource("list", resource.data(), resource.size());
    // A modeless dialog returns at once and stays, so the benchmark can work on its item.
    const Dialog dialog = UITCORE.createModelessDialog(nullptr, "list", 0, 2, nullptr, nullptr);
    const DialogItem item = UITCORE.getItemById(dialog, "list"_id);
    const auto count = static_cast<std::int32_t>(state.range(0));
    for (auto _ : state) {
        for (std::int32_t i = 0; i < count; ++i)
            AddListEntry(item, CAS::Text::fromInt(i).handle());
        // Reading the selection back is part of the timed work, and it shows that each selection
        // has taken effect before the next one.
        for (std::int32_t i = 0; i < count; ++i) {
            SelectListEntryByIndex(item, i);
            if (GetSelectedListEntryIndex(item) != i)
                state.SkipWithError("another entry is selected");
        }
        // Without this the next iteration would append to the old entries, and each round would
        // work on a longer list.
        ClearListItem(item);
    }
    UITCORE.destroyDialog(dialog);
}

void tree(benchmark::State& state)
{
    pellumo::startViewer();
    const Window window = PeluView.newWindow(2, 0, nullptr);
    CAVTreeViewClass view{pellumo::ui::createView<pellumo::ui::Tree>(
        CAVTableContainerView::createRoot(window, 0), 0, nullptr)};
    for (auto _ : state) {
        // The null parent stands for the root, so all nodes become siblings on the top level. The
        // loop below relies on this, as it takes the first child of the root and then follows only
        // the next siblings until there is none.
        for (std::int64_t i = 0; i < state.range(0); ++i)
            view.insertNode(TreePosition::lastChild, nullptr);
        for (TreeNode node = view.getRelatedNode(TreeRelation::firstChild, nullptr); node;
             node = view.getRelatedNode(TreeRelation::next, node)) {
            view.selectNode(node);
            // There is room for one node only. If nothing is selected, the variable stays null and
            // the comparison fails too.
            if (TreeNode selected = nullptr;
                view.getSelectedNodes(&selected, 1) != 1 || selected != node)
                state.SkipWithError("another node is selected");
            // Taken back so that the next node is again the only one selected, as the check above
            // demands.
            view.deselectNode(node);
        }
        view.removeAllNodes();
    }
    PeluView.destroyWindow(window);
}

BENCHMARK(list)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(tree)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}
