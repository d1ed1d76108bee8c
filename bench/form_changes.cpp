// What a person's change costs in a form that is laid out anew and kept in its PDF. For ten times
// the pages, writing the form may take at most fifteen times as long, a new row on the first page,
// which renames the fields of all others, at most twenty times, and a new value at most twice.

#include "bench/viewer.h"
#include "forms/document/xfa_output/formfields/drivers/layout_driver.h"
#include "forms/document/xfa_output/formfields/testing.h"

#include <benchmark/benchmark.h>

using namespace XFATesting;

namespace {

constexpr std::int64_t rowsOnPage = 14;

struct DynamicForm : FormInDocument<AFLayoutDriver> {
    explicit DynamicForm(std::int64_t pages)
        : FormInDocument("<subform name='s' layout='tb'><subform name='Row' w='180pt' h='20pt'>"
                         "<occur min='0' max='-1'/><draw w='80pt' h='18pt'><value><text>some words"
                         "</text></value></draw><field name='a' x='90pt' w='80pt' h='18pt'><ui>"
                         "<textEdit/></ui></field></subform></subform>",
            dataOf(pages))
    {
        options.isDynamic = true;
        options.isTagged = true;
    }
    static std::string dataOf(std::int64_t pages)
    {
        std::string data;
        for (std::int64_t i = 0; i < pages * rowsOnPage; ++i)
            data += "<Row><a>" + std::to_string(i) + "</a></Row>";
        return "<s>" + data + "</s>";
    }
};

void writeForm(benchmark::State& state)
{
    pellumo::startViewer();
    for (auto _ : state) {
        state.PauseTiming();
        auto form = std::make_unique<DynamicForm>(state.range(0));
        state.ResumeTiming();
        form->write();
        state.PauseTiming();
        form.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(writeForm)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void changeValue(benchmark::State& state)
{
    pellumo::startViewer();
    DynamicForm form(state.range(0));
    form.write();
    int value = 0;
    for (auto _ : state) {
        form.run("s.Row[20].a.rawValue = \"" + std::to_string(++value) + '"');
        form.write();
    }
}
BENCHMARK(changeValue)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void addRow(benchmark::State& state)
{
    pellumo::startViewer();
    DynamicForm form(state.range(0));
    form.write();
    for (auto _ : state) {
        form.run("s._Row.insertInstance(3)");
        form.write();
    }
}
BENCHMARK(addRow)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}
