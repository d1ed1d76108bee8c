// Working with the items of one list. Per item nothing may cost more in a long list than in a short
// one, and a key press in a list that is shown has to cost the same in both.

#include "bench/viewer.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/list_box/list_box_control.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <string>

namespace {

// A list box on screen, each other item of which exports something else than it shows.
class List {
public:
    // The order matters: the field's dictionary is completed and entered in the form first, then
    // load() lets the tree find it by its name. The items are set through the field, and the
    // window is opened last, when the list is already filled.
    explicit List(std::int64_t itemCount, const char* defaultAppearance = "/Helv 10 Tf 0 g")
    {
        pellumo::startViewer();
        PDDoc document = CoreTool.newScratchDoc();
        const CosDoc objects = PDModel.getCosDoc(document);
        const PDPage page
            = PDModel.createPage(document, -1, {0, 800 * fixedOne, 600 * fixedOne, 0});
        const PDAnnot widget = PDModel.createPageAnnot(
            page, -2, "Widget"_atom, {0, fixedFromInt(100), fixedFromInt(120), 0});
        PDModel.releasePage(page);
        const CosObj dictionary = PDModel.getAnnotCosObj(widget);
        // Ch is the type of all choice fields. Without an Ff entry that marks it as a combo box,
        // the field is a list box, which ListBoxEditControl needs.
        Cos.putDictEntry(dictionary, "FT"_atom, Cos.newName(objects, false, "Ch"_atom));
        Cos.putDictEntry(dictionary, "T"_atom, NewStringObject(objects, "list"));
        Cos.putDictEntry(dictionary, "DA"_atom, NewStringObject(objects, defaultAppearance));
        GetOrCreateDictEntry(dictionary, "MK"_atom);
        CPDFieldTree* tree = GetAllFields(document, true);
        Cos.insertArrayItem(
            GetOrCreateArrayEntry(tree->getFormDict(), "Fields"_atom), 0, dictionary);
        tree->load();
        field = dynamic_cast<CChoiceBasedField*>(FindFieldByName(tree, FormString::plain("list")));

        ChoiceOptionList items;
        for (std::int64_t i = 0; i < itemCount; ++i) {
            const std::string text = "item " + std::to_string(i);
            // The second string is the export value, and an empty one stands for none. Item 3
            // shows "item 3" and exports "xitem 3", while item 2 has only its shown text.
            items.options.push_back(
                {FormString::plain(text), i % 2 ? FormString::plain("x" + text) : FormString{}});
        }
        field->setOptionList(items);
        view_ = PeluView.openDocWindow(document, nullptr);
        pageView = PeluView.getPageView(view_);
    }

    CChoiceBasedField* field;
    PageView pageView;

private:
    ViewDoc view_; // stays open: the host has no way to close it for plug-ins
};

void selectAndDraw(benchmark::State& state, const char* defaultAppearance)
{
    List list{state.range(0), defaultAppearance};
    std::uint32_t item = 0;
    for (auto _ : state) {
        // 7 has no common factor with 100 or 10,000, so the selection visits every item before one
        // comes again. With 100 items it goes 7, 14, up to 98, then 5. Hence each commit brings a
        // real change.
        item = (item + 7) % static_cast<std::uint32_t>(state.range(0));
        list.field->commitSelection({item});
        list.field->regenerateAppearances({}, false);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK_CAPTURE(selectAndDraw, fixed size, "/Helv 10 Tf 0 g")
    ->Arg(100)
    ->Arg(10'000)
    ->Unit(benchmark::kMillisecond);
// A font size of 0 in the default appearance asks for automatic size, unlike the fixed 10 points
// above.
BENCHMARK_CAPTURE(selectAndDraw, automatic size, "/Helv 0 Tf 0 g")
    ->Arg(100)
    ->Arg(10'000)
    ->Unit(benchmark::kMillisecond);

// Each iteration creates a control of its own and draws it, so setting it up counts too. In
// pressKeys one control serves the whole run and is made before the clock starts.
void openList(benchmark::State& state)
{
    List list{state.range(0)};
    for (auto _ : state)
        ListBoxEditControl::create(*list.field->getWidget(0), list.pageView, true)->redraw();
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(openList)->Arg(100)->Arg(10'000)->Unit(benchmark::kMillisecond);

void pressKeys(benchmark::State& state)
{
    List list{state.range(0)};
    const auto control = ListBoxEditControl::create(*list.field->getWidget(0), list.pageView, true);
    constexpr std::uint16_t up = 30, down = 31;
    bool forward = true;
    for (auto _ : state) {
        control->keyDown(forward ? down : up, 0);
        const std::int32_t row = control->getCurrentIndex();
        // The walk turns round at both ends, so that a key press has a row to go to. Going down,
        // it keeps its direction while there is a row below: of 100 items, row 98 still leads on
        // to 99, where 100 < 100 fails and the next key is up. From then on it stays false until
        // row 0 sets it again.
        forward = row == 0 || (forward && row + 1 < static_cast<std::int32_t>(state.range(0)));
    }
}
BENCHMARK(pressKeys)->Arg(100)->Arg(10'000)->Unit(benchmark::kMicrosecond);

}
