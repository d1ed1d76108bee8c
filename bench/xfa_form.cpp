// Rows with a calculation each, and their total. Ten times the rows or pages may take fifteen times
// as long; changing a row that no total reads costs the same however many there are.

#include "bench/rows.h"
#include "forms/xfa/form/testing.h"
#include "forms/xfa/template/containers/page_area.h"

using namespace XFATesting;

namespace {

const std::string cells
    = fieldOf("price") + fieldOf("count") + fieldOf("amount", calculation("price * count"));
const std::string total = fieldOf("total", calculation("Sum(Row[*].amount)"));
const std::string table = rowsOf(cells) + total;

std::string dataOf(std::int64_t rows, bool hasGroups = true)
{
    std::string data = "<title>Order</title>";
    for (std::int64_t i = 0; i < rows; ++i) {
        const std::string row = "<price>" + std::to_string(i % 100) + "</price><count>2</count>";
        data += hasGroups ? "<Row>" + row + "</Row>" : row;
    }
    return data;
}

using Loaded = std::unique_ptr<Form>;

// Only the work is timed, on a form that is loaded anew each time.
template <class Prepare, class Work>
void measure(benchmark::State& state, const Form::Packets& packets, Prepare prepare, Work work)
{
    for (auto _ : state) {
        state.PauseTiming();
        malloc_trim(0);
        auto form = std::make_unique<Form>(packets);
        prepare(*form);
        state.ResumeTiming();
        work(form);
        state.PauseTiming();
        if (form)
            for (const xqExFull& error : form->xfa->getErrorList())
                throw std::runtime_error(error.getMessageText().c_str());
        form = nullptr;
        state.ResumeTiming();
    }
}

template <class Work>
void whenOpen(benchmark::State& state, const Form::Packets& packets, Work work)
{
    measure(state, packets, std::mem_fn(&Form::open), work);
}

void expectRows(const Form& form, std::int64_t count)
{
    if (std::cmp_not_equal(form.rows().getCount(), count))
        throw std::runtime_error("rows are missing");
}

}

static void Open(benchmark::State& state, const std::string& content, bool hasGroups,
    const Form::Options& options)
{
    measure(
        state, Form::packetsOf(content, dataOf(state.range(0), hasGroups), options), [](Form&) {},
        [&](Loaded& form) {
            form->open();
            expectRows(*form, state.range(0));
        });
}
BENCHMARK_CAPTURE(Open, ByName, table, true, {})->Apply(rowCounts);
BENCHMARK_CAPTURE(Open, MatchingTheTemplate, table, true, {.root = "mergeMode='matchTemplate'"})
    ->Apply(rowCounts);
BENCHMARK_CAPTURE(Open, ByReference, rowsOf(boundTo("$.Row[*]") + cells) + total, true, {})
    ->Apply(rowCounts);
BENCHMARK_CAPTURE(Open, WithoutGroups, rowsOf(unbound + cells) + total, false, {})
    ->Apply(rowCounts);
BENCHMARK_CAPTURE(Open, WithDataToMake,
    rowsOf(fieldOf("absent") + fieldOf("shared", "<bind match='global'/>")
        + fieldOf("note", boundTo("$record.notes.note[*]"))),
    true, {})
    ->Apply(rowCounts);

// All in one subform, and only every other one has data.
static void OpenDistinctFields(benchmark::State& state)
{
    std::string content, data;
    for (std::int64_t i = 0; i < state.range(0); ++i) {
        const std::string name = "field" + std::to_string(i);
        content += fieldOf(name);
        data += i % 2 ? "" : "<" + name + " unit='kg'>1</" + name + ">";
    }
    measure(
        state, Form::packetsOf(content, data), [](Form&) {}, [](Loaded& form) { form->open(); });
}
BENCHMARK(OpenDistinctFields)
    ->Arg(1'000)
    ->Arg(10'000)
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

static void AddRows(benchmark::State& state, const std::string& content, bool hasGroups,
    const Form::Options& options)
{
    whenOpen(state, Form::packetsOf(content, dataOf(1, hasGroups), options), [&](Loaded& form) {
        form->run(
            "for i = 2 upto " + std::to_string(state.range(0)) + " do _Row.addInstance() endfor");
        expectRows(*form, state.range(0));
    });
}
BENCHMARK_CAPTURE(AddRows, ByName, table, true, {})->Apply(rowCounts);
BENCHMARK_CAPTURE(AddRows, ByReference, rowsOf(boundTo("$.Row[*]") + cells) + total, true, {})
    ->Apply(rowCounts);
BENCHMARK_CAPTURE(AddRows, WithoutGroups, rowsOf(unbound + cells) + total, false, {})
    ->Apply(rowCounts);
BENCHMARK_CAPTURE(AddRows, Described, table, true,
    {.description = "<form><title/><Row dd:minOccur='0' dd:maxOccur='-1'><price/><count/><amount/>"
                    "</Row><total/></form>"})
    ->Apply(rowCounts);

static void RemoveRows(benchmark::State& state)
{
    whenOpen(state, Form::packetsOf(table, dataOf(state.range(0))), [&](Loaded& form) {
        form->run("_Row.setInstances(1)");
        expectRows(*form, 1);
    });
}
BENCHMARK(RemoveRows)->Apply(rowCounts);

static void Remerge(benchmark::State& state)
{
    whenOpen(state, Form::packetsOf(table, dataOf(state.range(0))), [&](Loaded& form) {
        form->run("xfa.form.remerge()");
        expectRows(*form, state.range(0));
    });
}
BENCHMARK(Remerge)->Apply(rowCounts);

static void Release(benchmark::State& state)
{
    whenOpen(state, Form::packetsOf(table, dataOf(state.range(0))),
        [](Loaded& form) { form = nullptr; });
}
BENCHMARK(Release)->Apply(rowCounts);

static void ChangeOneRow(benchmark::State& state)
{
    const Form form(rowsOf(cells), dataOf(state.range(0)));
    const std::string row = "Row[" + std::to_string(state.range(0) / 2) + "]";
    XFAFormFieldImpl& price = form.field(row + ".price");
    int typed = 0;
    for (auto _ : state) {
        SetXFARawValue(price, xqString(std::to_string(++typed)));
        form.settle();
    }
    if (form.value(row + ".amount") != std::to_string(2 * typed))
        throw std::runtime_error("the row isn't calculated");
}
BENCHMARK(ChangeOneRow)->Arg(10'000)->Arg(100'000)->Iterations(20'000);

// A hundred rows a page, and on each page fields that look for data, found or not.
static void AddPageAreas(benchmark::State& state)
{
    const std::string pages = "<pageSet><pageArea name='sheet'><contentArea/>"
        + fieldOf("title", "<bind match='global'/>") + fieldOf("absent", "<bind match='global'/>")
        + fieldOf("note") + subformOf("footer", fieldOf("number")) + "</pageArea></pageSet>";
    whenOpen(state, Form::packetsOf(pages + rowsOf(fieldOf("price")), dataOf(100 * state.range(0))),
        [&](Loaded& form) {
            XFAFormModelImpl& model = form->model();
            auto& set = static_cast<XFAPageSetImpl&>(
                *GetXFATemplateNode(*model.getFormRoot())->getChildByTag(XFATag::pageSet, 0));
            model.createPageSet(set);
            for (std::int64_t i = 0; i < state.range(0); ++i)
                model.createPageArea(static_cast<XFAPageAreaImpl&>(*set.getFirstChild()));
            model.initializeNewInstances();
            model.discardLayoutInstances();
        });
}
BENCHMARK(AddPageAreas)->Arg(100)->Arg(1'000)->Iterations(3)->Unit(benchmark::kMillisecond);
