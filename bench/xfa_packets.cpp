// A device option may cost twice a look-up in a hash table, and merging ten times the `equate`
// elements may take fifteen times as long.

#include "bench/viewer.h"
#include "forms/xfa/config/testing.h"

#include <benchmark/benchmark.h>

using namespace XFATesting;

namespace {

// Half of them are the device's, when it has 40.
std::vector<xqAtom> optionNames()
{
    std::vector<xqAtom> names;
    for (int i = 0; i < 80; ++i)
        names.push_back(InternAtom("option" + std::to_string(i)));
    return names;
}

template <class Ask> void askForAll(benchmark::State& state, Ask ask)
{
    const std::vector<xqAtom> names = optionNames();
    for (auto _ : state)
        for (const xqAtom name : names)
            benchmark::DoNotOptimize(ask(name));
}

void deviceOption(benchmark::State& state)
{
    std::string info;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        info += "<option name='option" + std::to_string(i) + "'>1</option>";
    for (int i = 0; i < 100; ++i)
        info += "<font/>";
    const Packets document(packetOf<XDCModelImpl>("<deviceInfo>" + info + "</deviceInfo>"));
    XDCModelImpl& device = *GetXDCModel(*document.xfa);
    askForAll(state, [&](xqAtom name) { return device.getDeviceOption(name); });
}
BENCHMARK(deviceOption)->Arg(0)->Arg(40);

void hashTable(benchmark::State& state)
{
    std::unordered_map<xqAtom, xqAtom> table;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        table.emplace(optionNames()[static_cast<std::size_t>(i)], "1"_xa);
    askForAll(state, [&](xqAtom name) {
        benchmark::DoNotOptimize(table);
        const auto found = table.find(name);
        return found != table.end() ? found->second : xqAtom();
    });
}
BENCHMARK(hashTable)->Arg(0)->Arg(40);

std::string configurationOf(std::int64_t first, std::int64_t count)
{
    std::string equates;
    for (std::int64_t i = first; i < first + count; ++i)
        equates += "<equate from='Font" + std::to_string(i) + "' to='Other'/>";
    return packetOf<XFAConfigurationModelImpl>(
        "<present><pdf><fontInfo><map>" + equates + "</map></fontInfo></pdf></present>");
}

// Half of the second one's are new.
void mergeConfigurations(benchmark::State& state)
{
    pellumo::keepMemory();
    const std::int64_t count = state.range(0);
    const std::string packets = configurationOf(0, count) + configurationOf(count / 2, count);
    for (auto _ : state)
        benchmark::DoNotOptimize(Packets(packets).xfa);
}
BENCHMARK(mergeConfigurations)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

void mergeNamedElements(benchmark::State& state)
{
    pellumo::keepMemory();
    std::string targets;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        targets += "<pdf name='target" + std::to_string(i) + "'/>";
    const std::string packet
        = packetOf<XFAConfigurationModelImpl>("<present>" + targets + "</present>");
    for (auto _ : state)
        benchmark::DoNotOptimize(Packets(packet + packet).xfa);
}
BENCHMARK(mergeNamedElements)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

}
