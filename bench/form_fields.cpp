// Forms of many fields through the plug-in. The whole program that lists every field with its value
// stands beside qpdf doing the same on the same file: what counts is the ratio. Commits,
// calculations and deletions are measured for forms of two sizes: what counts is that the time for
// each field stays.

#include "forms/fields/tree/field_tree.h"
#include "forms/plugin/plugin.h"
#include "pellumo/api/forms.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/host.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <numeric>
#include <random>
#include <string>
#include <vector>

using namespace pellumo;

namespace {

constexpr int fieldsOnPage = 20;

void startViewer()
{
    [[maybe_unused]] static const bool started = [] {
        startHost();
        if (const std::string failure = loadPlugin(PeluPluginMain); !failure.empty())
            std::abort();
        return true;
    }();
}

std::string nameOf(int field)
{
    return "field" + std::to_string(field);
}

CosObj string(CosDoc document, const std::string& text)
{
    return cos::newString(document, false, text.data(), static_cast<std::int32_t>(text.size()));
}

CosObj put(CosObj dictionary, const char* key, CosObj value)
{
    cos::putDictEntry(dictionary, internAtom(key), value);
    return value;
}

void append(CosObj array, CosObj item)
{
    cos::insertArrayItem(array, cos::getArrayLength(array), item);
}

// Text fields, written as a typical producer does.
PDDoc newForm(int fieldCount)
{
    const PDDoc document = model::newScratchDoc();
    const CosDoc objects = model::getCosDoc(document);
    const auto dictionary = [&](bool indirect) { return cos::newDictionary(objects, indirect, 8); };
    const auto name
        = [&](const char* text) { return cos::newNameFromString(objects, false, text); };
    const CosObj form = put(cos::getDocRoot(objects), "AcroForm", dictionary(true));
    const CosObj fields = put(form, "Fields", cos::newArray(objects, true, fieldCount));
    CosObj annotations = nullptr;
    for (int i = 0; i < fieldCount; ++i) {
        if (i % fieldsOnPage == 0) {
            const PDPage page = model::createPage(
                document, i / fieldsOnPage - 1, {0, fixedFromInt(842), fixedFromInt(595), 0});
            annotations = put(
                model::getPageCosObj(page), "Annots", cos::newArray(objects, false, fieldsOnPage));
            model::releasePage(page);
        }
        const CosObj field = dictionary(true);
        append(fields, field);
        append(annotations, field);
        put(field, "Type", name("Annot"));
        put(field, "Subtype", name("Widget"));
        put(field, "FT", name("Tx"));
        put(field, "T", string(objects, nameOf(i)));
        put(field, "V", string(objects, "value " + std::to_string(i)));
        put(field, "DA", string(objects, "/Helv 10 Tf 0 g"));
        const CosObj rect = put(field, "Rect", cos::newArray(objects, false, 4));
        for (const int side : {50, 30 * (i % fieldsOnPage), 250, 30 * (i % fieldsOnPage) + 20})
            append(rect, cos::newInteger(objects, false, side));
        put(put(put(field, "AP", dictionary(false)), "N", dictionary(true)), "BBox", rect);
    }
    return document;
}

const std::string& formPath()
{
    static const std::string path = [] {
        startViewer();
        const std::string result = std::filesystem::temp_directory_path() / "pellumo-fields.pdf";
        const PDDoc document = newForm(10'000);
        cos::saveWhole(model::getCosDoc(document), result);
        model::closeDoc(document);
        std::atexit([] { std::filesystem::remove(formPath()); });
        return result;
    }();
    return path;
}

void runProgram(benchmark::State& state, const std::string& command)
{
    for (auto _ : state)
        if (std::system((command + " >/dev/null").c_str()) != 0)
            return state.SkipWithError("the program failed");
}

void listFields(benchmark::State& state)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pellumo";
    runProgram(state, program.string() + " " + formPath() + " fields");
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
        tree->deleteFieldAnnots(
            FindFieldByName(tree, FormString(name, FormString::pdfDocEncoding)));
    });
}
BENCHMARK(deleteFields)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}
