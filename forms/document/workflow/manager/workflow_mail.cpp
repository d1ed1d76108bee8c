/*
 * Composes and sends letters about a workflow's form: reminders to respondents and a letter to the
 * initiator. SendReminder first brings the responses up to date and asks about an ended workflow,
 * then picks the recipients, fills a cab with the letter's fields and adds a copy of the form or
 * its link. EmailInitiator takes a shorter path, with one recipient and at most a link. Both hand
 * the cab to SendLetter, which shows an alert when sending fails.
 */
#include "forms/document/workflow/manager/workflow_actions.h"

#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/mail_address.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/send_mail.h"

#include <algorithm>
#include <vector>

// Letters to those who take part in a workflow. Their names and addresses come from forms that
// others have returned.

namespace {

// Puts a backslash before quotes and backslashes, so that a name can't end its own quoted part and
// have the rest read as an address: Ann "A" becomes "Ann \"A\"".
std::string quoted(const std::string& name)
{
    std::string text = "\"";
    for (const char c : name)
        text += c == '"' || c == '\\' ? std::string{'\\', c} : std::string{c};
    return text + "\"";
}

// Lists the invited who have not answered yet, or with everyone set also those who have. Keys that
// don't decode to a mail address are left out, as is the anonymous entry.
std::vector<std::string> listRespondents(const CAS::Cab& responses, bool everyone)
{
    std::vector<std::string> list;
    for (const std::string& key : CollectCabKeys(responses.handle())) {
        const CAS::Cab response = responses.getCab(key);
        const std::string address = RespondentAddress(key).utf8();
        if (key.find(anonymousRespondent) != key.npos || !isMailAddress(address)
            || (!everyone && response.getInt("numTotalResps", 0)))
            continue;
        const std::string name = response.getText("name").utf8();
        // A name that is missing or merely repeats the address adds nothing, so the bare address
        // is used.
        list.push_back(
            name.empty() || name == address ? address : quoted(name) + "<" + address + ">");
    }
    return list;
}

// The texts of a letter about the form, as the person may still change them.
CAS::Cab writeLetter(const CAS::Cab& record, const std::vector<std::string>& recipients)
{
    CAS::Cab letter = CAS::Cab::create();
    std::string list;
    for (const std::string& each : recipients)
        list += (list.empty() ? "" : ";") + each;
    // Nobody learns who else has got the form.
    CAS::Text to = CAS::Text::fromUTF8(list);
    // One recipient goes into "to" and several into "bcc". With none, or with a single empty
    // address, neither field is set.
    if (!to.isEmpty())
        letter.putText(recipients.size() > 1 ? "bcc" : "to", to);
    CAS::Text subject = MakeUIStringText(IDS_SHAREDWF_DEFAULT_REMIND_SUBJ);
    subject.replaceCString("%1", record.getText("formFileName"));
    letter.putText("subject", subject);
    return letter;
}

// By mail, nobody has the form but those who have got it.
void addLink(CAS::Cab& letter, const CAS::Cab& record)
{
    if (WorkflowTypeFromDriver(record.getText("driver")) == WorkflowType::email)
        return;
    const CAS::Text link = MakeFormLink(record, record.getText("formFileName"));
    if (link.isEmpty())
        return;
    CAS::Text message = MakeUIStringText(IDS_SHAREDWF_DEFAULT_REMIND_BODY);
    message.replaceCString("%1", link);
    letter.putText("message", message);
}

}

bool SendLetter(const CAS::Cab& letter, std::int32_t failureMessage)
{
    // Sending can fail in two ways: by an error from the host call, or by a text left in the
    // letter's "error" field. Both must be checked, and the text is preferred as the reason.
    const std::int32_t error = tryHost([&] { SendMail.sendMail(letter.handle()); });
    CAS::Text reason = letter.getText("error");
    if (!error && reason.isEmpty())
        return true;
    if (reason.isEmpty()) {
        // Gives the text a handle, which getErrorText needs to write into.
        reason.ensure();
        PeluSupport.getErrorText(error, reason.handle());
    }
    CAS::Text alert = MakeUIStringText(failureMessage);
    alert.replaceCString("%1", reason);
    ShowAlertWithType(nullptr, alert, true);
    return false;
}

// Asks only when the workflow has ended. An unknown workflow passes too, so the caller must still
// check that the record exists.
bool ConfirmLetter(const CAS::Text& workflowId)
{
    const CWorkflowInfo* info = GetWorkflowStore().getWorkflowInfo(workflowId);
    if (!info || info->getState() != CWorkflowInfo::ended)
        return true;
    CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/Tracker/HasEnded");
    question.replaceCString("%1", NameInMessage(info->getFormFileName()));
    constexpr int yes = 1;
    return AskYesNo(nullptr, question, true) == yes;
}

bool SendReminder(const CAS::Text& workflowId, bool toEveryone)
{
    // New responses are collected first, so that those who have just answered aren't reminded. A
    // letter to everyone doesn't depend on who has answered and skips this.
    const bool areAllIn = toEveryone || CollectNewResponses(workflowId);
    FollowSenders(workflowId);
    if (!ConfirmLetter(workflowId))
        return false;
    // Looked up only after the calls above, since collecting responses may change the store and
    // the question may stay open for long.
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Cab responses = record.handle() ? record.getCab("responses") : CAS::Cab{};
    if (!responses.handle())
        return false;
    const std::vector<std::string> recipients = listRespondents(responses, toEveryone);
    // The view is asked for anew at each use and not kept, because it is only good until the store
    // is read again.
    if (GetWorkflowStore().getWorkflowInfo(workflowId)->isOfColleague()) {
        const CAS::Text others = MakeUIStringTextByKey("$$$/Dialogs/Reminder/OfColleague");
        if (recipients.empty()) {
            ShowAlertText(nullptr, others);
            return false;
        }
        ShowNoteText(nullptr, others);
    }
    if (recipients.empty()) {
        ShowNoteText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/Reminder/Nobody"));
        // Having nobody left to remind counts as success, though no letter goes out.
        return true;
    }
    if (!areAllIn)
        ShowNoteText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/Reminder/MayHaveAnswered"));
    CAS::Cab letter = writeLetter(record, recipients);
    // Declared outside the branches because the letter refers to this file until SendLetter has
    // returned.
    TempFilePath form;
    // For an ended workflow the letter carries neither the form nor its link, as nobody is to fill
    // it in any more.
    if (GetWorkflowStore().getWorkflowInfo(workflowId)->getState() != CWorkflowInfo::ended) {
        if (!IsFormAttached(record))
            addLink(letter, record);
        else if (CopyFormForLetter(workflowId, form))
            letter.putPath("attachment", form.path());
        else
            return false;
    }
    return SendLetter(letter, IDS_ERROR_FAILED_SEND_REMIND_EMAIL);
}

// Uses the same subject and failure message as a reminder, but never attaches the form. In a mail
// workflow addLink adds nothing, so the letter then has no message text.
bool EmailInitiator(const CAS::Text& workflowId)
{
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    if (!record.handle())
        return false;
    CAS::Cab letter = writeLetter(record, {record.getText("initiatorEmail").utf8()});
    addLink(letter, record);
    return SendLetter(letter, IDS_ERROR_FAILED_SEND_REMIND_EMAIL);
}
