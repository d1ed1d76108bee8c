// A form of many rows. Ten times the rows may take fifteen times as long, and loading twice as long
// as libxml2 needs for its tree.

#include "bench/rows.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/testing.h"

using namespace XFATesting;

namespace {

std::string formOf(benchmark::State& state, const std::string& rowAttributes = {})
{
    std::string rows;
    for (std::int64_t i = 0; i < state.range(0); ++i)
        rows += "<subform name='row' " + rowAttributes
            + ">\n  <field name='item' w='3cm'><value><text>Item " + std::to_string(i)
            + "</text></value></field>\n  <field name='price'/>\n</subform>\n";
    return xdpOf("<subform name='form'><proto><subform id='p'><border/></subform></proto>" + rows
        + "<field name='total'/></subform>");
}

template <class Work> void timeAlone(benchmark::State& state, Work work)
{
    state.ResumeTiming();
    work();
    state.PauseTiming();
}

// Each time on a new document, so that building its indexes counts.
template <class Run> void onDocuments(benchmark::State& state, const std::string& xml, Run run)
{
    for (auto _ : state) {
        state.PauseTiming();
        {
            Document document(xml);
            run(document);
        }
        state.ResumeTiming();
    }
}

template <class Work> void onEachRow(benchmark::State& state, Work work)
{
    onDocuments(state, formOf(state), [&](Document& document) {
        XFANodeImpl& form = *document.model().getFirstChild();
        timeAlone(state, [&] {
            for (XFANodeImpl* row : form.children())
                if (row->getTag() == XFATag::subform)
                    work(*row);
        });
    });
}

void load(benchmark::State& state, const std::string& xml)
{
    timeLoading(state, xml, [](const std::string& xml) { return Document(xml); });
}

struct Listener : XFADispatcher {
    using XFADispatcher::XFADispatcher;
    void dispatch() override { }
    xqString getActivityName() const override { return "nothing"_xq; }
};

}

static void Load(benchmark::State& state)
{
    load(state, formOf(state));
}
BENCHMARK(Load)->Apply(rowCounts);

#ifdef HAS_LIBXML2
static void LoadLibxml2(benchmark::State& state)
{
    timeLibxml2(state, formOf(state));
}
BENCHMARK(LoadLibxml2)->Apply(rowCounts);
#endif

static void LoadRowsOfOnePrototype(benchmark::State& state)
{
    load(state, formOf(state, "use='#p'"));
}
BENCHMARK(LoadRowsOfOnePrototype)->Apply(rowCounts);

static void ResolveFromEachRow(benchmark::State& state)
{
    onEachRow(state, [&](XFANodeImpl& row) {
        for (const xqString& expression : {"row.price"_xq, "total"_xq})
            if (!row.getFirstChild()->resolveNode(expression))
                state.SkipWithError("not found");
    });
}
BENCHMARK(ResolveFromEachRow)->Apply(rowCounts);

static void WriteEachExpression(benchmark::State& state)
{
    onEachRow(state, [](XFANodeImpl& row) { benchmark::DoNotOptimize(row.getSOMExpression()); });
}
BENCHMARK(WriteEachExpression)->Apply(rowCounts);

static void CollectDeltas(benchmark::State& state)
{
    const std::string xml = formOf(state);
    const Document saved(xml);
    onDocuments(state, xml, [&](Document& document) {
        const XFAList deltas = makeRef<XFAListImpl>();
        timeAlone(state, [&] { document["form"].collectDeltas(saved["form"], deltas.get()); });
    });
}
BENCHMARK(CollectDeltas)->Apply(rowCounts);

static void Release(benchmark::State& state)
{
    onDocuments(state, formOf(state, "use='#p'"),
        [&](Document& document) { timeAlone(state, [&] { document.xfa = nullptr; }); });
}
BENCHMARK(Release)->Apply(rowCounts);

// Every row listens to the form, and the form to what happens in its rows.
static void ListenFireAndRemove(benchmark::State& state)
{
    onDocuments(state, formOf(state), [&](Document& document) {
        XFAEventManager& events = *document.xfa->getEventManager();
        const XFAEventId click = events.getEventId("click"_xq);
        XFANodeImpl& form = document["form"];
        const auto overseer = makeRef<Listener>(form, "$"_xq, click);
        overseer->listensToDescendants = true;
        events.addDispatcher(overseer);
        timeAlone(state, [&] {
            for (XFANodeImpl* row : form.children())
                events.addDispatcher(makeRef<Listener>(*row, "$template.form"_xq, click));
            for (XFANodeImpl* row : form.children())
                events.dispatchEvent(click, row);
            while (form.hasChildren())
                form.getFirstChild()->remove();
        });
    });
}
BENCHMARK(ListenFireAndRemove)->Apply(rowCounts);
