/*
 * Handles the return of a filled-in form by mail or to a collection place. For mail,
 * checkEmailSubmit() reads the address of the request and keeps its parts in mail_, from which
 * getMailFields() later makes the message, filling in subject and text where the address gave
 * none. recordSubmission() notes the return in the recipient's workflow record.
 * submitToCollection() instead builds an address from the workflow's destination and queues the
 * data there.
 */
#include "forms/document/workflow/distribution/submit_buttons.h"
#include "forms/document/workflow/distribution/submit_script.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/support/uri.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/above/submit_request.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "forms/util/web/mailto.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

// A form that was filled in goes back to its author.

bool DocFormState::checkEmailSubmit(const SubmitRequest& request)
{
    // A request that isn't workflow mail leaves mail_ as it was.
    if (!(request.options & SubmitRequest::workflowMail))
        return false;
    mail_ = std::make_unique<MailFields>(ParseMailtoURL(request.url, request.requireMailUI));
    // Outside a workflow, mail that wouldn't be shown to the person first isn't handled here. The
    // fields are kept in mail_ even so.
    if (!mail_->showUI && getWorkflowState() == WorkflowState::none)
        return false;
    const int kind = refreshState();
    return kind == FormKind::pdfForm || kind == FormKind::xfaForm || kind == FormKind::unsavable;
}

MailFields DocFormState::getMailFields(bool isWebForm)
{
    // A copy, so the defaults below don't get into mail_ and are made afresh at the next call.
    MailFields fields = mail_ ? *mail_ : MailFields{};
    const bool asPDF = FormSubmitsAsPDF(*this);
    if (fields.subject.isEmpty()) {
        fields.subject
            = MakeUIStringText(asPDF ? IDS_TOOLBAR_SUBMIT_SUBJECT_WF : IDS_TOOLBAR_SUBMIT_SUBJECT);
        CAS::Path file;
        file.fromFile(PDModel.getDocFile(document_));
        // The text from the resources has a "%s" where the file's name belongs. A subject from the
        // address isn't touched, even if it contains "%s".
        fields.subject.replaceCString(
            "%s", asPDF ? GetFileName(file) : file.getNameAsText(CAS::PathName::fileName));
    }
    if (!fields.body.isEmpty())
        return fields;
    if (asPDF) {
        // The subject is complete by now, so it can open the text, followed by an empty line.
        fields.body = fields.subject;
        fields.body.append(CAS::Text::fromBytes("\n\n"));
        fields.body.append(MakeUIStringText(getWorkflowState() == WorkflowState::distributedForm
                ? IDS_TOOLBAR_SUBMIT_BODY_WF
                : IDS_TOOLBAR_SUBMIT_BODY_PDF));
    } else {
        fields.body.append(MakeUIStringText(IDS_TOOLBAR_SUBMIT_BODY1));
        // Web forms get the first part alone.
        if (!isWebForm)
            for (const UIStringId part : {IDS_TOOLBAR_SUBMIT_BODY2, IDS_TOOLBAR_SUBMIT_BODY3})
                fields.body.append(MakeUIStringText(part));
    }
    return fields;
}

void DocFormState::recordSubmission(const SubmitRequest& request)
{
    const CAS::Text workflowId = getWorkflowText("workflowId");
    // Nothing is noted for a form without a workflow id or one that doesn't submit by mail.
    if (!(request.options & SubmitRequest::workflowMail) || workflowId.isEmpty()
        || !survey.hasEmailSubmit(false))
        return;
    WorkflowStore& workflows = GetWorkflowStore();
    const CAS::Text recipientId = MakeRecipientWorkflowId(workflowId);
    {
        // Held from finding the record until it is stored, so that no other change comes between.
        // The block ends before the listeners are told, so they run without the lock.
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(recipientId);
        // Without a record for the recipient there is nothing to add to, and no listener is told.
        if (!record.handle())
            return;
        HeaderCab submission{";"};
        const CAS::Text now = CurrentDateText();
        submission.entries().putText("time", now);
        submission.entries().putText(
            "status", CAS::Text::fromInt(CWorkflowInfo::CSubmissionInfo::accepted));
        // The time and status become one text with ";" between them, stored under the encoded time
        // as its key.
        CAS::Text entry = CAS::Text::fromUTF8(submission.serialize());
        GetOrCreateCab(record, "submitHistory").putText(EncodeNameChars(now.utf8()), entry);
        workflows.commitStore();
    }
    workflows.notifyListeners(WorkflowEvent::changed, &recipientId);
}

void DocFormState::submitToCollection(CAS::File& data, const CAS::Text& submissionId)
{
    CAS::Path form, file;
    form.fromFile(PDModel.getDocFile(document_));
    file.fromFile(data.handle());
    const std::string dataName = GetFileName(file).utf8();
    std::string url = getWorkflowText("destUrl").utf8();
    // The parts below are simply appended, so the folder must end in a slash: "in" becomes "in/",
    // and "in/Responses/" for a server.
    if (!url.ends_with('/'))
        url += '/';
    if (getWorkflowType() == WorkflowType::server)
        url += "Responses/";
    // Only the file name is escaped, not the folder. With form name "order", id "7" and data in
    // "data.xml" it is "order_7.xml". For data without a dot, rfind gives npos, which min() cuts
    // to the length, so the ending is empty rather than out of range.
    url += URIEscape(form.getNameAsText(CAS::PathName::fileName).utf8() + "_" + submissionId.utf8()
        + dataName.substr(std::min(dataName.rfind('.'), dataName.size())));
    CAS::Text address = CAS::Text::fromUTF8(url);
    bool isQueued = false;
    // isQueued stays false if the call fails, so a host error and a plain refusal both lead to the
    // alert; for a refusal the error is 0.
    const std::int32_t error = tryHost(
        [&] { isQueued = QueueSubmission(getWorkflowText("workflowId"), data, address); });
    if (isQueued)
        messageBar.showNotice(MakeUIStringText(IDS_SHAREDWF_DATA_QUEUED));
    else
        ShowErrorAlertByCode(getViewDoc(), IDS_ERROR_FAILED_SUBMIT_TO_SYNC, error);
}
