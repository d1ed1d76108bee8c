// Forms that are drawn live. Of ten times the fields, opening one, going past protected fields and
// along a group of buttons may take fifteen times as long, and typing a value twice as long.

#include "bench/xfa_files.h"
#include "pellumo/script/console.h"

using namespace pellumo;

namespace {

// Puts the attributes as they are into the markup of each field, so they must be well-formed XML.
// Without a name among them, scripts can't address the fields by name.
std::string fields(std::int64_t count, const std::string& attributes = "")
{
    std::string made;
    for (std::int64_t i = 0; i < count; ++i)
        made += "<field w='1in' h='0.5in' " + attributes + "><ui><textEdit/></ui></field>";
    return made;
}

// Asks the form itself through a script, so that a benchmark can prove after its loop that the
// keys reached the intended field.
bool isValue(ViewDoc shown, const std::string& field, const std::string& value)
{
    return script::runInConsole(view::getPDFDocument(shown), "xfa.form.form." + field + ".rawValue")
               .text
        == value;
}

void thousands(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
}

// The file is written once, before the loop. Idle work and closing count in the time along with
// the opening.
void open(benchmark::State& state)
{
    startViewer();
    const std::filesystem::path file = writeXFAForm(fields(state.range(0)), "", "--dynamic");
    for (auto _ : state) {
        const ViewDoc shown = showFile(file);
        view::runIdle(60);
        view::closeDoc(shown);
    }
}
BENCHMARK(open)->Apply(thousands);

void typeValue(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = showLiveForm(fields(1, "name='first'") + fields(state.range(0)));
    const PageView pageView = view::getPageView(shown);
    view::pressKey(pageView, tabKey);
    // Tab leaves the field after the typing, so the next round types into the field after it. The
    // check below looks at the first field, which got its value in the first round.
    for (auto _ : state) {
        view::pressKey(pageView, u'1');
        view::pressKey(pageView, tabKey);
        view::runIdle(60);
    }
    if (!isValue(shown, "first", "1"))
        state.SkipWithError("nothing was typed");
    view::closeDoc(shown);
}
BENCHMARK(typeValue)->Apply(thousands);

// The protected fields lie between the two named ones. Tab should jump over them to the last field
// and Shift+Tab back to the first, so a round crosses them twice and ends where it began. The Tab
// after the loop then leads to the last field, and the typed 1 shows whether it did.
void passProtectedFields(benchmark::State& state)
{
    startViewer();
    const ViewDoc shown = showLiveForm(fields(1, "name='first'")
        + fields(state.range(0), "access='protected'") + fields(1, "name='last'"));
    const PageView pageView = view::getPageView(shown);
    view::pressKey(pageView, tabKey);
    for (auto _ : state) {
        view::pressKey(pageView, tabKey);
        view::pressKey(pageView, tabKey, shiftKey);
    }
    view::pressKey(pageView, tabKey);
    view::typeText(pageView, u"1\t");
    if (!isValue(shown, "last", "1"))
        state.SkipWithError("Tab has led elsewhere");
    view::closeDoc(shown);
}
BENCHMARK(passProtectedFields)->Apply(thousands);

// The buttons have the values 0, 1, 2 and so on. Down and Up lead from the first to the second and
// back, so the loop ends on the first button. One more Down has to give the group the value 1.
void goAlongButtons(benchmark::State& state)
{
    startViewer();
    std::string buttons;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        buttons += "<field w='1in' h='0.5in'><ui><checkButton shape='round'/></ui><items><text>"
            + std::to_string(i) + "</text></items></field>";
    const ViewDoc shown
        = showLiveForm("<exclGroup name='group' layout='tb'>" + buttons + "</exclGroup>");
    const PageView pageView = view::getPageView(shown);
    view::pressKey(pageView, tabKey);
    for (auto _ : state)
        for (const char16_t key : {downKey, upKey})
            view::pressKey(pageView, key);
    view::pressKey(pageView, downKey);
    if (!isValue(shown, "group", "1"))
        state.SkipWithError("no button is on");
    view::closeDoc(shown);
}
BENCHMARK(goAlongButtons)->Apply(thousands);

}
