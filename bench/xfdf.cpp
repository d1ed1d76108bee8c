// Annotations to XFDF and back, each with an appearance that names an object of its own twice and
// one of all. Ten times as many may take at most fifteen times as long.

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/xfa_form/fdf/xml_data_files.h"
#include "forms/plugin/plugin.h"
#include "pellumo/core/atoms.h"
#include "pellumo/core/host.h"
#include "pellumo/core/plugin_loader.h"
#include "pellumo/testing/workbench.h"

#include <benchmark/benchmark.h>

using namespace pellumo;

namespace {

// Object 1 is the catalog and 2 the form that all share. Each annotation then takes two numbers,
// an odd one for its normal appearance and the next for its own object: a count of 2 gives 3 and
// 4, then 5 and 6.
std::string fdfOf(std::int64_t count)
{
    const auto form = [](std::int64_t number, const std::string& entries) {
        // The length counts "0 0 m 9 9 l S" without the line end before endstream: 13 bytes.
        // Whoever changes the drawing must change it too.
        return std::to_string(number) + " 0 obj <</Subtype/Form/BBox[0 0 9 9]" + entries
            + "/Length 13>>stream\n0 0 m 9 9 l S\nendstream endobj\n";
    };
    std::string annotations, objects = form(2, "");
    for (std::int64_t number = 3; number < 3 + 2 * count; number += 2) {
        const std::string own = std::to_string(number + 1) + " 0 R";
        annotations += "<</Subtype/Stamp/Page 0/Rect[0 0 9 9]/C[1 0 0]/Contents(Note)/AP<</N "
            + std::to_string(number) + " 0 R/D " + own + ">>>>";
        objects += form(number, "/Resources<</XObject<</A 2 0 R/B " + own + ">>>>")
            + form(number + 1, "");
    }
    // FDF needs no cross-reference table, so no offsets have to be computed.
    return "%FDF-1.2\n1 0 obj <</FDF<</Annots[" + annotations + "]>>>> endobj\n" + objects
        + "trailer <</Root 1 0 R>>\n";
}

void convertAnnotations(benchmark::State& state, bool isImport)
{
    // Static, so host and plugin start once for all sizes and both directions. The comma keeps
    // their order: the host has to run before the plugin is loaded.
    [[maybe_unused]] static const bool started = (startHost(), loadPlugin(PeluPluginMain).empty());
    const Workbench bench;
    bench.write("data.fdf", fdfOf(state.range(0)));
    CAS::Path source, xfdf;
    source.fromPathValue(internAtom("POSIXPath"), (bench.folder / "data.fdf").c_str());
    xfdf.fromPathValue(internAtom("POSIXPath"), (bench.folder / "data.xfdf").c_str());
    const OwnedFDF data = OpenFDFFile(source);
    const auto write
        = [&] { return XFAExportAnnotsAsXFDF(xfdf.fileSystem(), xfdf.handle(), data.get()); };
    const auto read = [&] {
        return OwnedFDF{XFAConvertXMLFileToPDFTree(xfdf.fileSystem(), xfdf.handle())} != nullptr;
    };
    // Written once outside the timing, because the import needs a file to read. The export then
    // writes to the same path again and again.
    write();
    for (auto _ : state) {
        // An import also frees its tree within the timing, as the temporary OwnedFDF ends before
        // read returns.
        if (!(isImport ? read() : write()))
            state.SkipWithError("the conversion failed");
    }
}
BENCHMARK_CAPTURE(convertAnnotations, export, false)
    ->Arg(1000)
    ->Arg(10'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(convertAnnotations, import, true)
    ->Arg(1000)
    ->Arg(10'000)
    ->Unit(benchmark::kMillisecond);

}
