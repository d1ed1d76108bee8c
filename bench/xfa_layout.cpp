// Laying out a table of 50 rows a page, of five cells each, under a repeated header: ten times the
// rows may take at most fifteen times as long, and a new value in 1,000 pages at most twice as long
// as in 100. A table that stands in something positioned is cut at each page: that may take half as
// long again.

#include "bench/text_forms.h"
#include "forms/xfa/layout/testing.h"

using namespace XFATesting;

namespace {

constexpr std::int64_t rowsOnPage = 50;

std::string cellOf(const std::string& name)
{
    return "<field name='" + name + "' h='14pt'><ui><textEdit/></ui></field>";
}

std::unique_ptr<LaidOutForm> makeForm(std::int64_t pages, bool isCut = false)
{
    pellumo::startViewer();
    std::string header, cells, data;
    for (const std::string name : {"a", "b", "c", "d", "e"}) {
        header += "<draw h='14pt'><value><text>" + name + "</text></value></draw>";
        cells += cellOf(name);
    }
    for (std::int64_t i = 0; i < pages * rowsOnPage; ++i) {
        const std::string number = std::to_string(i);
        data += "<Row><a>" + number + "</a><b>some words</b><c>" + number
            + "</c><d>more words</d><e>end</e></Row>";
    }
    return std::make_unique<LaidOutForm>(
        "<pageSet><pageArea name='P'><contentArea x='20pt' y='20pt' w='550pt' h='715pt'/>"
        "<medium stock='a4' short='595pt' long='842pt'/></pageArea></pageSet><subform layout='"
            + std::string(isCut ? "position" : "tb")
            + "'><keep intact='none'/><subform name='T' layout='table' columnWidths='110pt 110pt "
              "110pt 110pt 110pt'>"
              "<overflow leader='Head'/><subform name='Head' layout='row'>"
            + header + "</subform><subform name='Row' layout='row'><occur min='0' max='-1'/>"
            + cells + "</subform></subform></subform>",
        "<T>" + data + "</T>", Form::Options{.root = "layout='tb'"});
}

void layOut(benchmark::State& state)
{
    const auto form = makeForm(state.range(0));
    for (auto _ : state)
        form->layout->runLayout(true);
    state.counters["pages"] = static_cast<double>(form->layout->getPageCount());
}
BENCHMARK(layOut)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void cutTable(benchmark::State& state)
{
    const auto form = makeForm(state.range(0), true);
    for (auto _ : state)
        form->layout->runLayout(true);
    state.counters["pages"] = static_cast<double>(form->layout->getPageCount());
}
BENCHMARK(cutTable)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void changeOneValue(benchmark::State& state)
{
    const auto form = makeForm(state.range(0));
    int value = 0;
    for (auto _ : state) {
        form->run("T.Row[20].b.rawValue = \"" + std::to_string(++value) + '"');
        form->layout->runLayout(false);
    }
}
BENCHMARK(changeOneValue)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

}
