// Drawing the appearances of 10,000 text fields anew, and libqpdf writing the file that they make.
// The first may take twice as long as the second.

#include "bench/viewer.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/cos/files.h"

// Has to stand before the first qpdf header, which reads it. Level 4 leaves out qpdf's old
// PointerHolder type in favour of std::shared_ptr.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <string>

namespace {

constexpr int fieldCount = 10'000;

// Fields of one line, each third of automatic size and in Helvetica, each third on the right.
class Form {
public:
    // The tree is fetched while the form is still empty, because it gives the form dictionary
    // whose Fields array takes the new fields. They are written straight into the objects, so
    // load() has to come last, when all their entries are in place.
    explicit Form(const std::string& font = "TiRo", bool isRich = false)
    {
        pellumo::startViewer();
        document_ = CoreTool.newScratchDoc();
        const CosDoc cosDocument = PDModel.getCosDoc(document_);
        const PDPage page
            = PDModel.createPage(document_, -1, {0, 800 * fixedOne, 600 * fixedOne, 0});
        tree_ = GetAllFields(document_, true);
        const CosObj fields = GetOrCreateArrayEntry(tree_->getFormDict(), "Fields"_atom);
        for (int i = 0; i < fieldCount; ++i) {
            // Every widget lies on the same spot, 120 by 20 points in the lower left corner. That
            // does no harm here, since the appearances are made per field and the page itself
            // isn't drawn.
            const PDAnnot widget = PDModel.createPageAnnot(
                page, -2, "Widget"_atom, {0, fixedFromInt(20), fixedFromInt(120), 0});
            const CosObj field = PDModel.getAnnotCosObj(widget);
            const auto putString = [&](Atom key, const std::string& text) {
                Cos.putDictEntry(field, key,
                    Cos.newString(
                        cosDocument, false, text.data(), static_cast<std::int32_t>(text.size())));
            };
            Cos.putDictEntry(field, "FT"_atom, Cos.newName(cosDocument, false, "Tx"_atom));
            // Q is 2 for right-aligned and 0 for left-aligned text. Together with DA this gives
            // three kinds by i % 3: field 0 is in Helvetica of automatic size on the left, field 1
            // in the given font at 10 points on the right, field 2 in the same font on the left.
            Cos.putDictEntry(
                field, "Q"_atom, Cos.newInteger(cosDocument, false, i % 3 == 1 ? 2 : 0));
            putString("T"_atom, "field" + std::to_string(i));
            putString("V"_atom, "value " + std::to_string(i));
            putString("DA"_atom, i % 3 == 0 ? "/Helv 0 Tf 0 g" : "/" + font + " 10 Tf 0 0 0.5 rg");
            if (isRich) {
                Cos.putDictEntry(
                    field, "Ff"_atom, Cos.newInteger(cosDocument, false, flagRichText));
                // The rich value spells the same text as V, "value 7" for field 7, but with the
                // number in bold and in another font, so that one line needs two fonts.
                putString("RV"_atom,
                    "<body><p>value <span style=\"font-weight:bold;font-family:'Myriad Pro'\">"
                        + std::to_string(i) + "</span></p></body>");
            }
            const CosObj look = GetOrCreateDictEntry(field, "MK"_atom);
            PutColorArray(look, "BC"_atom, {});
            Cos.insertArrayItem(fields, i, field);
        }
        PDModel.releasePage(page);
        tree_->load();
    }
    ~Form() { PDModel.closeDoc(document_); }

    void drawAll()
    {
        tree_->forEachField(true, [](CPDField* field) {
            field->regenerateAppearances({}, false);
            return true;
        });
    }

    void save(const std::string& path)
    {
        pellumo::cos::saveWhole(PDModel.getCosDoc(document_), path);
    }

private:
    PDDoc document_;
    // Borrowed from GetAllFields; this class never deletes it.
    CPDFieldTree* tree_;
};

// The form is built once, outside the timed loop, and the same fields are drawn again in each
// iteration. The font reaches only the two thirds of the fields that aren't in Helvetica.
void regenerate(benchmark::State& state, const char* font, bool isRich = false)
{
    Form form{font, isRich};
    for (auto _ : state)
        form.drawAll();
    state.SetItemsProcessed(state.iterations() * fieldCount);
}
BENCHMARK_CAPTURE(regenerate, standard fonts, "TiRo")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(regenerate, font of a code page, "WinCP1251+DejaVuSans")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(regenerate, missing font, "NoSuchFont")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(regenerate, rich text, "TiRo", true)->Unit(benchmark::kMillisecond);

void writeWithQpdf(benchmark::State& state)
{
    const std::string path = std::filesystem::temp_directory_path() / "pellumo-appearances.pdf";
    {
        // The inner block closes the form's document before qpdf opens the file. The fields are
        // drawn before saving, so that the file carries their appearances and qpdf has these to
        // write.
        Form form;
        form.drawAll();
        form.save(path);
    }
    for (auto _ : state) {
        state.PauseTiming();
        QPDF qpdf;
        // The file is read anew in each iteration while the clock stands still, so every writer
        // starts from a freshly loaded document.
        qpdf.processFile(path.c_str());
        qpdf.getAllObjects(); // so that reading doesn't count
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
