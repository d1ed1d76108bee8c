// Forms of many fields through the plug-in. The whole program that lists every field with its value
// stands beside qpdf doing the same on the same file: what counts is the ratio. Commits,
// calculations and deletions are measured for forms of two sizes: what counts is that the time for
// each field stays.

#include "bench/text_forms.h"
#include "forms/fields/tree/field_tree.h"
#include "pellumo/api/forms.h"

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

using namespace pellumo;

namespace {

void listFields(benchmark::State& state)
{
    runProgram(state, programPath() + " " + formPath() + " fields");
}
BENCHMARK(listFields)->UseRealTime()->Unit(benchmark::kMillisecond);

void listFieldsWithQpdf(benchmark::State& state)
{
    runProgram(state, "qpdf --json --json-key=acroform " + formPath());
}
BENCHMARK(listFieldsWithQpdf)->UseRealTime()->Unit(benchmark::kMillisecond);

// Does something with each field of a new form, by its name and in no order.
template <class Work> void forEachName(benchmark::State& state, const Work& work)
{
    startViewer();
    const auto count = static_cast<int>(state.range(0));
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::shuffle(order.begin(), order.end(), std::mt19937{});
    for (auto _ : state) {
        state.PauseTiming();
        const PDDoc document = newForm(count);
        state.ResumeTiming();
        for (const int field : order)
            work(document, nameOf(field));
        state.PauseTiming();
        model::closeDoc(document);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * count);
}

void commitValues(benchmark::State& state)
{
    forEachName(state, [](PDDoc document, const std::string& name) {
        CPDField* field = Forms.getFieldByName(document, name.c_str());
        Forms.setFieldValue(field, string(model::getCosDoc(document), "new value"));
    });
}
BENCHMARK(commitValues)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

// One commit, after which every other field is calculated from it, formatted and drawn.
void recalculate(benchmark::State& state)
{
    startViewer();
    const PDDoc document = newForm(static_cast<int>(state.range(0)) + 1);
    const CosDoc objects = model::getCosDoc(document);
    const CosObj form = GetAllFields(document, true)->getFormDict();
    const CosObj fields = cos::getDictEntry(form, internAtom("Fields"));
    const CosObj order = put(form, "CO", cos::newArray(objects, false, 0));
    for (int i = 1; i <= state.range(0); ++i) {
        const CosObj field = cos::getArrayItem(fields, i);
        append(order, field);
        const CosObj actions = put(field, "AA", cos::newDictionary(objects, false, 2));
        for (const auto& [trigger, script] :
            {std::pair{"C", "event.value = getField('field0').value * " + std::to_string(i)},
                {"F", "AFNumber_Format(2, 0, 0, 0, '$', true)"}}) {
            const CosObj action = put(actions, trigger, cos::newDictionary(objects, false, 2));
            put(action, "S", cos::newNameFromString(objects, false, "JavaScript"));
            put(action, "JS", string(objects, script));
        }
    }
    int value = 0;
    const auto commit = [&] {
        Forms.setFieldValue(
            Forms.getFieldByName(document, "field0"), string(objects, std::to_string(++value)));
    };
    commit(); // loads the engine and the fields
    for (auto _ : state)
        commit();
    const CosObj last = Forms.getFieldValue(
        Forms.getFieldByName(document, nameOf(static_cast<int>(state.range(0))).c_str()));
    if (cos::getStringBytes(last, nullptr) != std::to_string(value * state.range(0)))
        state.SkipWithError("the fields were not calculated");
    model::closeDoc(document);
}
BENCHMARK(recalculate)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

void deleteFields(benchmark::State& state)
{
    forEachName(state, [](PDDoc document, const std::string& name) {
        CPDFieldTree* tree = GetAllFields(document, true);
        tree->deleteFieldAnnots(FindFieldByName(tree, FormString::plain(name)));
    });
}
BENCHMARK(deleteFields)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}
