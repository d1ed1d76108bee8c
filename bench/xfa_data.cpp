// Data of many records. Ten times the records may take fifteen times as long, and loading twice as
// long as libxml2 needs for its tree. Read forward only, they may take a tenth of the memory.

#include "bench/rows.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/testing.h"

using namespace XFATesting;

namespace {

// A row may occur without limit and is known by its id. The association "link" leads from the text
// of next to the row with that id.
const std::string description = R"(<all><row dd:maxOccur="-1" dd:primaryKey="@id" id="">
    <item/><next/><dd:association dd:name="link" dd:key="next" dd:target="row"/></row>
    <total/></all>)";

// The next of row i is i + 1, so each link leads to the following row. The last one leads nowhere:
// of 1,000 rows it has the id 999 and names 1000.
std::string rowsOf(benchmark::State& state)
{
    std::string rows = "<all>";
    for (std::int64_t i = 0; i < state.range(0); ++i)
        rows += "<row id='" + std::to_string(i) + "'>\n  <item>Item " + std::to_string(i)
            + "</item>\n  <next>" + std::to_string(i + 1) + "</next>\n</row>\n";
    return rows + "<total/></all>";
}

void load(benchmark::State& state, const std::string& xml)
{
    timeLoading(state, xml, [](const std::string& xml) {
        return std::make_unique<Data>(xml, Data::Options{{"record", "row"}});
    });
}

// Parsing the data and freeing it stay outside the time. Each pass gets data of its own, because
// work may change it: rows that CreateRows adds would still be there the next time.
template <class Work> void onData(benchmark::State& state, const std::string& rows, Work work)
{
    for (auto _ : state) {
        state.PauseTiming();
        {
            const Data data(datasetsOf(rows, description));
            state.ResumeTiming();
            work(data);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

// The largest growth of the heap seen while stepping through all records. Blocks that malloc maps
// separately are missing from uordblks, so hblkhd is added.
double mostBytesOfWalk(const std::string& xml, const char* options)
{
    const auto inUse
        = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    const double before = inUse() + static_cast<double>(xml.size()); // it is copied
    const Data data(xml, {{"record", "row"}}, options);
    double most = 0;
    // Looks at the heap at each thousandth record only, about 100 times for 100,000 rows, so a
    // short peak in between isn't seen. The reference matters: it is the data's own window that
    // moves.
    for (auto& window = data.window(); window.isDefined(); window.moveCurrentRecord(1))
        if (window.getCurrentRecordNumber() % 1000 == 0)
            most = std::max(most, inUse() - before);
    return most;
}

}

static void Load(benchmark::State& state)
{
    load(state, rowsOf(state));
}
BENCHMARK(Load)->Apply(rowCounts);

#ifdef HAS_LIBXML2
static void LoadLibxml2(benchmark::State& state)
{
    timeLibxml2(state, rowsOf(state));
}
BENCHMARK(LoadLibxml2)->Apply(rowCounts);
#endif

static void LoadDescribed(benchmark::State& state)
{
    // The same rows as in Load, but wrapped together with their description, so the difference
    // between the two is what the description costs.
    load(state, datasetsOf(rowsOf(state), description));
}
BENCHMARK(LoadDescribed)->Apply(rowCounts);

static void CreateRows(benchmark::State& state)
{
    // Starts without any row, so each one has to come from resolving "row[*]" in the loop.
    onData(state, "<all><total/></all>", [&](const Data& data) {
        for (std::int64_t i = 0; i < state.range(0); ++i) {
            const XFANode row = ResolveDataReference(data.at("$record"), "row[*]", false);
            ClearDataPlaceholders(*XFADataNodeImpl::of(row.get()), XFADepth::shallow);
        }
    });
}
BENCHMARK(CreateRows)->Apply(rowCounts);

static void FollowAssociations(benchmark::State& state)
{
    onData(state, rowsOf(state), [](const Data& data) {
        // No record option is given here, so the record is the whole <all>. Its children are the
        // rows and, at the end, the one total, for which the description has no link.
        for (XFANodeImpl* row : data.at("$record").children())
            benchmark::DoNotOptimize(ResolveAssociation(*XFADataNodeImpl::of(row), "link"_xa));
    });
}
BENCHMARK(FollowAssociations)->Apply(rowCounts);

static void Save(benchmark::State& state)
{
    onData(state, rowsOf(state), [](const Data& data) { data.savePacket(); });
}
BENCHMARK(Save)->Apply(rowCounts);

static void MemoryOfWalks(benchmark::State& state)
{
    const std::string xml = rowsOf(state);
    for (auto _ : state) {
        // The result lies in these two counters, in bytes, and not in the time. Each walk frees
        // its data before it returns, so the second doesn't count what the first one used.
        state.counters["forward"] = mostBytesOfWalk(xml, "incrementalLoad='forwardOnly'");
        state.counters["plain"] = mostBytesOfWalk(xml, "");
    }
}
BENCHMARK(MemoryOfWalks)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);
