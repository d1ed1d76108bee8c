// The fields panel of a form of 10,000 fields that has just been opened, beside qpdf listing the
// same file as JSON: what counts is that the panel takes at most half as long.

#include "pellumo/ui/pages/fields_panel.h"
#include "bench/text_forms.h"

using namespace pellumo;

namespace {

void openPanel(benchmark::State& state)
{
    startViewer();
    const std::string& path = formPath();
    for (auto _ : state) {
        state.PauseTiming();
        const ViewDoc document = showFile(path);
        state.ResumeTiming();
        ui::showFieldsPanel(document);
        state.PauseTiming();
        if (ui::fieldsPanelMenus(document).empty())
            state.SkipWithError("there is no panel");
        view::closeDoc(document);
        state.ResumeTiming();
    }
}
BENCHMARK(openPanel)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);

void listFieldsWithQpdf(benchmark::State& state)
{
    runProgram(state, "qpdf --json --json-key=acroform " + formPath());
}
BENCHMARK(listFieldsWithQpdf)->UseRealTime()->Unit(benchmark::kMillisecond);

}
