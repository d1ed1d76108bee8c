// Drop-down lists of XFA forms on the screen, in the root of a clone. With ten times the entries
// one may take fifteen times as long to open.

#include "bench/text_forms.h"
#include "pellumo/api/keys.h"
#include "pellumo/support/support.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo;

namespace {

std::filesystem::path writeForm(std::int64_t entries)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    const std::string name = (folder / ("xfa-list-" + std::to_string(entries))).string();
    {
        std::ofstream xdp(name + ".xdp");
        xdp << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
               "<subform name='form' layout='position'><pageSet><pageArea>"
               "<contentArea w='7in' h='9in'/><medium short='8in' "
               "long='10in'/></pageArea></pageSet>"
               "<field name='list' w='3in' h='0.3in'><ui><choiceList textEntry='1'/></ui><items>";
        for (std::int64_t i = 0; i < entries; ++i)
            xdp << "<text>" << i % 10 << " is entry " << i << "</text>";
        xdp << "</items></field></subform></template></xfa>";
    }
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + name + ".xdp " + name + ".pdf --dynamic";
    if (std::system(command.c_str()) != 0)
        std::abort();
    return name + ".pdf";
}

ViewDoc show(const std::filesystem::path& file)
{
    setenv("PELLUMO_LIVE_FORMS", "1", 1);
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr);
    const PDDoc document = model::openDoc(path, nullptr, nullptr, false);
    support::releasePath(nullptr, path);
    const ViewDoc shown = view::openDocWindow(document, nullptr);
    view::runIdle();
    return shown;
}

}

static void OpenList(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = show(writeForm(state.range(0)));
    const PageView pageView = view::getPageView(shown);
    for (auto _ : state)
        for (const char16_t key : {tabKey, downKey, escapeKey})
            view::pressKey(pageView, key);
    view::closeDoc(shown);
}
BENCHMARK(OpenList)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
