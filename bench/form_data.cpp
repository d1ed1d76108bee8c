// The whole program that imports or types 10,000 values and saves stands beside MuPDF (mupdf-tools)
// setting, drawing and saving them: what counts is the ratio. The export is measured for forms of
// two sizes, with a list that excludes half of the fields: what counts is that the time for each
// field stays.

#include "bench/text_forms.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "pellumo/testing/workbench.h"

using namespace pellumo;

namespace {

void importAndSave(benchmark::State& state)
{
    const Workbench bench;
    std::string data = "%FDF-1.2\n1 0 obj <</FDF <</Fields [";
    for (int i = 0; i < 10'000; ++i)
        data += "<</T (" + nameOf(i) + ") /V (new " + std::to_string(i) + ")>>\n";
    bench.write("data.fdf", data + "]>> >> endobj trailer <</Root 1 0 R>>\n%%EOF\n");
    runProgram(state,
        "cd " + bench.folder.string() + " && " + programPath() + " " + formPath()
            + " import data.fdf save out.pdf");
}
BENCHMARK(importAndSave)->UseRealTime()->Unit(benchmark::kMillisecond);

void typeAndSave(benchmark::State& state)
{
    const Workbench bench;
    std::string commands;
    for (int i = 0; i < 10'000; ++i)
        commands += "type " + nameOf(i) + " new" + std::to_string(i) + "\n";
    bench.write("commands", commands + "save out.pdf\n");
    runProgram(state,
        "cd " + bench.folder.string() + " && " + programPath() + " " + formPath() + " <commands");
}
BENCHMARK(typeAndSave)->UseRealTime()->Unit(benchmark::kMillisecond);

void setAndSaveWithMuPDF(benchmark::State& state)
{
    const Workbench bench;
    bench.write("fill.js", R"(
        var form = new PDFDocument(scriptArgs[0]), count = 0;
        for (var i = 0; i < form.countPages(); ++i) {
            var page = form.loadPage(i);
            page.getWidgets().forEach(function (widget) { widget.setTextValue('new ' + count++) });
            page.update();
        }
        if (count != 10000) quit(1);
        form.save('out.pdf');)");
    runProgram(state, "cd " + bench.folder.string() + " && mutool run fill.js " + formPath());
}
BENCHMARK(setAndSaveWithMuPDF)->UseRealTime()->Unit(benchmark::kMillisecond);

void exportAllButHalf(benchmark::State& state)
{
    startViewer();
    const Workbench bench;
    CAS::Path path;
    path.fromString((bench.folder / "data.fdf").c_str(), CAS::PathSyntax::platform);
    const auto count = static_cast<int>(state.range(0));
    const PDDoc document = newForm(count);
    const CosDoc objects = model::getCosDoc(document);
    const CosObj excluded = cos::newArray(objects, false, count / 2);
    for (int i = 0; i < count; i += 2)
        append(excluded, string(objects, nameOf(i)));
    for (auto _ : state)
        SaveFDFToFile(BuildFDF(nullptr, document, excluded, {.include = false}).get(), path);
    model::closeDoc(document);
}
BENCHMARK(exportAllButHalf)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

}
