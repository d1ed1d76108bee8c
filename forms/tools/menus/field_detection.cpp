#include "forms/tools/menus/field_detection.h"

#include "forms/document/workflow/open_documents.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

constexpr std::uint32_t documentChanged = 0x3;
constexpr std::uint32_t documentNeedsNewFile = 0x8;

struct HostMenuItem {
    MenuItem item = PeluView.acquireMenuItem(PeluView.getMenubar(), "Zorvik:FindsFormFields");

    HostMenuItem() = default;
    HostMenuItem(const HostMenuItem&) = delete;
    HostMenuItem& operator=(const HostMenuItem&) = delete;
    ~HostMenuItem()
    {
        if (item)
            PeluView.releaseMenuItem(item);
    }
};

DocFormState* stateOf(ViewDoc view)
{
    return GetOpenDocuments().getDocStateForView(view);
}

// Not the fields of a form that is already on its way to other people.
bool mayChangeFields(const DocFormState* state)
{
    const std::uint32_t workflow = state ? state->getWorkflowState() : 0;
    return state && workflow != 2 && workflow != 4 && workflow != 5 && workflow != 6;
}

// False when the person doesn't want to, or it fails.
bool saveChanges(ViewDoc view)
{
    const std::uint32_t flags = PDModel.getDocFlags(PeluView.getPDFDocument(view));
    if (!(flags & documentChanged))
        return true;
    constexpr int cancel = 2;
    if (AskWithTwoButtonsByCode(
            nullptr, IDS_AUTO_DETECT_SAVE_DOC, IDS_SAVE, IDS_CANCEL_BUTTON, questionIcon)
        == cancel)
        return false;
    return flags & documentNeedsNewFile ? PeluView.saveDocAs(view) : PeluView.saveDoc(view);
}

}

bool CanRunFieldDetection(ViewDoc view)
{
    if (view && !mayChangeFields(stateOf(view)))
        return false;
    const HostMenuItem command;
    return command.item && PeluView.isMenuItemEnabled(command.item);
}

void ExecuteFieldDetectionCommand()
{
    if (const HostMenuItem command; command.item)
        PeluView.executeMenuItem(command.item);
}

bool RunFieldDetection(ViewDoc view)
{
    if (!view || !CanRunFieldDetection(view) || !saveChanges(view))
        return false;
    ExecuteFieldDetectionCommand();
    if (DocFormState* state = stateOf(view))
        state->forgetKind();
    PeluViewUserInterface.afterFieldDetection(view, false);
    return true;
}
