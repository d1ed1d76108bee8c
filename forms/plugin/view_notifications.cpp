#include "forms/plugin/view_notifications.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

void OnViewDocReset(PDDoc document, void*)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (!view)
        return;
    SetAutoFillKeepEntries(view, true);
    ClearTextSelection(view);
    PeluView.clearFocusAnnot(PeluView.getPageView(view));
}

void OnToolChanged(ViewDoc view, Tool previous, Tool now, void*)
{
    if (!view || !now)
        return;
    if (previous && PeluView.getToolType(previous) == "Authoring"_atom)
        PeluViewUserInterface.leaveAuthoringUI(view, false);
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        state->onToolChanged(now);
}
