// What people learn who can't see the pages of an XFA form, in the root of a clone. Of ten times
// the pages it may take fifteen times as long.

#include "bench/xfa_files.h"
#include "pellumo/view/accessibility.h"

using namespace pellumo;

namespace {

// Tables of ten rows under a heading, with links, lists and captions; about three to a page.
ViewDoc showTables(std::int64_t tables)
{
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
    std::string content;
    for (std::int64_t i = 0; i < tables; ++i)
        content += table;
    return showLiveForm(content);
}

void describeDocument(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = showTables(state.range(0));
    for (auto _ : state)
        view::startAssistiveTechnology(); // which asks for the document anew
    if (!view::readAccessibleDocument(view::getPDFDocument(shown)).object)
        state.SkipWithError("there is no tree");
    view::closeDoc(shown);
}
BENCHMARK(describeDocument)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}
