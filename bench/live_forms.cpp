// Forms whose pages are drawn live, in the root of a clone. Ten times the pages may take fifteen
// times as long to be saved, or searched for a word.

#include "bench/text_forms.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/support/support.h"
#include "pellumo/view/saving.h"
#include "pellumo/view/text_finder.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo;

namespace {

// Each row has a field of the page's height, with its number as a value.
ViewDoc openLive(std::int64_t pages)
{
    const std::string name
        = (std::filesystem::temp_directory_path() / ("live-" + std::to_string(pages))).string();
    {
        std::ofstream xdp(name + ".xdp");
        xdp << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
               "<subform name='form' layout='tb'><pageSet><pageArea name='P'>"
               "<contentArea w='500pt' h='700pt'/><medium stock='letter'/></pageArea></pageSet>"
               "<subform name='row' layout='tb'><occur min='0' max='-1'/>"
               "<field name='text' w='400pt' h='600pt'><ui><textEdit/></ui></field></subform>"
               "</subform></template><xfa:datasets "
               "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form>";
        for (std::int64_t i = 0; i < pages; ++i)
            xdp << "<row><text>Page " << i << " of a long form</text></row>";
        xdp << "</form></xfa:data></xfa:datasets></xfa>";
    }
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + name + ".xdp " + name + ".pdf --dynamic";
    if (std::system(command.c_str()) != 0)
        std::abort();
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), (name + ".pdf").c_str(), nullptr);
    const PDDoc document = model::openDocForWindow(path, nullptr, nullptr);
    support::releasePath(nullptr, path);
    const ViewDoc view = view::openDocWindow(document, nullptr);
    if (!FindDocumentContext(document, true) || model::getPageCount(document) != pages)
        std::abort();
    return view;
}

}

static void Save(benchmark::State& state)
{
    startViewer();
    const ViewDoc view = openLive(state.range(0));
    const std::string name = std::filesystem::temp_directory_path() / "live-saved.pdf";
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), name.c_str(), nullptr);
    for (auto _ : state)
        if (view::saveTo(view, nullptr, path, SaveParams::copy) != 0)
            return state.SkipWithError("nothing was saved");
    support::releasePath(nullptr, path);
    view::closeDoc(view);
}
BENCHMARK(Save)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond);

static void Find(benchmark::State& state)
{
    startViewer();
    const ViewDoc view = openLive(state.range(0));
    for (auto _ : state)
        if (view::findText(view::getPDFDocument(view), "Long form").size()
            != static_cast<std::size_t>(state.range(0)))
            return state.SkipWithError("a page lacks its text");
    view::closeDoc(view);
}
BENCHMARK(Find)->Arg(20)->Arg(200)->Unit(benchmark::kMillisecond);
