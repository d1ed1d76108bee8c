// Opening the dialogs that list a form's fields, and confirming a choice of half of them. Ten times
// the fields may take fifteen times as long.

#include "bench/text_forms.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/dialogs/select_fields_dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/hands.h"
#include "pellumo/view/view.h"

using namespace pellumo;

namespace {

// Whether the dialog answered as it should.
template <class Run> void timeDialog(benchmark::State& state, Run run)
{
    startViewer();
    ui::person().workInDialog = [] {
        ui::clickItem("OK");
        return false;
    };
    const auto count = static_cast<int>(state.range(0));
    const ViewDoc window = view::openDocWindow(newForm(count), nullptr);
    run(window, count); // the fields are read once
    for (auto _ : state)
        if (!run(window, count))
            state.SkipWithError("another answer came back");
    model::clearDocFlags(view::getPDFDocument(window), docModified);
    view::closeDoc(window);
}

void selectFields(benchmark::State& state)
{
    timeDialog(state, [](ViewDoc window, int count) {
        const CosDoc objects = model::getCosDoc(view::getPDFDocument(window));
        CosObj fields = cos::newArray(objects, false, count / 2);
        for (int i = 0; i < count; i += 2)
            append(fields, string(objects, nameOf(i)));
        std::uint32_t flags = 0;
        return CPropsSelFieldsDialog::run(
                   window, CPropsSelFieldsDialog::submit, fields, flags, 0, 0, true)
            && cos::getArrayLength(fields) == count / 2;
    });
}

void showOrHide(benchmark::State& state)
{
    timeDialog(state, [](ViewDoc window, int count) {
        const FormString last{nameOf(count - 1), FormString::pdfDocEncoding};
        FormString chosen;
        bool hide = false;
        return RunShowHideDialog(view::getPageView(window), last, chosen, true, hide)
            && chosen == last;
    });
}

BENCHMARK(selectFields)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(showOrHide)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}
