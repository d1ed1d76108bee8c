// Opening a form of 10,000 fields and listing every name and value: the PDF reader of the host, and
// libqpdf doing the same work. What counts is the ratio.

#include "pellumo/core/atoms.h"
#include "pellumo/core/host.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/objects.h"

// Has to stand before the include: qpdf's headers read it, and with 4 they leave out their old
// PointerHolder class in favour of std::shared_ptr.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <string>

using namespace pellumo;

namespace {

constexpr int fieldCount = 10'000;

// Returns the value rather than the dictionary, so that calls can be nested: the inner one adds a
// new dictionary to its parent, and the outer one then fills it.
CosObj put(CosObj dictionary, const char* key, CosObj value)
{
    cos::putDictEntry(dictionary, internAtom(key), value);
    return value;
}

CosObj string(CosDoc document, const std::string& text)
{
    // The length is passed along, so the text need not end at a zero byte. The string is a direct
    // object, stored inside whatever holds it.
    return cos::newString(document, false, text.data(), static_cast<std::int32_t>(text.size()));
}

// With what a typical producer writes for each text field: widget, border, colours, appearance.
void writeForm(const std::string& path)
{
    const CosDoc document = cos::newDocument();
    const auto name
        = [&](const char* text) { return cos::newNameFromString(document, false, text); };
    // Adds a quarter to each number, so that 50 becomes 50.25 and the reader has to parse
    // fractions rather than whole numbers. Inserting at the current length appends.
    const auto numbers = [&](std::initializer_list<int> values) {
        const CosObj array = cos::newArray(document, false, 4);
        for (const int value : values)
            cos::insertArrayItem(array, cos::getArrayLength(array),
                cos::newFixed(document, false, fixedFromInt(value) + fixedOne / 4));
        return array;
    };
    const auto dictionary
        = [&](bool indirect) { return cos::newDictionary(document, indirect, 4); };
    const CosObj form = put(cos::getDocRoot(document), "AcroForm", dictionary(true));
    const CosObj fields = put(form, "Fields", cos::newArray(document, true, fieldCount));
    for (int i = 0; i < fieldCount; ++i) {
        // Field and widget share one dictionary, as PDF allows for a field with a single widget.
        // It is indirect, so each field is an object of its own in the file.
        const CosObj field = dictionary(true);
        cos::insertArrayItem(fields, i, field);
        put(field, "Type", name("Annot"));
        put(field, "Subtype", name("Widget"));
        put(field, "FT", name("Tx"));
        put(field, "T", string(document, "field" + std::to_string(i)));
        put(field, "V", string(document, "value " + std::to_string(i)));
        put(field, "DA", string(document, "/Helv 10 Tf 0 g"));
        put(field, "Rect", numbers({50, 50, 150, 70}));
        put(put(field, "BS", dictionary(false)), "S", name("S"));
        put(put(field, "MK", dictionary(false)), "BC", numbers({0, 0, 0}));
        // To be read from the inside: AP is a direct dictionary in the field, N an indirect one in
        // AP, and BBox goes into N. With the field itself that makes two indirect objects a field,
        // or 20,000 for the whole form.
        put(put(put(field, "AP", dictionary(false)), "N", dictionary(true)), "BBox",
            numbers({0, 0, 100, 20}));
    }
    cos::saveWhole(document, path);
    cos::closeDocument(document);
}

// The form is written on the first call, after the host has been started, as the cos functions
// need it. The benchmarks get their path here before they do anything else, so neither step falls
// into the timed loops.
const std::string& formPath()
{
    static const std::string path = [] {
        startHost();
        const std::string result = std::filesystem::temp_directory_path() / "pellumo-bench.pdf";
        writeForm(result);
        std::atexit([] { std::filesystem::remove(formPath()); });
        return result;
    }();
    return path;
}

void openAndList(benchmark::State& state)
{
    const std::string& path = formPath();
    // A round covers the whole life of the document, from opening to closing, since a reader may
    // put off work until an object is asked for.
    for (auto _ : state) {
        CosDoc document = nullptr;
        if (cos::openFile(path, document) != cos::OpenResult::opened)
            return state.SkipWithError("the form doesn't open");
        const CosObj form = cos::getDictEntry(cos::getDocRoot(document), internAtom("AcroForm"));
        const CosObj fields = cos::getDictEntry(form, internAtom("Fields"));
        // The keys are turned into atoms once for each opening, not for each field.
        const Atom name = internAtom("T"), value = internAtom("V");
        for (std::int32_t i = 0; i < cos::getArrayLength(fields); ++i) {
            const CosObj field = cos::getArrayItem(fields, i);
            // The results are not used otherwise, so DoNotOptimize keeps the compiler from
            // dropping the reads.
            benchmark::DoNotOptimize(cos::getStringBytes(cos::getDictEntry(field, name), nullptr));
            benchmark::DoNotOptimize(cos::getStringBytes(cos::getDictEntry(field, value), nullptr));
        }
        cos::closeDocument(document);
    }
}
BENCHMARK(openAndList)->Unit(benchmark::kMillisecond);

void openAndListWithQpdf(benchmark::State& state)
{
    const std::string& path = formPath();
    for (auto _ : state) {
        // Lives for one round, so its destruction is timed like closeDocument in openAndList.
        QPDF qpdf;
        qpdf.processFile(path.c_str());
        // qpdf wants the slash as part of a key, unlike internAtom above.
        QPDFObjectHandle fields = qpdf.getRoot().getKey("/AcroForm").getKey("/Fields");
        for (int i = 0; i < fields.getArrayNItems(); ++i) {
            QPDFObjectHandle field = fields.getArrayItem(i);
            benchmark::DoNotOptimize(field.getKey("/T").getStringValue());
            benchmark::DoNotOptimize(field.getKey("/V").getStringValue());
        }
    }
}
BENCHMARK(openAndListWithQpdf)->Unit(benchmark::kMillisecond);

// The way of saving is a parameter, so that whole and incremental saving run through the same
// steps. The document is opened once and stays open across all rounds.
void changeAndSave(benchmark::State& state, void (*save)(CosDoc, const std::string&))
{
    CosDoc document = nullptr;
    cos::openFile(formPath(), document);
    // Saving to another file leaves the form itself as it was for the other benchmarks.
    const std::string target = formPath() + ".saved";
    for (auto _ : state) {
        // Each round puts a new string under the same key before it saves, so there is a change to
        // write while the number of entries in the root stays the same.
        put(cos::getDocRoot(document), "Changed", string(document, "once more"));
        save(document, target);
    }
    cos::closeDocument(document);
    std::filesystem::remove(target);
}
BENCHMARK_CAPTURE(changeAndSave, whole, cos::saveWhole)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeAndSave, incrementally, cos::saveIncrementally)
    ->Unit(benchmark::kMillisecond);

}
