// Drop-down lists of XFA forms on the screen, in the root of a clone. With ten times the entries
// one may take fifteen times as long to open, and so may a key that is typed while it is.

#include "bench/xfa_files.h"

using namespace pellumo;

namespace {

ViewDoc showList(std::int64_t entries)
{
    startViewer();
    std::string list
        = "<field name='list' w='3in' h='0.3in'><ui><choiceList textEntry='1'/></ui><items>";
    for (std::int64_t i = 0; i < entries; ++i)
        list += "<text>" + std::to_string(i % 10) + " is entry " + std::to_string(i) + "</text>";
    return showLiveForm(list + "</items></field>");
}

void openList(benchmark::State& state)
{
    const ViewDoc shown = showList(state.range(0));
    const PageView pageView = view::getPageView(shown);
    for (auto _ : state)
        for (const char16_t key : {tabKey, downKey, escapeKey})
            view::pressKey(pageView, key);
    view::closeDoc(shown);
}
BENCHMARK(openList)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

void typeInOpenList(benchmark::State& state)
{
    const ViewDoc shown = showList(state.range(0));
    const PageView pageView = view::getPageView(shown);
    view::pressKey(pageView, tabKey);
    view::pressKey(pageView, downKey);
    for (auto _ : state)
        for (const char16_t key : {char16_t{u'1'}, char16_t{backspaceKey}})
            view::pressKey(pageView, key);
    view::closeDoc(shown);
}
BENCHMARK(typeInOpenList)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}
