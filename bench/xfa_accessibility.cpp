// What people learn who can't see the pages of an XFA form, in the root of a clone. Of ten times
// the pages it may take fifteen times as long.

#include "bench/text_forms.h"
#include "pellumo/support/support.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/view.h"

#include <fstream>

using namespace pellumo;

namespace {

// Tables of ten rows under a heading, with links, lists and captions; about three to a page.
std::filesystem::path writeTables(std::int64_t tables)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path();
    const std::string name = (folder / ("xfa-tables-" + std::to_string(tables))).string();
    const auto row = [](const char* role, const std::string& cells) {
        return "<subform layout='row'><assist role='" + std::string(role) + "'/>" + cells
            + "</subform>";
    };
    const std::string text = "<draw><value><text>Some text</text></value></draw>";
    const std::string link
        = "<draw><value><exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>"
          "<p>See <a href='https://example.org/'>there</a></p></body></exData></value></draw>";
    const std::string list = "<field><ui><choiceList open='onEntry'/></ui><items><text>Ann</text>"
                             "<text>Bob</text></items></field>";
    std::string table = "<subform layout='table' columnWidths='1in 1in 1in 1in'>"
        + row("TH", text + text + text + text);
    for (int i = 0; i < 10; ++i)
        table += row("TR", text + link + list + "<field h='0.2in'><ui><textEdit/></ui></field>");
    table += "</subform>";
    {
        std::ofstream xdp(name + ".xdp");
        xdp << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
               "<subform name='form' layout='tb'><pageSet><pageArea><contentArea x='0.5in' "
               "y='0.5in' w='7.5in' h='10in'/><medium stock='letter' short='8.5in' "
               "long='11in'/></pageArea></pageSet>";
        for (std::int64_t i = 0; i < tables; ++i)
            xdp << table;
        xdp << "</subform></template></xfa>";
    }
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + name + ".xdp " + name + ".pdf --dynamic";
    if (std::system(command.c_str()) != 0)
        std::abort();
    return name + ".pdf";
}

}

static void DescribeDocument(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeTables(state.range(0));
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), file.c_str(), nullptr);
    const PDDoc document = model::openDoc(path, nullptr, nullptr, false);
    support::releasePath(nullptr, path);
    const ViewDoc shown = view::openDocWindow(document, nullptr);
    for (auto _ : state)
        view::startAssistiveTechnology(); // which asks for the document anew
    if (!view::readAccessibleDocument(document).object)
        std::abort();
    view::closeDoc(shown);
}
BENCHMARK(DescribeDocument)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
