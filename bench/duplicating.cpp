// Ten widgets are duplicated onto every page of a document, with the fields panel open, and that is
// undone. What counts is the ratio: 1,000 pages may take 15 times as long as 100.

#include "bench/text_forms.h"
#include "pellumo/ui/authoring/gestures.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

using namespace pellumo;

namespace {

// Each page is released as soon as it is made, while the document stays open behind the window
// that is returned. The caller closes it through that window.
ViewDoc newPages(int count)
{
    const PDDoc document = model::newScratchDoc();
    for (int page = 0; page < count; ++page)
        model::releasePage(
            model::createPage(document, page - 1, {0, fixedFromInt(842), fixedFromInt(595), 0}));
    return view::openDocWindow(document, nullptr);
}

void duplicateAndUndo(benchmark::State& state, std::vector<const char*> tools)
{
    startViewer();
    const auto pages = static_cast<int>(state.range(0));
    // Answers the dialog that comes up during a command by accepting it as it stands. It is set
    // once and serves all iterations.
    ui::person().workInDialog = [] {
        ui::clickItem("OK");
        return false;
    };
    for (auto _ : state) {
        state.PauseTiming();
        const ViewDoc document = newPages(pages);
        ui::chooseCommand("PeluForm:Forms_EditFormInPellumo");
        for (std::size_t i = 0; i < 10; ++i) {
            // The widgets stand 70 points apart from 800 down to 170, so all ten fit on a page of
            // 842 points. The rectangle has equal corners, a click rather than a drag.
            const Fixed y = fixedFromInt(800 - 70 * static_cast<int>(i));
            // The tools take turns: five of them are used twice each, a single one ten times.
            ui::drawAnnot(
                document, internAtom(tools[i % tools.size()]), 0, {fixedOne, y, fixedOne, y});
        }
        ui::chooseCommand("SelectAll");
        view::runIdle(60);
        // The widgets were drawn on the first page, so the last one starts empty. It must have ten
        // after duplicating and none after undoing, which shows that the work reached the end of
        // the document.
        const PDPage last = model::acquirePage(view::getPDFDocument(document), pages - 1);
        state.ResumeTiming();

        for (const auto& [command, widgets] :
            {std::pair{"PeluForm:Forms_DuplicateField", 10}, {"Undo", 0}}) {
            ui::chooseCommand(command);
            // Idle work counts here, since a command may leave part of its work to it. The idle
            // run before the clock starts keeps the setup's share out.
            view::runIdle(60);
            if (model::getPageAnnotCount(last) != widgets)
                state.SkipWithError("the last page has other widgets");
        }

        state.PauseTiming();
        model::releasePage(last);
        view::closeDoc(document);
        state.ResumeTiming();
    }
}

void pageCounts(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(100)->Arg(1000)->Iterations(3)->Unit(benchmark::kMillisecond);
    // Among the aggregates is the median, which a single slow run out of five doesn't shift.
    benchmark->Repetitions(5)->DisplayAggregatesOnly(); // the first run loads fonts
}
BENCHMARK_CAPTURE(duplicateAndUndo, texts, {"Tx"})->Apply(pageCounts);
BENCHMARK_CAPTURE(
    duplicateAndUndo, mixed, std::vector{"Tx", "CheckBox", "ComboBox", "Button", "RadioButton"})
    ->Apply(pageCounts);

}
