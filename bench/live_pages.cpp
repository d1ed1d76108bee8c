// The pages of forms that are drawn live. In 1,000 of them, showing one new value and drawing one
// page may take at most twice as long as in 100, and saving and finding words 15 times.

#include "bench/xfa_files.h"
#include "pellumo/script/console.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/text_finder.h"

using namespace pellumo;

namespace {

// At half an inch each, twenty rows take 10 inches. The number must agree with the page's height,
// as showPages aborts on another page count and findWords derives its expected hits from it.
constexpr int rowsOnPage = 20;

// Shows a form of exactly so many pages: 100 pages need 2,000 rows. The caller must close the
// result with view::closeDoc.
ViewDoc showPages(std::int64_t pages)
{
    startViewer();
    std::string rows;
    for (std::int64_t i = 0; i < pages * rowsOnPage; ++i)
        rows += "<row><a>" + std::to_string(i) + "</a><b>some words</b></row>";
    // Two fields of 3 inches fit side by side in the 7 inches of a row, and max='-1' lets the row
    // repeat without limit.
    const ViewDoc shown
        = showLiveForm("<subform name='row' layout='lr-tb' w='7in'><occur max='-1'/>"
                       "<field name='a' w='3in' h='0.5in'><ui><textEdit/></ui></field>"
                       "<field name='b' w='3in' h='0.5in'><ui><textEdit/></ui></field></subform>",
            rows);
    if (model::getPageCount(view::getPDFDocument(shown)) != pages)
        std::abort();
    return shown;
}

void showOneValue(benchmark::State& state)
{
    const ViewDoc shown = showPages(state.range(0));
    // The counter makes each value differ from the one before, so that each iteration really
    // changes the field.
    int value = 0;
    for (auto _ : state) {
        script::runInConsole(view::getPDFDocument(shown),
            "xfa.form.form.resolveNode('row[5].b').rawValue = 'new " + std::to_string(++value)
                + "'");
        // Stays inside the timed loop, so that what the change leaves for idle time is counted
        // too.
        view::runIdle(60);
    }
    view::closeDoc(shown);
}
BENCHMARK(showOneValue)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

void drawOnePage(benchmark::State& state)
{
    const ViewDoc shown = showPages(state.range(0));
    const PageView pageView = view::getPageView(shown);
    // Page 50 exists in both sizes, so the two runs differ only in how many pages surround it.
    view::goToPage(pageView, 50);
    for (auto _ : state) {
        // Each round marks the view as out of date first, so that drawNow has something to draw.
        view::invalidateRect(pageView, nullptr);
        view::drawNow(pageView);
    }
    view::closeDoc(shown);
}
BENCHMARK(drawOnePage)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

void save(benchmark::State& state)
{
    const ViewDoc shown = showPages(state.range(0));
    const std::string name = benchFolder() / "saved.pdf";
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), name.c_str(), nullptr);
    // Each round writes to the same path, which is created once before the timing and released
    // after the last save.
    for (auto _ : state)
        if (view::saveTo(shown, nullptr, path, SaveParams::copy) != 0)
            state.SkipWithError("nothing was saved");
    support::releasePath(nullptr, path);
    view::closeDoc(shown);
}
BENCHMARK(save)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void findWords(benchmark::State& state)
{
    const ViewDoc shown = showPages(state.range(0));
    // Each row holds the words once, so 100 pages must give 2,000 hits. The rows have them in
    // lower case, so the count also requires a search that ignores case.
    const auto count = static_cast<std::size_t>(state.range(0) * rowsOnPage);
    for (auto _ : state)
        if (view::findText(view::getPDFDocument(shown), "Some words").size() != count)
            state.SkipWithError("a page lacks its text");
    view::closeDoc(shown);
}
BENCHMARK(findWords)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}
