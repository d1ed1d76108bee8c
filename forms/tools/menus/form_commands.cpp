#include "forms/tools/menus/form_commands.h"

#include "forms/document/formdata/form_reset.h"
#include "forms/document/pageview/annot_focus.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/datasets/data_set_files.h"
#include "forms/tools/dialogs/dialogs.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Runs once, when the data set has had the time to appear.
void ArrangeCompiledDataSet(void* document)
{
    PeluView.unregisterIdleProc(hostCallback<ArrangeCompiledDataSet>(), document);
    ViewOfDocFile shown{.document = static_cast<PDDoc>(document)};
    FindViewForDocFile(shown);
    if (shown.view)
        PeluView.selectWindow(PeluView.getViewDocWindow(shown.view));
}

}

void ClearFormCommand(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    if (!view)
        return;
    PeluView.clearSelection(view, true);
    ResetFormFieldsInView(view, Cos.getNullObject(), true);
    TellOfDataWithoutFields(PeluView.getPDFDocument(view));
}

bool ClearFormEnabled(void*)
{
    const ViewDoc view = PeluView.getActiveViewDoc();
    DocFormState* state = view ? GetOpenDocuments().getDocStateForView(view) : nullptr;
    if (!state || !HasFieldsAnywhere(PeluView.getPDFDocument(view))
        || !CanFillInForm(nullptr, view))
        return false;
    const std::uint32_t workflow = state->getWorkflowState();
    return workflow != 2 && workflow != 5 && workflow != 6;
}

void CompileReturnedFormsCommand(void*)
{
    const ViewDoc active = PeluView.getActiveViewDoc();
    if (active)
        CommitFocusedListBox(active);
    CompileDataChoice choice;
    if (!RunCompileDataDialog(active, choice))
        return;
    // A file that is on screen is not opened a second time: the person would not see what is added.
    ViewOfDocFile shown{.path = choice.dataSet, .document = choice.openDataSet};
    FindViewForDocFile(shown);
    const PDDoc dataSet = shown.document ? shown.document : OpenDataSet(choice.dataSet);
    if (!dataSet)
        return;

    const CAS::Text added = AddReturnedFormsToDataSet(dataSet, choice.forms);
    const ViewDoc view = shown.view ? shown.view : PeluView.openDocWindow(dataSet, nullptr);
    const auto name = added.getBytes(CAS::TextFormat::markedUTF16);
    HostNameRecord entry;
    entry.bytes = name.data();
    entry.length = static_cast<std::uint32_t>(name.size());
    PeluViewUserInterface.showDataSetEntry(view, entry);
    constexpr std::int32_t period = 500;
    PeluView.registerIdleProc(hostCallback<ArrangeCompiledDataSet>(), dataSet, period);
}
