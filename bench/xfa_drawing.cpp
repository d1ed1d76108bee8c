// Drawing the pages of a laid-out XFA form on a device that only counts. 1,000 pages may take at
// most twelve times as long as 100, and one page of them no longer than one of 100.

#include "bench/viewer.h"
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/xfa/layout/testing.h"

#include <benchmark/benchmark.h>

using namespace XFATesting;

namespace {

class CountingDriver final : public DeviceDriver {
public:
    using DeviceDriver::DeviceDriver;
    std::size_t runs = 0;

    bool drawHyperlink(const XFATextRun& run, bool isUntransformed) override
    {
        ++runs;
        return DeviceDriver::drawHyperlink(run, isUntransformed);
    }
};

std::unique_ptr<LaidOutForm> makeForm(std::int64_t pages)
{
    pellumo::startViewer();
    constexpr std::int64_t rowsOnPage = 14;
    std::string data;
    for (std::int64_t i = 0; i < pages * rowsOnPage; ++i)
        data += "<Row><a>" + std::to_string(i) + "</a><b>some words</b></Row>";
    const auto field = [](const std::string& name, const std::string& x) {
        return "<field name='" + name + "' x='" + x
            + "' w='80pt' h='18pt'><ui><textEdit><border><edge/></border></textEdit></ui>"
              "<caption reserve='20pt'><value><text>No</text></value></caption></field>";
    };
    return std::make_unique<LaidOutForm>(smallPages
            + "<subform name='Row' w='180pt' h='20pt'><occur min='0' max='-1'/>" + field("a", "0pt")
            + field("b", "90pt") + "</subform>",
        data, Form::Options{.root = "layout='tb'"});
}

// One page alone where `isOne` says so.
template <bool isOne> void drawPages(benchmark::State& state)
{
    const auto form = makeForm(state.range(0));
    if (form->layout->getPageCount() != static_cast<std::size_t>(state.range(0)))
        throw std::runtime_error("other pages than expected");
    RenderOptions options;
    options.fontService = &form->fonts;
    options.imageService = &form->images;
    CountingDriver driver(options, form->xfa.get(), {}, {});
    driver.openDocument();
    for (auto _ : state)
        if constexpr (isOne)
            driver.renderPage(*form->layout, form->layout->getPageCount() / 2);
        else
            driver.render(*form->layout);
    state.counters["runs"] = static_cast<double>(driver.runs);
}
BENCHMARK(drawPages<false>)
    ->Name("drawAllPages")
    ->Arg(100)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(drawPages<true>)->Name("drawOnePage")->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

}
