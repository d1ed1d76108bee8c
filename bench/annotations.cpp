/*
 * Times two kinds of work on the widgets of a page. One empties a page annotation by annotation,
 * and builds and closes its document while the clock stands still. The other builds a document
 * once and then, per iteration, acquires each page, looks up the index of each annotation and goes
 * from the page's object back to the page. Both report their rate in annotations, so the runs with
 * few and with many can be compared directly.
 */
#include "pellumo/core/atoms.h"
#include "pellumo/core/host.h"
#include "pellumo/model/model.h"

#include <benchmark/benchmark.h>

// Finding and removing annotations one by one, as deleting fields does. The time for each must not
// grow with their number.

namespace pellumo::model {
namespace {

void removeAnnotations(benchmark::State& state)
{
    startHost();
    const auto count = static_cast<std::int32_t>(state.range(0));
    for (auto _ : state) {
        state.PauseTiming();
        const PDDoc document = newScratchDoc();
        const PDPage page = createPage(document, -1, {});
        std::vector<PDAnnot> annotations;
        for (std::int32_t i = 0; i < count; ++i)
            annotations.push_back(createPageAnnot(page, -2, internAtom("Widget"), {}));
        state.ResumeTiming();
        // The index is looked up right before each removal, because indices taken earlier would no
        // longer fit once an annotation before them is gone.
        for (const PDAnnot annotation : annotations)
            removePageAnnot(page, getPageAnnotIndex(page, annotation));
        state.PauseTiming();
        releasePage(page);
        closeDoc(document);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(removeAnnotations)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

void visitPages(benchmark::State& state)
{
    startHost();
    const auto count = static_cast<std::int32_t>(state.range(0));
    const PDDoc document = newScratchDoc();
    for (std::int32_t i = 0; i < count; ++i) {
        const PDPage page = createPage(document, i - 1, {});
        for (int k = 0; k < 20; ++k)
            createPageAnnot(page, -2, internAtom("Widget"), {});
        releasePage(page);
    }
    for (auto _ : state)
        for (std::int32_t i = 0; i < count; ++i) {
            const PDPage page = acquirePage(document, i);
            for (std::int32_t k = 0; k < getPageAnnotCount(page); ++k)
                benchmark::DoNotOptimize(getPageAnnotIndex(page, getPageAnnot(page, k)));
            benchmark::DoNotOptimize(pageFromCosObj(getPageCosObj(page)));
            releasePage(page);
        }
    closeDoc(document);
    // With 20 annotations to a page, 5 pages give 100 items per iteration and 500 give 10,000, the
    // same totals as in removeAnnotations.
    state.SetItemsProcessed(state.iterations() * count * 20);
}
BENCHMARK(visitPages)->Arg(5)->Arg(500)->Unit(benchmark::kMillisecond);

}
}
