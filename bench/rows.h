#pragma once

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <memory>
#include <string>
#if __has_include(<libxml/parser.h>)
#include <libxml/parser.h>
#define HAS_LIBXML2
#endif

inline void rowCounts(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(10'000)->Arg(100'000)->Iterations(3)->Unit(benchmark::kMillisecond);
}

// Each time with memory that is fresh from the system, as a viewer's is when it opens a form. Else
// the figure tells mostly how much of the last tree the allocator happened to keep.
template <class Load> void timeLoading(benchmark::State& state, const std::string& xml, Load load)
{
    for (auto _ : state) {
        state.PauseTiming();
        malloc_trim(0);
        {
            state.ResumeTiming();
            const auto document = load(xml);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

#ifdef HAS_LIBXML2
inline void timeLibxml2(benchmark::State& state, const std::string& xml)
{
    timeLoading(state, xml, [](const std::string& xml) {
        return std::shared_ptr<xmlDoc>(xmlReadMemory(xml.data(), static_cast<int>(xml.size()),
                                           nullptr, nullptr, XML_PARSE_HUGE),
            xmlFreeDoc);
    });
}
#endif
