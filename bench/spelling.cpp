// "Check Spelling" on one page of fields without a fault. Ten times the fields may take at most 15
// times as long.

#include "bench/text_forms.h"
#include "pellumo/speller/domains.h"
#include "pellumo/view/view.h"

namespace {

using namespace pellumo;

void checkOnePage(benchmark::State& state)
{
    startViewer();
    const auto count = static_cast<int>(state.range(0));
    const PDDoc document = newForm(count, count);
    const ViewDoc window = view::openDocWindow(document, nullptr);
    speller::checkSpelling(window); // the dictionary loads
    for (auto _ : state)
        speller::checkSpelling(window);
    view::closeDoc(window);
}
BENCHMARK(checkOnePage)->Arg(1'000)->Arg(10'000)->Iterations(5)->Unit(benchmark::kMillisecond);

}
