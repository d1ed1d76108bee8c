#include "forms/actions/submit/mailto.h"
#include "forms/host/tables/host_calls.h"
#include "forms/workflow/datasets/tracked_data_set.h"
#include "forms/workflow/state/review_state.h"
#include "forms/workflow/state/workflow_metadata.h"
#include "forms/workflow/workflow_cabinet.h"
#include "forms/workflow/workflow_manager.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_view.h"

// No document has a workflow record or a bar yet, nor are its fields examined.

DocFormState::DocFormState(PDDoc document, bool isInWindow)
    : document_{document}
    , hasOpened_{!isInWindow}
{
}
DocFormState::~DocFormState() = default;
ViewDoc DocFormState::getViewDoc() const
{
    return PeluView.findViewDoc(document_);
}
int DocFormState::refreshState()
{
    return FormKind::unknown;
}
void DocFormState::setStateCode(int) { }
void DocFormState::attachView(ViewDoc, bool) { }
std::uint32_t DocFormState::getWorkflowState() const
{
    return WorkflowState::none;
}
void DocFormState::setWorkflowState(std::uint32_t) { }
std::int32_t DocFormState::getWorkflowType() const
{
    return WorkflowType::email;
}
CAS::Text DocFormState::getWorkflowText(const char*) const
{
    return {};
}
std::int32_t DocFormState::getWorkflowInt(const char*, std::int32_t fallback) const
{
    return fallback;
}
bool DocFormState::getWorkflowBool(const char*) const
{
    return false;
}
CAS::Cab DocFormState::copyWorkflowRecord() const
{
    return {};
}
void DocFormState::storeWorkflowRecord(const CAS::Cab&, bool)
{
    raiseHostError(errNotSupported);
}
void DocFormState::handleDocumentOpen(bool) { }
void DocFormState::onPageViewShown(PageView) { }
void DocFormState::onToolChanged(Tool, Tool) { }
void DocFormState::onViewClosing()
{
    if (fieldNamePopup)
        fieldNamePopup->close();
}
void DocFormState::onTrackedFormReopened() { }
void DocFormState::setFieldsDetected(bool) { }
bool DocFormState::isMessageBarActive()
{
    return false;
}
Atom DocFormState::getMessageBarToolbar()
{
    return Atom::none;
}
HostImageRecord* DocFormState::getMessageBarIcon()
{
    return nullptr;
}
CAS::Text DocFormState::getMessageBarInstructions()
{
    return {};
}
CAS::Text DocFormState::getMessageBarDescription()
{
    return {};
}
std::int32_t DocFormState::getMessageBarPriority()
{
    return 0;
}
void DocFormState::scheduleRefresh() { }
void DocFormState::setupColours() { }
void DocFormState::setRuntimeHighlight(bool) { }
void DocFormState::setRequiredHighlight(bool) { }

void MaybeShowSaveWarning(DocFormState&) { }
CAS::Text GetWorkflowCabinetText(PDDoc, const char*)
{
    return {};
}
void MarkAsWorkflowEnvelope(PDDoc) { }
void ToggleHighlightFieldsCommand(void*) { }
bool HighlightFieldsEnabled(void*)
{
    return false;
}
bool HighlightFieldsMarked(void*)
{
    return false;
}
