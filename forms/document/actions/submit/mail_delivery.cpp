#include "forms/document/actions/submit/submission.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/web/mailto.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/send_mail.h"

namespace {

CAS::Cab makeMessage(const MailFields& fields, const CAS::Path& attachment, ViewDoc view)
{
    constexpr std::size_t longestText = 65536;
    constexpr std::int32_t errTextTooLong = 3;
    if (fields.subject.utf16Length() > longestText || fields.body.utf16Length() > longestText)
        raiseHostError(errTextTooLong);
    CAS::Cab message = CAS::Cab::create();
    message.putText("to", fields.to);
    message.putText("cc", fields.cc);
    message.putText("bcc", fields.bcc);
    message.putText("subject", fields.subject);
    message.putText("message", fields.body);
    message.putBool("silent", !fields.showUI);
    message.putPath("attachment", attachment);
    ASExtra.putCabPointer(message.handle(), "doc", "AVDoc", view, nullptr);
    return message;
}

// As web pages send theirs: for a program at the other end, and nothing that opens here.
bool isWebForm(const SubmitRequest& request)
{
    const std::string type = request.contentType;
    return type.starts_with("application/x-www-form-urlencoded") || type.starts_with("multipart/");
}

// Where the request names no window, that of the active one.
DocFormState* getSentForm(const SubmitRequest& request)
{
    return GetOpenDocuments().getDocStateForView(
        request.viewDoc ? request.viewDoc : PeluView.getActiveViewDoc());
}

}

void DeliverByMail(Submission& submission)
{
    SubmitRequest& request = submission.request;
    if (submission.workflow.isReturn())
        request.options |= SubmitRequest::workflowMail;
    DocFormState* form = getSentForm(request);
    const bool isWorkflowMail = form && form->checkEmailSubmit(request);
    submission.data.close();

    DocFormState* state = GetOpenDocuments().getDocStateForView(request.viewDoc);
    const MailFields fields = isWorkflowMail && state
        ? state->getMailFields(isWebForm(request))
        : ParseMailtoURL(request.url, request.requireMailUI);
    const CAS::Cab message = makeMessage(fields, *submission.location, request.viewDoc);
    const std::int32_t error = tryHost([&] { SendMail.sendMail(message.handle()); });
    submission.location.reset();

    if (!error && (!fields.showUI || message.getBool("sent", false)))
        if (DocFormState* sent = getSentForm(request))
            // It has left, also where a full disk keeps no note of that.
            tryHost([&] { sent->recordSubmission(request); });
    if (CAS::Text reason = message.getText("error"); !reason.isEmpty()) {
        if (isWorkflowMail)
            reason.append(MakeUIStringText(IDS_FWF_INTERNET_EMAIL_HELP3));
        CoreTool.showAlertText(questionIcon, reason.handle());
    }
    if (error)
        raiseHostError(error);
}
