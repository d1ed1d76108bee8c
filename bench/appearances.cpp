// Drawing the appearances of 10,000 text fields anew, and libqpdf writing the file that they make.
// The first has to be no slower than the second.

#include "forms/appearance/default_appearance.h"
#include "forms/appearance/default_resources.h"
#include "forms/appearance/field_text.h"
#include "forms/appearance/widget_appearance.h"
#include "forms/host/exported_entries.h"
#include "forms/ui/textedit/exported_entries.h"
#include "forms/util/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/cos/files.h"
#include "pellumo/testing/host_test.h"

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <benchmark/benchmark.h>

namespace {

constexpr int fieldCount = 10'000;

class Form {
public:
    Form()
    {
        pellumo::startHost();
        pellumo::connectTables();
        ExportTextEditEntries();
        static std::vector<TableRoutine> textServices{nullptr};
        textServices.insert(textServices.end(), exportedRoutines<PeluTextServicesTable>(),
            exportedRoutines<PeluTextServicesTable>() + 43);
        PeluTextServicesTable::routines = textServices.data();

        document_ = CoreTool.newScratchDoc();
        const PDPage page
            = PDModel.createPage(document_, -1, {0, 800 * fixedOne, 600 * fixedOne, 0});
        const CosDoc cosDocument = PDModel.getCosDoc(document_);
        for (int i = 0; i < fieldCount; ++i) {
            const std::string_view appearance
                = i % 3 == 0 ? "/Helv 0 Tf 0 g" : "/TiRo 10 Tf 0 0 0.5 rg";
            const PDAnnot widget = PDModel.createPageAnnot(
                page, -2, "Widget"_atom, {0, fixedFromInt(20), fixedFromInt(120), 0});
            widgets_.push_back(PDModel.getAnnotCosObj(widget));
            Cos.putDictEntry(widgets_.back(), "DA"_atom,
                Cos.newString(cosDocument, false, appearance.data(), appearance.size()));
        }
        PDModel.releasePage(page);
    }
    ~Form() { PDModel.closeDoc(document_); }

    // As the widget of a text field does it.
    void drawAll(int round)
    {
        for (std::size_t i = 0; i < widgets_.size(); ++i) {
            const CosObj widget = widgets_[i];
            const CosDoc document = PDModel.getCosDoc(document_);
            const FixedRect rect = GetRectEntry(widget, "Rect"_atom);
            TextAttributes attributes;
            ParseDefaultAppearance(Cos.getDictEntry(widget, "DA"_atom), attributes);
            attributes.font = MapFontAliasToBaseName(attributes.fontResource);
            TextEditAttrs text = TextAttrsFromDA(attributes);
            text.vAlign = TextEditAttrs::middle;
            text.hAlign = i % 3 == 1 ? TextEditAttrs::right : TextEditAttrs::left;
            text.hasLineMetrics = GetDAFontLineMetrics(document, attributes.font, text);

            WidgetAppearanceContext appearance{&rect, 0, document};
            appearance.drawFrame(nullptr, {.borderColor = {}});
            appearance.beginVariableText();
            FixedRect inner = rect;
            appearance.clipToBox(inner, fixedOne);
            appearance.drawSingleLineText({2 * fixedOne, fixedOne, 2 * fixedOne, fixedOne}, text,
                FormString{"value " + std::to_string(i + round), FormString::pdfDocEncoding});
            appearance.restoreState();
            appearance.endVariableText();
            Cos.putDictEntry(
                GetOrCreateDictEntry(widget, "AP"_atom), "N"_atom, appearance.finish());
        }
    }

    void save(const std::string& path)
    {
        pellumo::cos::saveWhole(PDModel.getCosDoc(document_), path);
    }

private:
    PDDoc document_;
    std::vector<CosObj> widgets_;
};

void regenerate(benchmark::State& state)
{
    Form form;
    int round = 0;
    for (auto _ : state)
        form.drawAll(++round);
    state.SetItemsProcessed(state.iterations() * fieldCount);
}
BENCHMARK(regenerate)->Unit(benchmark::kMillisecond);

void writeWithQpdf(benchmark::State& state)
{
    const std::string path = std::filesystem::temp_directory_path() / "pellumo-appearances.pdf";
    {
        Form form;
        form.drawAll(0);
        form.save(path);
    }
    for (auto _ : state) {
        state.PauseTiming();
        QPDF qpdf;
        qpdf.processFile(path.c_str());
        const std::string target = path + ".written";
        state.ResumeTiming();
        QPDFWriter writer{qpdf, target.c_str()};
        writer.write();
    }
    std::filesystem::remove(path);
    std::filesystem::remove(path + ".written");
}
BENCHMARK(writeWithQpdf)->Unit(benchmark::kMillisecond);

}
