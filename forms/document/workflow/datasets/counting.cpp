/*
 * Keeps the counts of responses and respondents in a workflow's record in step with its data set.
 * The senders are gathered from the rows and from the answers that were archived, then handed to
 * CountResponses. CountResponsesOfDataSet sets the counts of these senders to zero first, in a
 * record that the caller holds. FollowSendersOfDataSet works on the stored record under the
 * store's lock, corrects senders too and tells the listeners. FollowSenders leads there from a
 * workflow's identifier, and opens the file only if it has changed since the last call.
 */
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/manager/data_set_place.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/core.h"
#include "pellumo/api/pd_model.h"
#include "system/replacement.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>

namespace {

// One entry for each row. The cells of a wholly other form are not read for a sender: its entry
// has the anonymous name and no address. Where the row has no received date, the entry's date is
// left as it was created.
std::vector<RecordedResponse> readSenders(PDDoc dataSet)
{
    std::vector<RecordedResponse> responses;
    for (const CAS::Text& id : ListResponses(dataSet)) {
        const PDFileSpec row = FindResponse(dataSet, id);
        RecordedResponse response{.id = id};
        if (IsOfWhollyOtherForm(dataSet, row)) {
            response.name = MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER);
        } else {
            response.name = GetTextCell(row, respondentNameColumn);
            response.email = GetTextCell(row, respondentEmailColumn);
        }
        if (HostTimeRec date;
            Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &date))
            response.date = MakeRecordDate(date);
        responses.push_back(std::move(response));
    }
    return responses;
}

// Of those that were archived, maybe before this person has seen them. The file keeps digests of
// their senders, who are found among the people of the record. Others are anonymous here.
std::vector<RecordedResponse> readArchivedSenders(PDDoc dataSet, const CWorkflowInfo& workflow)
{
    std::vector<RecordedResponse> responses;
    const std::map<std::string, ArchivedAnswer> archived = ListArchivedAnswers(dataSet);
    if (archived.empty())
        return responses;
    std::map<std::string, CAS::Text> addresses; // by their digests and those of names
    workflow.enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
        const auto& [name, email] = recipient.user;
        const AnswerSender person = AnswerSender::of(name, email);
        if (person.address.empty())
            return true;
        addresses[person.address] = email;
        // A digest of a name leads to an address only while one recipient has that name. With two
        // called Mia, the second emplace fails and the address is emptied, so an answer known by
        // name alone stays anonymous instead of going to the wrong Mia.
        if (!person.name.empty() && !addresses.emplace(person.name, email).second)
            addresses[person.name] = {}; // of several people
        return true;
    });
    for (const std::string& name : ListRemovedResponses(dataSet)) {
        const CAS::Text id = CAS::Text::fromUTF8(name);
        const auto answer = archived.find(IdOfResponse(id));
        // An answer that has a row in the data set comes from readSenders, and would be counted
        // twice if it were listed here too.
        if (answer == archived.end() || PDModel.isEmbeddedFileValid(FindResponse(dataSet, id)))
            continue;
        const auto& [sender, time, end] = answer->second;
        RecordedResponse response{.id = id, .date = MakeRecordDate(time)};
        // The name counts only where no digest of an address was kept. An address that nobody in
        // the record has is not tried again by name.
        const auto address = addresses.find(sender.address.empty() ? sender.name : sender.address);
        if (address != addresses.end())
            response.email = address->second;
        responses.push_back(std::move(response));
    }
    return responses;
}

}

void CountResponsesOfDataSet(PDDoc dataSet, CAS::Cab& record)
{
    // Both lists are complete before the record is changed below, since the archived senders are
    // looked up among its recipients.
    std::vector<RecordedResponse> responses = readSenders(dataSet);
    std::ranges::move(
        readArchivedSenders(dataSet, CWorkflowInfo{record}), std::back_inserter(responses));
    // Somebody with three answers is reset once. All who have no address share the key of the
    // empty one.
    std::set<std::string> respondents;
    for (const RecordedResponse& response : responses)
        respondents.insert(RespondentKey(response.email));
    // What was counted before is counted anew.
    CAS::Cab counts = GetOrCreateCab(record, "responses");
    // Only respondents who have an answer here are set to zero; the loop leaves the numbers of
    // others in the record alone.
    for (const std::string& respondent : respondents)
        GetOrCreateCab(counts, respondent).putInt("numTotalResps", 0);
    // The list and the total go together with the numbers above, so that CountResponses does not
    // add to what an earlier count has left.
    record.removeKey("syncdDataList");
    record.putInt("numResponses", 0);
    CountResponses(record, responses);
}

// Empty unless exactly one recipient fits. If "Mia" and "mia" are both invited, "Mia" finds her
// own address, as exact names go first, but "MIA" fits both and finds none.
CAS::Text FindInvitedAddress(const CAS::Text& workflowId, const CAS::Text& person)
{
    const CAS::Text name = FoldName(person);
    std::vector<CAS::Text> found, alike; // in other letters: "mia" for "Mia"
    if (const CWorkflowInfo* workflow = GetWorkflowStore().getWorkflowInfo(workflowId))
        workflow->enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
            // Without an address there is nothing to return, and such a recipient must not make
            // the name of another ambiguous.
            if (recipient.user.email.isEmpty())
                return true;
            if (recipient.user.name.compare(person) == 0)
                found.push_back(recipient.user.email);
            else if (FoldName(recipient.user.name).compare(name) == 0)
                alike.push_back(recipient.user.email);
            return true;
        });
    if (found.empty())
        found = std::move(alike);
    return found.size() == 1 ? found[0] : CAS::Text{};
}

void FollowSendersOfDataSet(PDDoc dataSet, const CAS::Text& workflowId)
{
    WorkflowStore& workflows = GetWorkflowStore();
    // The rows are read and their names looked up before the lock is taken. Archived answers need
    // the record itself, so they are read under it.
    std::vector<RecordedResponse> senders = readSenders(dataSet);
    // Who has named them there may not know who was invited.
    const CAS::Text nobody = MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER);
    // An address that the row has is kept. The anonymous name may stand for many people, so it is
    // never looked up among the invited.
    for (RecordedResponse& sender : senders)
        if (sender.email.isEmpty() && sender.name.compare(nobody) != 0)
            sender.email = FindInvitedAddress(workflowId, sender.name);
    {
        const WorkflowStoreLock lock;
        CAS::Cab record = workflows.findWorkflowRecord(workflowId);
        if (!record.handle())
            return;
        std::vector<RecordedResponse> archived
            = readArchivedSenders(dataSet, CWorkflowInfo{record});
        bool haveCome = CountResponses(record, senders);
        // The call stands before the "||", which would otherwise skip the archived answers
        // whenever new rows have been counted.
        haveCome = CountResponses(record, archived) || haveCome;
        // Who is not found now may have been known by his row.
        std::erase_if(archived, [](const auto& response) { return response.email.isEmpty(); });
        std::ranges::move(archived, std::back_inserter(senders));
        // Here, too, the call comes first, as senders are to be corrected even if new answers have
        // come. If neither has changed anything, the store is not written and nobody is notified.
        if (!CorrectSenders(record, senders) && !haveCome)
            return;
        workflows.commitStore();
    }
    // Outside the block, so that this function no longer holds the lock while listeners run.
    workflows.notifyListeners(WorkflowEvent::changed, &workflowId);
}

void FollowSenders(const CAS::Text& workflowId)
{
    // As the files were when they were read last.
    static std::map<std::string, os::Replacement::Version> known;
    const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(workflowId);
    const CAS::Path path
        = record.handle() ? ParseRecordPath(record.getText("dataSetPath")) : CAS::Path{};
    if (!path.hasPath())
        return;
    const auto version
        = os::Replacement::versionOf(path.getNameAsText(CAS::PathName::posix).utf8());
    // A size of zero returns before the exchange, so the version noted earlier stays. Otherwise
    // the new one is noted before the file is opened: a file that fails to open is not tried again
    // until it changes.
    if (version.size == 0 || std::exchange(known[workflowId.utf8()], version) == version)
        return;
    tryHost([&] {
        const FormFile dataSet{PDModel.openDoc(path.handle(), path.fileSystem(), nullptr, true)};
        // Another file may lie at that path by now, and its senders do not belong in this record.
        if (IsInWorkflow(dataSet.get(), workflowId, WorkflowState::dataSet))
            FollowSendersOfDataSet(dataSet.get(), workflowId);
    });
}
