// One large form and many small ones are merged into a spreadsheet, each in two sizes: ten times
// the work may take at most 15 times as long.

#include "bench/text_forms.h"
#include "forms/document/formdata/spreadsheet/export_writers.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/testing/workbench.h"

using namespace pellumo;

namespace {

// The form is built and saved once, then copied under the names 0.pdf, 1.pdf and so on, so that
// only the export is timed.
void exportForms(benchmark::State& state)
{
    startViewer();
    const Workbench bench;
    const auto pathOf = [](const std::filesystem::path& file) {
        CAS::Path path;
        path.fromString(file.c_str(), CAS::PathSyntax::platform);
        return path;
    };
    const PDDoc document = newForm(static_cast<int>(state.range(1)));
    cos::saveWhole(model::getCosDoc(document), bench.folder / "form.pdf");
    model::closeDoc(document);
    std::vector<CAS::Path> inputs;
    for (int i = 0; i < state.range(0); ++i) {
        const std::filesystem::path copy = bench.folder / (std::to_string(i) + ".pdf");
        std::filesystem::copy_file(bench.folder / "form.pdf", copy);
        inputs.push_back(pathOf(copy));
    }
    const CAS::Path path = pathOf(bench.folder / "all.csv");
    for (auto _ : state) {
        CAS::File output;
        output.open(path, fileOpenWrite | fileOpenCreate);
        ExportFormDataFiles(output, path, inputs, nullptr, false);
    }
    // Read after the loop, so this is the size the last pass left. The unqualified call is found
    // through its path argument.
    state.counters["bytes"] = static_cast<double>(file_size(bench.folder / "all.csv"));
}
// Both pairs go from 1,000 fields in all to 10,000: the first by the size of one form, the second
// by the number of forms with ten fields each.
BENCHMARK(exportForms)
    ->ArgNames({"forms", "fields"})
    ->Args({1, 1'000})
    ->Args({1, 10'000})
    ->Args({100, 10})
    ->Args({1'000, 10})
    ->Unit(benchmark::kMillisecond);

}
