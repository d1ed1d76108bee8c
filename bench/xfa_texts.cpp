// Text fields of XFA forms on the screen, in the root of a clone. With ten times the fields a key
// may take 1.5 times as long, and with ten times the text five times.

#include "bench/xfa_files.h"

using namespace pellumo;

namespace {

void typeInto(benchmark::State& state, const std::string& content)
{
    startViewer();
    const ViewDoc shown = showLiveForm(content);
    const PageView pageView = view::getPageView(shown);
    view::pressKey(pageView, tabKey);
    view::pressKey(pageView, endKey, controlKey);
    for (auto _ : state)
        for (const char16_t key : {u'a', u' ', char16_t{backspaceKey}, char16_t{backspaceKey}})
            view::pressKey(pageView, key);
    view::closeDoc(shown);
}

}

static void TypeAmongFields(benchmark::State& state)
{
    std::string fields;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        fields += "<field name='f" + std::to_string(i)
            + "' w='3in' h='0.3in'><ui><textEdit/></ui><value><text>some "
              "text</text></value></field>";
    typeInto(state, fields);
}
BENCHMARK(TypeAmongFields)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

static void TypeIntoLongText(benchmark::State& state)
{
    std::string text;
    while (static_cast<std::int64_t>(text.size()) < state.range(0))
        text += "The text of the field goes on and on. ";
    typeInto(state,
        "<field name='f' w='5in' h='4in'><ui><textEdit multiLine='1'/></ui><value><text>" + text
            + "</text></value></field>");
}
BENCHMARK(TypeIntoLongText)->Arg(2000)->Arg(20'000)->Unit(benchmark::kMillisecond);
