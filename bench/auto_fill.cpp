// The first suggestion for the last field of a form, with one history. Ten times the fields may
// take at most fifteen times as long. Where all names are alike, each field gets a guess and is
// then a candidate for all that follow: that stays quadratic.

#include "forms/fields/autofill/engine/engine.h"

#include <benchmark/benchmark.h>

namespace {

std::string nameOf(std::int64_t number)
{
    std::string name;
    for (auto bits = static_cast<std::uint64_t>(number + 1) * 0x9E3779B97F4A7C15; name.size() < 8;
         bits /= 26)
        name += static_cast<char>('a' + bits % 26);
    return name;
}

void suggestForLast(benchmark::State& state, bool namesAreAlike)
{
    AFEngine engine;
    engine.load({}, {}, false);
    for (int round = 0; round < 20; ++round) {
        const AFFormHandle handle = engine.openForm();
        AFActiveForm& form = *engine.findForm(handle);
        for (int field = 0; field < 30; ++field)
            form.addField(nameOf(-2 - field - round), nameOf(field + round % 3));
        form.addField("City", nameOf(round % 4));
        engine.closeForm(handle, true);
    }
    for (auto _ : state) {
        const AFFormHandle handle = engine.openForm();
        AFActiveForm& form = *engine.findForm(handle);
        for (std::int64_t field = 1; field < state.range(0); ++field)
            form.addField(namesAreAlike ? "City" + std::to_string(field) : nameOf(field), {});
        form.addField("Town", {});
        if (engine.suggest(form, "Town").empty())
            state.SkipWithError("nothing was suggested");
        engine.closeForm(handle, false);
    }
}
BENCHMARK_CAPTURE(suggestForLast, distinct, false)
    ->Arg(200)
    ->Arg(2000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(suggestForLast, alike, true)->Arg(200)->Arg(2000)->Unit(benchmark::kMillisecond);

}
