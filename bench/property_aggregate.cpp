/*
 * Times building, copying and reading twenty properties in two containers, a CAgg keyed by atoms
 * and a standard map keyed by strings. Builders and readers of both walk the same list, so that
 * the work is equal. The benchmark templates take a builder as their parameter, and the type it
 * returns selects the matching read. The list is made on first use, which also starts the host and
 * connects the Core routines, so it has to exist before the timing begins.
 */
#include "forms/host/tables/atoms.h"
#include "forms/util/values/cagg.h"

#include "pellumo/core/host.h"
#include "pellumo/core/tables.h"

#include "pellumo/api/core.h"

#include <benchmark/benchmark.h>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

// What it costs to build, copy and read the properties of a field, beside the same work on a plain
// map of strings. The ratio should stay below 3.

namespace {

constexpr const char* names[] = {"T", "FT", "TU", "TM", "Ff", "V", "DV", "MaxLen", "Q", "DA",
    "Flags", "Rect", "H", "R", "Border", "BC", "BG", "Action", "K", "CO"};

// Holds the key in both forms, the string for the map and the atom for the aggregate, so that no
// conversion is timed.
struct Property {
    std::string name;
    Atom key;
    std::string value;
};

const std::vector<Property>& properties()
{
    static const std::vector<Property> all = [] {
        // The order counts: the table can be looked up once the host runs, and atomFromString is
        // called through that table.
        pellumo::startHost();
        Core.routines = pellumo::findTable("Core", 0);
        std::vector<Property> made;
        for (const char* name : names)
            made.push_back({name, Core.atomFromString(name), std::string("value of ") + name});
        return made;
    }();
    return all;
}

CAgg buildAggregate()
{
    CAgg aggregate;
    for (const Property& property : properties())
        aggregate.getEntry(property.key) = FormString::plain(std::string_view(property.value));
    return aggregate;
}

std::unordered_map<std::string, std::string> buildMap()
{
    std::unordered_map<std::string, std::string> map;
    for (const Property& property : properties())
        map[property.name] = property.value;
    return map;
}

// Takes a reference that isn't const, as does the overload for the map, whose operator[] may
// insert. Returning the total length gives the caller a result that depends on each value.
std::size_t read(CAgg& aggregate)
{
    std::size_t length = 0;
    for (const Property& property : properties())
        length += aggregate.getEntry(property.key).asFormString().bytes().size();
    return length;
}

// For the map the sum is 231: twenty times the 9 characters of "value of ", and 51 for the names.
std::size_t read(std::unordered_map<std::string, std::string>& map)
{
    std::size_t length = 0;
    for (const Property& property : properties())
        length += map[property.name].size();
    return length;
}

template <auto make> void build(benchmark::State& state)
{
    // Makes the list now, or the first round would also pay for starting the host.
    properties();
    for (auto _ : state)
        benchmark::DoNotOptimize(make());
}

template <auto make> void copy(benchmark::State& state)
{
    const auto original = make();
    for (auto _ : state) {
        // The copy is destroyed at the end of each round, so that is part of the time.
        auto copy = original;
        benchmark::DoNotOptimize(copy);
    }
}

template <auto make> void readAll(benchmark::State& state)
{
    auto value = make();
    for (auto _ : state)
        benchmark::DoNotOptimize(read(value));
}

template <auto make> void buildCopyAndRead(benchmark::State& state)
{
    properties();
    for (auto _ : state) {
        const auto original = make();
        auto copy = original;
        // Reads the copy, not the original, which is const and wouldn't bind to the parameter of
        // read.
        benchmark::DoNotOptimize(read(copy));
    }
}

BENCHMARK(build<buildAggregate>)->Name("build/aggregate");
BENCHMARK(build<buildMap>)->Name("build/map");
BENCHMARK(copy<buildAggregate>)->Name("copy/aggregate");
BENCHMARK(copy<buildMap>)->Name("copy/map");
BENCHMARK(readAll<buildAggregate>)->Name("read/aggregate");
BENCHMARK(readAll<buildMap>)->Name("read/map");
BENCHMARK(buildCopyAndRead<buildAggregate>)->Name("all/aggregate");
BENCHMARK(buildCopyAndRead<buildMap>)->Name("all/map");

}
