/*
 * Turns what happens to a workflow into fields of its record: sending, inviting, opening a
 * received form and getting answers. People stand in the responses cab under the key that
 * RespondentKey makes of their address; addInvited enters those who are asked and addToSender
 * those who answer. CountResponses and CorrectSenders change a record handed to them and neither
 * lock nor commit, which recordResponses does around the first. Listeners are told after the
 * commit, outside the locks taken here.
 */
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/invitees.h"
#include "forms/document/workflow/manager/servers/submission_history.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/document_opening.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/util/files/file_names.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/url_escape.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/workflow_names.h"

// What happens to workflows, written into their records.

namespace {

constexpr const char* uninvited = "uninvited"; // in the entries of people who have only answered
constexpr const char* countedSenders = "countedSenders"; // their keys, by response

// Puts an entry for everybody into the responses. How many of them are the anonymous one.
std::int32_t addInvited(CAS::Cab& responses, const CAS::Text& invitees)
{
    std::int32_t anonymous = 0;
    for (const Invitee& invitee : ParseInvitees(invitees.utf8())) {
        anonymous += invitee.address.find(anonymousRespondent) != invitee.address.npos;
        CAS::Text name, address;
        name.setFromUTF8(invitee.name);
        address.setFromUTF8(invitee.address);
        // Who has answered already keeps his answers.
        const std::string key = RespondentKey(address);
        // The entry is changed in place. Somebody who answered first and is invited afterwards
        // thereby loses the mark, and CorrectSenders will keep his entry even at zero answers.
        if (CAS::Cab known = responses.getCab(key); known.handle()) {
            known.removeKey(uninvited);
            continue;
        }
        CAS::Cab response = CAS::Cab::create();
        response.putText("name", name);
        response.putInt("numTotalResps", 0);
        responses.putCab(key, std::move(response));
    }
    return anonymous;
}

const char* driverOfType(std::int32_t type)
{
    // A type other than the two named ones, an unknown one included, gives the email driver.
    return type == WorkflowType::server       ? WorkflowDriver::sharedFolder
        : type == WorkflowType::onlineService ? WorkflowDriver::onlineService
                                              : WorkflowDriver::email;
}

}

CAS::Cab WorkflowStore::createInitiatedWorkflow(const CAS::Cab& distribution)
{
    const CAS::Text workflowId = distribution.getText("workflowId");
    CAS::Cab record = createWorkflowRecord(workflowId);
    if (!record.handle())
        return record;
    // The copy comes first, so that the fields put below win over those of the same name in the
    // distribution. The server count further down also needs the workspaceURL that arrives with
    // it.
    ASExtra.copyCabInto(record.handle(), distribution.handle());
    record.putInt("userRole", CWorkflowInfo::initiated);
    record.putText("sentDate", CurrentDateText());
    record.putText("lastUpdateDate", CurrentDateText());
    record.putInt("numResponses", 0);
    record.putInt("numNewResponses", 0);
    CAS::Text invitees = distribution.getText("invitees");
    if (distribution.getBool("allowAnonymous", false)) {
        // The anonymous respondent joins the list as one more address, so addInvited makes an
        // entry for him as for the others.
        invitees.append(CAS::Text::fromChar(';'));
        invitees.append(CAS::Text::fromBytes(anonymousRespondent));
    }
    CAS::Cab responses = CAS::Cab::create();
    record.putInt("numInvitees", addInvited(responses, invitees));
    record.putCab("responses", std::move(responses));
    countServerWorkflow(record.getText("workspaceURL"), 1);
    commitStore();
    notifyListeners(WorkflowEvent::added, &workflowId);
    return record;
}

// An unknown workflow leads to neither a commit nor a notification. Inviting somebody twice adds
// no second entry.
void WorkflowStore::addInvitees(const CAS::Text& workflowId, const CAS::Text& invitees)
{
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        CAS::Cab responses = GetOrCreateCab(record, "responses");
        const std::int32_t added = addInvited(responses, invitees);
        record.putInt("numInvitees", record.getInt("numInvitees", 0) + added);
        commitStore();
    }
    notifyListeners(WorkflowEvent::changed, &workflowId);
}

// Makes a record on the first opening and refreshes it on later ones. The record is kept under the
// id from MakeRecipientWorkflowId, while the check for an own workflow uses the id that stands in
// the form.
void WorkflowStore::noteReceivedFormOpened(const DocFormState& form)
{
    const CAS::Text workflowId = form.getWorkflowText("workflowId");
    if (!store_ || workflowId.isEmpty())
        return;
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(form.getPDDoc()));
    const CAS::Text id = MakeRecipientWorkflowId(workflowId);
    bool isNew = false;
    {
        const WorkflowStoreLock lock;
        if (isOwnWorkflow(workflowId) && !PeluView.getBoolPref("AdhocForms", "AllowRcpWf", false))
            return;
        // This has to be asked before createWorkflowRecord, which returns a record either way.
        isNew = !findWorkflowRecord(id).handle();
        CAS::Cab record = createWorkflowRecord(id);
        if (isNew) {
            record.putText("workflowId", id);
            record.putInt("userRole", CWorkflowInfo::received);
            record.putText("receiveDate", CurrentDateText());
            record.putText("lastUpdateDate", CurrentDateText());
            CAS::Text name;
            const std::string fileName = GetFileName(file).utf8();
            // A name that can't be unescaped is kept as it stands; my%20form.pdf would become my
            // form.pdf.
            name.setFromUTF8(UnescapeURL(fileName).value_or(fileName));
            record.putText("formFileName", name);
            record.putText("initiatorEmail", form.getWorkflowText("initiator"));
            record.putText("workspaceURL", form.getWorkflowText("destUrl"));
            record.putText("driver", CAS::Text::fromBytes(driverOfType(form.getWorkflowType())));
            record.putInt("distributionMethod", form.getWorkflowInt("distributionMethod"));
            AdoptSubmissions(record, id);
        }
        record.putText("lastFormOpenTime", CurrentDateText());
        // A form opened from a mail attachment leaves a path recorded earlier in place.
        if (file.hasPath() && !IsMailAttachmentPath(file))
            record.putText("formFilePath", MakeRecordPath(file));
        commitStore();
    }
    notifyListeners(isNew ? WorkflowEvent::added : WorkflowEvent::changed, &id);
}

namespace {

// An unreadable date is never later, and a readable one is later than an unreadable or missing
// other. Equal dates count as later.
bool isLater(const CAS::Text& date, const CAS::Text& other)
{
    const auto time = ParseRecordDate(date), known = ParseRecordDate(other);
    return time
        && (!known || CAS::TimeSpan::between(CAS::Time{*time}, CAS::Time{*known}).getValue() >= 0);
}

void addToSender(CAS::Cab& record, const RecordedResponse& response)
{
    const std::string key = RespondentKey(response.email);
    CAS::Cab respondents = GetOrCreateCab(record, "responses");
    // This must be read before GetOrCreateCab makes the entry. It is true for whoever has an
    // entry, so a person marked uninvited earlier simply keeps the mark.
    const bool isInvited = respondents.getCab(key).handle();
    CAS::Cab respondent = GetOrCreateCab(respondents, key);
    if (!isInvited)
        respondent.putBool(uninvited, true);
    // Who is known by his address alone keeps the name under which he was invited.
    const bool hasName
        = !response.name.isEmpty() && response.name.utf8().find('@') == std::string::npos;
    if (hasName || respondent.getText("name").isEmpty())
        respondent.putText("name", response.name);
    // Answers may come in any order: an older one still raises the count but doesn't turn the time
    // back.
    if (isLater(response.date, respondent.getText("lastRespTime")))
        respondent.putText("lastRespTime", response.date);
    respondent.putInt("numTotalResps", respondent.getInt("numTotalResps", 0) + 1);
    respondent.putText("dataKey", response.id);
    GetOrCreateCab(record, countedSenders)
        .putText(EncodeNameChars(response.id.utf8()), CAS::Text::fromUTF8(key));
}

}

// Counts a response id once, however often it is handed in, by noting it in syncdDataList. With
// numResponses at 4 and three responses of which one is known, the total becomes 6. Returns
// whether anything was new; the caller has to commit.
bool CountResponses(CAS::Cab& record, const std::vector<RecordedResponse>& responses)
{
    CAS::Cab known = GetOrCreateCab(record, "syncdDataList");
    std::int32_t count = 0;
    for (const RecordedResponse& response : responses) {
        const std::string id = EncodeNameChars(response.id.utf8());
        if (known.hasKey(id))
            continue;
        known.putInt(id, 1);
        addToSender(record, response);
        ++count;
    }
    record.putInt("numResponses", record.getInt("numResponses", 0) + count);
    return count > 0;
}

// Moves responses whose sender has changed since they were counted. If one was counted as the only
// anonymous answer and now bears an address, the anonymous entry falls from 1 to 0 and the entry
// of that address rises by one. numResponses stays, and a second run finds before equal to now and
// changes nothing.
bool CorrectSenders(CAS::Cab& record, const std::vector<RecordedResponse>& responses)
{
    CAS::Cab respondents = GetOrCreateCab(record, "responses");
    const auto countOf = [&](const std::string& key) {
        const CAS::Cab respondent = respondents.getCab(key);
        return respondent.handle() ? respondent.getInt("numTotalResps", 0) : 0;
    };
    bool hasChanged = false;
    for (const RecordedResponse& response : responses) {
        const std::string id = EncodeNameChars(response.id.utf8());
        const std::string now = RespondentKey(response.email);
        std::string before = GetOrCreateCab(record, countedSenders).getText(id).utf8();
        // With no sender noted, an address that has answers is taken to be the right one already;
        // otherwise the response is taken to have been counted as anonymous.
        if (before.empty()) // an older record doesn't say it
            before = countOf(now) > 0 ? now : anonymousRespondent;
        if (before == now || countOf(before) == 0)
            continue;
        CAS::Cab former = respondents.getCab(before);
        former.putInt("numTotalResps", countOf(before) - 1);
        // At zero answers an invited person's entry stays, and the anonymous one stays if the
        // record allows anonymous answers.
        const bool isOfNobody = before == anonymousRespondent
            ? !record.getBool("allowAnonymous", false)
            : former.getBool(uninvited, false);
        if (countOf(before) == 0 && isOfNobody)
            respondents.removeKey(before);
        addToSender(record, response);
        hasChanged = true;
    }
    return hasChanged;
}

// Commits and notifies even if no response was new, but does neither for an unknown workflow.
void WorkflowStore::recordResponses(
    const CAS::Text& workflowId, const std::vector<RecordedResponse>& responses)
{
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        CountResponses(record, responses);
        commitStore();
    }
    notifyListeners(WorkflowEvent::changed, &workflowId);
}
