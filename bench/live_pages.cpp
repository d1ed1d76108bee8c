// A form that is drawn live, in the root of a clone. In 1,000 pages, showing one new value and
// drawing one page may take at most twice as long as in 100.

#include "bench/text_forms.h"
#include "pellumo/script/console.h"
#include "pellumo/support/support.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo;

namespace {

constexpr int rowsOnPage = 20;

std::string formOf(std::int64_t pages)
{
    std::string rows;
    for (std::int64_t i = 0; i < pages * rowsOnPage; ++i)
        rows += "<row><a>" + std::to_string(i) + "</a><b>some words</b></row>";
    return "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
           "<subform name='form' layout='tb'><pageSet><pageArea name='P'>"
           "<contentArea w='500pt' h='600pt'/><medium stock='letter' short='612pt' long='792pt'/>"
           "</pageArea></pageSet><subform name='row' layout='lr-tb' w='500pt'><occur max='-1'/>"
           "<field name='a' w='200pt' h='30pt'><ui><textEdit/></ui></field>"
           "<field name='b' w='200pt' h='30pt'><ui><textEdit/></ui></field></subform></subform>"
           "</template><xfa:datasets xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data>"
           "<form>"
        + rows + "</form></xfa:data></xfa:datasets></xfa>";
}

ViewDoc openLive(std::int64_t pages)
{
    startViewer();
    const std::string name
        = (std::filesystem::temp_directory_path() / ("pages-" + std::to_string(pages))).string();
    std::ofstream(name + ".xdp") << formOf(pages);
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + name + ".xdp " + name + ".pdf --dynamic";
    if (std::system(command.c_str()) != 0)
        std::abort();
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), (name + ".pdf").c_str(), nullptr);
    const PDDoc document = model::openDoc(path, nullptr, nullptr, false);
    support::releasePath(nullptr, path);
    const ViewDoc view = view::openDocWindow(document, nullptr);
    view::runIdle(60);
    if (model::getPageCount(document) != pages)
        std::abort();
    return view;
}

void showOneValue(benchmark::State& state)
{
    const ViewDoc view = openLive(state.range(0));
    int value = 0;
    for (auto _ : state) {
        script::runInConsole(view::getPDFDocument(view),
            "xfa.form.form.resolveNode('row[5].b').rawValue = 'new " + std::to_string(++value)
                + "'");
        view::runIdle(60);
    }
    view::closeDoc(view);
}
BENCHMARK(showOneValue)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

void drawOnePage(benchmark::State& state)
{
    const ViewDoc view = openLive(state.range(0));
    const PageView pageView = view::getPageView(view);
    view::goToPage(pageView, 50);
    for (auto _ : state) {
        view::invalidateRect(pageView, nullptr);
        view::drawNow(pageView);
    }
    view::closeDoc(view);
}
BENCHMARK(drawOnePage)->Arg(100)->Arg(1000)->Unit(benchmark::kMicrosecond);

}
