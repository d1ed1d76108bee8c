/*
 * Times the same loops as FormCalc scripts, run by FormCalcEngine in this process, and as Lua
 * scripts, run by a lua5.4 process of their own. A static initializer registers both sides from
 * one table before main runs, in pairs named formcalc/... and lua/... after the loop. Both report
 * their time by hand and put the script's result in the label, so that a reader can compare the
 * two answers.
 */
#include "forms/engine/formcalc/engine.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <ctime>
#include <memory>
#include <string>

// Loops of ten million steps, beside the same loops in Lua (package lua5.4). Both tell the time
// that the processor worked.

namespace {

void formCalc(benchmark::State& state, const char* script)
{
    FormCalcEngine engine;
    for (auto _ : state) {
        // Setting and compiling the script falls within this time, whereas Lua's clock starts when
        // its function is already compiled.
        const std::clock_t start = std::clock();
        engine.setScriptText(script);
        engine.compile(false, true, false);
        engine.run(false, true);
        state.SetIterationTime(static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
        state.SetLabel(engine.getResult().text().c_str());
    }
}

// The time that Lua itself takes, without its start.
void lua(benchmark::State& state, const std::string& script)
{
    // The shell gets the program in single quotes, so no script may contain one. Fourteen digits
    // hold the largest sum in full: 10000000 * 10000001 / 2 = 50000005000000.
    const std::string command = "lua5.4 -e 'local function run() " + script
        + " end local start = os.clock() local result = run() "
          "print(os.clock() - start, string.format(\"%.14g\", result))'";
    for (auto _ : state) {
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> output(
            popen(command.c_str(), "r"), pclose);
        double seconds = 0;
        char result[64] = "";
        // The shell starts even where lua5.4 is missing, so popen can succeed without any output.
        // Only two values read show that the script ran. The limit of 63 leaves room for the
        // closing null.
        if (!output || std::fscanf(output.get(), "%lf %63s", &seconds, result) != 2) {
            state.SkipWithError("lua5.4 doesn't run");
            break;
        }
        state.SetIterationTime(seconds);
        state.SetLabel(result);
    }
}

const int registered = [] {
    const struct {
        const char* name;
        const char* formCalc;
        const char* lua;
    } loops[] = {
        {"for", "var s = 0 for i = 1 upto 10000000 do s = s + i endfor s",
            "local s = 0 for i = 1, 10000000 do s = s + i end return s"},
        {"while", "var s = 0 var i = 1 while (i <= 10000000) do s = s + i i = i + 1 endwhile s",
            "local s = 0 local i = 1 while i <= 10000000 do s = s + i i = i + 1 end return s"},
        {"fractions", "var s = 0 for i = 1 upto 10000000 do s = s + i * 0.25 endfor s",
            "local s = 0 for i = 1, 10000000 do s = s + i * 0.25 end return s"},
        {"choices",
            "var s = 0 for i = 1 upto 10000000 do if (i < 5000000) then s = s + 1 else s = s - 2 "
            "endif endfor s",
            "local s = 0 for i = 1, 10000000 do if i < 5000000 then s = s + 1 else s = s - 2 end "
            "end return s"},
    };
    for (const auto& loop : loops) {
        benchmark::RegisterBenchmark(
            (std::string("formcalc/") + loop.name).c_str(), formCalc, loop.formCalc)
            ->Unit(benchmark::kMillisecond)
            ->UseManualTime();
        benchmark::RegisterBenchmark(
            (std::string("lua/") + loop.name).c_str(), lua, std::string(loop.lua))
            ->Unit(benchmark::kMillisecond)
            ->UseManualTime();
    }
    return 0;
}();

}
