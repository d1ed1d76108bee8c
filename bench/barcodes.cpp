// Drawing a barcode of 1,000 bytes anew, and libzint making a picture of it with modules of the
// same size. The first may take twice as long as the second.

#include "bench/viewer.h"
#include "forms/fields/kinds/barcode/paperform/pmd_barcode.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <zint.h>

#include <cstdlib>
#include <random>

namespace {

constexpr int moduleDots = 6;

// The allocator keeps freed memory for both, as it does by itself once a process has freed a large
// block. Else whichever runs first pays for fresh pages each time.
const bool keepsMemory = mallopt(M_MMAP_THRESHOLD, 16 << 20) && mallopt(M_TRIM_THRESHOLD, 32 << 20);

std::string makeData()
{
    std::minstd_rand random;
    std::string data;
    while (data.size() < 1000)
        data += random() % 8 ? static_cast<char>('a' + random() % 26) : '\t';
    return data;
}

void redraw(benchmark::State& state, const char* symbology)
{
    pellumo::startViewer();
    const PDDoc document = CoreTool.newScratchDoc();
    const CosDoc objects = PDModel.getCosDoc(document);
    const FixedRect box{0, fixedFromInt(600), fixedFromInt(600), 0};
    const PDPage page = PDModel.createPage(document, -1, box);
    const PDAnnot widget = PDModel.createPageAnnot(page, -2, "Widget"_atom, box);
    const CosObj description = Cos.newDictionary(objects, true, 2);
    Cos.putDictEntry(
        description, "Symbology"_atom, Cos.newNameFromString(objects, false, symbology));
    Cos.putDictEntry(description, "XSymWidth"_atom, Cos.newInteger(objects, false, moduleDots));
    Cos.putDictEntry(PDModel.getAnnotCosObj(widget), "PMD"_atom, description);

    const CAS::Text value = CAS::Text::fromBytes(makeData().c_str());
    CAS::Text error;
    for (auto _ : state)
        PMDBarcode{}.renderWidgetAppearance(widget, value.handle(), 0, &error);
    if (!error.isEmpty())
        state.SkipWithError(error.utf8().c_str());
    PDModel.releasePage(page);
    PDModel.closeDoc(document);
}

void library(benchmark::State& state, int symbology, int level)
{
    const std::string data = makeData();
    for (auto _ : state) {
        zint_symbol* symbol = ZBarcode_Create();
        symbol->symbology = symbology;
        symbol->option_1 = level;
        symbol->scale = moduleDots / 2.0;
        symbol->output_options = BARCODE_QUIET_ZONES;
        if (symbology == BARCODE_PDF417) { // rows of two modules
            symbol->input_mode = HEIGHTPERROW_MODE;
            symbol->height = 2;
        }
        if (ZBarcode_Encode_and_Buffer(symbol, reinterpret_cast<const unsigned char*>(data.data()),
                static_cast<int>(data.size()), 0)
            >= ZINT_ERROR)
            state.SkipWithError(symbol->errtxt);
        ZBarcode_Delete(symbol);
    }
}

}

BENCHMARK_CAPTURE(redraw, PDF417, "PDF417");
BENCHMARK_CAPTURE(library, PDF417, BARCODE_PDF417, 4);
BENCHMARK_CAPTURE(redraw, QRCode, "QRCode");
BENCHMARK_CAPTURE(library, QRCode, BARCODE_QRCODE, 1);
BENCHMARK_CAPTURE(redraw, DataMatrix, "DataMatrix");
BENCHMARK_CAPTURE(library, DataMatrix, BARCODE_DATAMATRIX, -1);
