#include "forms/document/pageview/tabbing/tab_order_mode.h"

#include "forms/document/pageview/form_edit_mode.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pelu_view.h"

#include <set>

namespace {

std::set<ViewDoc> tabOrderModeDocs;

}

bool IsInTabOrderMode(ViewDoc view)
{
    return tabOrderModeDocs.contains(view);
}

void SetTabOrderMode(bool on, ViewDoc view)
{
    if (on)
        tabOrderModeDocs.insert(view);
    else
        tabOrderModeDocs.erase(view);
}

bool CanSetTabOrder(void*)
{
    const FormEditMode mode = GetFormEditMode(PeluView.getActiveViewDoc());
    return mode.active && !mode.preview;
}

void ToggleTabOrderMode(void*)
{
    if (!CanSetTabOrder(nullptr))
        return;
    const ViewDoc view = PeluView.getActiveViewDoc();
    const bool enters = !IsInTabOrderMode(view);
    if (enters)
        ShowAlertOnceByCode(view, IDS_TABORDER_INSTRUCTION3, "PeluForm:tabOrderInstruction3", true,
            static_cast<AlertIcon>(3));
    SetTabOrderMode(enters, view);
    InvalidatePageViewAnnots(PeluView.getPageView(view));
}

bool IsTabOrderModeMarked(void*)
{
    return IsInTabOrderMode(PeluView.getActiveViewDoc());
}
