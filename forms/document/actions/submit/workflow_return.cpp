#include "forms/document/actions/submit/workflow_return.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_additions.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/respondents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/xdp/data_files.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/host_time.h"
#include "forms/util/files/host_process.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/uitcore.h"

namespace {

// The same for each return of one person at one machine.
CAS::Text MakeAnonymousIdentityId()
{
    constexpr std::int32_t loginName = 0;
    CAS::Text identity = CAS::Text::own(PeluView.getIdentityText(loginName));
    identity.append(GetPrimaryMACAddressText());
    return BytesToHexText(ComputeMD5(identity.getBytes(CAS::TextFormat::userInterface)));
}

}

WorkflowReturn::WorkflowReturn(ViewDoc view, PDDoc document)
    : view_(view)
    , document_(document)
    , state_(GetOpenDocuments().getDocStateForDocument(document))
    , isReturn_(state_ && state_->getWorkflowState() == WorkflowState::distributedForm)
{
    if (!isReturn_)
        return;
    isFirstVersion_ = state_->getWorkflowText("version").utf8() == "1.0";
    submissionId_ = NewUniqueIdText();
    // People also send the file by themselves, to be sure.
    documentId_ = GetIdOfCopy(
        document_, HasUnsavedChanges(document_) ? DocIdPart::ofLastCopy : DocIdPart::changing);
}

bool WorkflowReturn::goesToCollection() const
{
    return isReturn_ && !isFirstVersion_
        && (state_->getWorkflowType() == 1 || state_->getWorkflowType() == 2);
}

CAS::Text WorkflowReturn::getCollectionURL() const
{
    return state_->getWorkflowText("destUrl");
}

bool WorkflowReturn::isOwnWorkflow() const
{
    return GetWorkflowStore().isOwnWorkflow(state_->getWorkflowText("workflowId"));
}

bool WorkflowReturn::isXFAForm() const
{
    return state_->refreshState() == 3;
}

bool WorkflowReturn::needsWholeForm()
{
    return !getAdditions().empty() || HasMendedScripts(document_);
}

const std::string& WorkflowReturn::getAdditions()
{
    if (!additions_)
        additions_ = DigestAdditions(document_);
    return *additions_;
}

bool WorkflowReturn::resolveIdentity()
{
    if (hasIdentity_ || isFirstVersion_)
        return true;
    if (!state_->getWorkflowBool("allowAnonymous")) {
        CAskIdentityDialog dialog{view_};
        if (dialog.run() != okItemId)
            return false;
        identityId_ = respondent_ = dialog.email;
        respondentName_ = dialog.name;
    }
    if (respondent_.isEmpty())
        identityId_ = MakeAnonymousIdentityId();
    hasIdentity_ = true;
    if (goesToCollection()) {
        answer_ = digestAnswer();
        const CAS::Text former
            = FindUnsentSubmission(state_->getWorkflowText("workflowId"), answer_);
        if (!former.isEmpty())
            submissionId_ = former;
    }
    return true;
}

// Of what this person says in the form.
CAS::Text WorkflowReturn::digestAnswer()
{
    std::string answer;
    for (const CAS::Text& text : {respondent_, respondentName_})
        answer.append(text.utf8()).append(1, '\0');
    for (const auto& [field, value] : CollectDataValues(document_))
        for (const CAS::Text& text : {field, value.text})
            answer.append(text.utf8()).append(1, '\0');
    answer += getAdditions();
    return BytesToHexText(ComputeMD5(answer));
}

bool WorkflowReturn::addMetadata(
    const CAS::Path& xmlData, const std::optional<std::string>& charset)
{
    if (!isReturn_)
        return true;
    if (!resolveIdentity())
        return false;
    const CAS::Text block = BuildFormsMetadataBlock(
        document_, respondentName_, respondent_, identityId_, submissionId_, documentId_);
    return AddCommentToXMLFile(
        xmlData, xqString(block.utf8()), xqString(charset.value_or(std::string())));
}

void WorkflowReturn::submitToCollection(CAS::File& data)
{
    if (!resolveIdentity())
        return;
    // Who saves the form now, and also mails that, has still answered once.
    if (!HasSignedField(document_)) {
        const DocFlagsGuard isNoChange{document_};
        if (markAsReturned())
            markAsBeingFilledIn();
    }
    state_->submitToCollection(data, submissionId_);
    NoteSubmittedAnswer(state_->getWorkflowText("workflowId"), answer_, submissionId_);
}

bool WorkflowReturn::markAsReturned()
{
    if (!isReturn_)
        return true;
    if (!resolveIdentity())
        return false;
    CAS::Cab record = state_->copyWorkflowRecord();
    record.putInt("state", WorkflowState::returnedForm);
    if (!isFirstVersion_) {
        CAS::Time now;
        now.setToNow();
        record.putText("respondent", respondent_);
        record.putText("respondentName", respondentName_);
        record.putText("submissionTime", CAS::Text::fromBytes(now.toString(1).c_str()));
        record.putText("submissionDate", CAS::Text::fromBytes(now.toString().c_str()));
        record.putText("submissionId", submissionId_);
        record.putText("documentId", documentId_);
        record.putText("identityId", identityId_);
        record.putBool("withoutScripts", !ESHFT || !ESHFT.isEngineEnabled());
        record.putText("submissionVersion", CAS::Text::fromBytes(GetHostVersionText().c_str()));
    }
    state_->storeWorkflowRecord(record, false);
    return true;
}

void WorkflowReturn::markAsBeingFilledIn()
{
    if (!isReturn_)
        return;
    state_->setWorkflowState(WorkflowState::distributedForm);
    if (PeluView.findViewDoc(document_))
        state_->messageBar.scheduleRefresh();
}
