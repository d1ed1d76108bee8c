/*
 * Keeps, inside a workflow's record, a small history of what was sent back to a server and with
 * what result. The texts under "submitHistory" are keyed by tracker node number, and getPart and
 * putPart unpack one with a HeaderCab to reach its status, answer or id. AdoptSubmissions writes
 * entries from what the host's tracker holds; NoteSubmittedAnswer and PutSubmissionStatus then
 * change parts of entries that exist. Where the stored status is not enough, isStillHere takes a
 * fresh look at the tracker. Functions that look up a record themselves hold a WorkflowStoreLock
 * meanwhile; those given a record take no lock.
 */
#include "forms/document/workflow/manager/servers/submission_history.h"

#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/host_time.h"
#include "forms/util/values/cab_entries.h"
#include "forms/util/web/header_cab.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/server_answers.h"
#include "pellumo/api/workflow_names.h"

#include <algorithm>
#include <charconv>
#include <span>

namespace {

using Submission = CWorkflowInfo::CSubmissionInfo;

// Further parts of an entry
constexpr const char* answerPart = "answer"; // tells whether another one says the same
constexpr const char* idPart = "id";

CAS::Text getPart(const CAS::Cab& record, TrackerNode file, const char* name)
{
    const CAS::Cab history = record.getCab("submitHistory");
    HeaderCab entry{";"};
    // Without a history the entry stays unparsed, so that the part is looked up in an empty entry
    // and not through a null cab.
    if (history.handle())
        entry.parse(history.getText(static_cast<std::int32_t>(file)).utf8());
    return entry.entries().getText(name);
}

void putPart(CAS::Cab& record, TrackerNode file, const char* name, const CAS::Text& value)
{
    CAS::Cab history = record.getCab("submitHistory");
    const auto key = static_cast<std::int32_t>(file);
    // Parts go into an entry that exists already. A status or answer for an unknown node is
    // dropped, as it would start an entry without a time.
    if (!history.handle() || history.getText(key).isEmpty())
        return;
    HeaderCab entry{";"};
    // The whole entry is read back first: the text is written anew as one piece, and its other
    // parts would be lost otherwise.
    entry.parse(history.getText(key).utf8());
    entry.entries().putText(name, value);
    history.putText(key, CAS::Text::fromUTF8(entry.serialize()));
}

// Another program may have sent it, and not told of it yet.
bool isStillHere(TrackerNode file)
{
    TrackerNodeInfo info;
    if (!SOAP || !SOAP.getTrackerNodeInfo(file, &info))
        return false;
    // Takes over the child list that came with the info, so that it is freed on return, though
    // just the status is wanted.
    const HostMemory<TrackerNode> children{info.children};
    // A status from 200 to 299 means that the server took it: 204 gives false, while 404 or a
    // value below 200 gives true.
    return info.status < 200 || info.status >= 300;
}

}

std::vector<TrackerNode> ListSubmissions(const CAS::Cab& record)
{
    std::vector<TrackerNode> files;
    for (const std::string& key : CollectCabKeys(record.getCab("submitHistory").handle())) {
        TrackerNode file = noTrackerNode;
        const char* end = key.data() + key.size();
        // The number must reach to the end of the key: "12x" stops at the x and is left out.
        if (std::from_chars(key.data(), end, file).ptr == end)
            files.push_back(file);
    }
    // Sorted as numbers, 9 comes before 10, which keys compared as text would turn round.
    // FindUnsentSubmission relies on this when it takes the last one.
    std::ranges::sort(files);
    return files;
}

Submission::Status GetSubmissionStatus(const CAS::Cab& record, TrackerNode file)
{
    return static_cast<Submission::Status>(getPart(record, file, "status").toInt());
}

void PutSubmissionStatus(CAS::Cab& record, TrackerNode file, Submission::Status status)
{
    putPart(record, file, "status", CAS::Text::fromInt(status));
}

bool HasUnsentAnswers(const CAS::Cab& record)
{
    return std::ranges::any_of(ListSubmissions(record), [&](TrackerNode file) {
        // Queued and refused entries both count as unsent; a history without entries gives false.
        return GetSubmissionStatus(record, file) != Submission::accepted;
    });
}

bool HasRefusedAnswers(const CAS::Cab& record)
{
    return std::ranges::any_of(ListSubmissions(record), [&](TrackerNode file) {
        // The stored status is compared first, so that the tracker is asked about refused entries
        // alone.
        return GetSubmissionStatus(record, file) == Submission::refused && isStillHere(file);
    });
}

void AdoptSubmissions(CAS::Cab& record, const CAS::Text& recipientId)
{
    const std::string group = std::string{WorkflowGroup::submit} + "/" + recipientId.utf8();
    TrackerNodeInfo all;
    // A group that can't be found, or that has no children, leaves the record as it was.
    if (!SOAP || !SOAP.getTrackerNodeInfo(SOAP.findTrackerNode(group.c_str()), &all)
        || !all.children)
        return;
    // Owns the list throughout the loop, which reads it by the plain pointer.
    const HostMemory<TrackerNode> files{all.children};
    for (const TrackerNode file :
        std::span{all.children, static_cast<std::size_t>(all.childCount)}) {
        TrackerNodeInfo info;
        if (!SOAP.getTrackerNodeInfo(file, &info))
            continue;
        const HostMemory<TrackerNode> none{info.children};
        const bool waits = info.status == trackerNoAnswerYet || mayTakeLater(info.status);
        // This entry is new and replaces what the record had under the node, so an answer or id
        // noted there goes with it. The time is that of the adoption, not of the sending.
        HeaderCab entry{";"};
        entry.entries().putText("time", CurrentDateText());
        entry.entries().putText(
            "status", CAS::Text::fromInt(waits ? Submission::queued : Submission::refused));
        GetOrCreateCab(record, "submitHistory")
            .putText(static_cast<std::int32_t>(file), CAS::Text::fromUTF8(entry.serialize()));
        // With several waiting nodes, the last in the tracker's order stays in "submissionQueued",
        // where NoteSubmittedAnswer looks for it.
        if (waits)
            record.putInt("submissionQueued", static_cast<std::int32_t>(file));
        else {
            record.putText("serverError", MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/Kept"));
            // Set, not counted up: two refused ones still give 1.
            record.putInt("numServerErrors", 1);
        }
    }
}

CAS::Text FindUnsentSubmission(const CAS::Text& workflowId, const CAS::Text& answer)
{
    const WorkflowStoreLock lock;
    const CAS::Cab record
        = GetWorkflowStore().findWorkflowRecord(MakeRecipientWorkflowId(workflowId));
    if (!record.handle())
        return {};
    const std::vector<TrackerNode> files = ListSubmissions(record);
    // Who has said something else since has changed his mind back.
    const bool isLast
        = !files.empty() && getPart(record, files.back(), answerPart).compare(answer) == 0;
    // Say node 7 holds "yes" and node 9 "no": asking for "yes" gives an empty text, since 9 alone
    // is compared. The tracker is asked last, when the stored parts already fit.
    return isLast && GetSubmissionStatus(record, files.back()) != Submission::accepted
            && isStillHere(files.back())
        ? getPart(record, files.back(), idPart)
        : CAS::Text{};
}

void NoteSubmittedAnswer(
    const CAS::Text& workflowId, const CAS::Text& answer, const CAS::Text& submissionId)
{
    const WorkflowStoreLock lock;
    CAS::Cab record = GetWorkflowStore().findWorkflowRecord(MakeRecipientWorkflowId(workflowId));
    if (!record.handle() || !record.hasKey("submissionQueued"))
        return;
    const auto file = static_cast<TrackerNode>(record.getInt("submissionQueued", 0));
    // The queued node may be that of an earlier submission, so its address must contain this id
    // before the answer is put down under it.
    const HostMemory<char> address{SOAP.getTrackerNodeUri(file)};
    if (!address || std::string_view{address.get()}.find(submissionId.utf8()) == std::string::npos)
        return; // this one could not be queued
    putPart(record, file, answerPart, answer);
    putPart(record, file, idPart, submissionId);
    // putPart has changed the store's own record, which is committed while the lock is still held.
    GetWorkflowStore().commitStore();
}

// Mails have no id there. Who has sent the form out himself has no record of having got it.
void ForgetSubmissionOfOthers(DocFormState& form)
{
    constexpr std::int32_t emailAddress = 3;
    const CAS::Text id = form.getWorkflowText("submissionId");
    if (form.getWorkflowState() != WorkflowState::distributedForm || id.isEmpty()
        || form.getWorkflowText("respondent")
                .compare(CAS::Text::own(PeluView.getIdentityText(emailAddress)))
            == 0)
        return;
    {
        // The lock covers the look into the store and ends before the form's own record is written
        // below.
        const WorkflowStoreLock lock;
        const CAS::Cab record = GetWorkflowStore().findWorkflowRecord(
            MakeRecipientWorkflowId(form.getWorkflowText("workflowId")));
        if (!record.handle())
            return;
        for (const CAS::Text& text : CollectCabTexts(record.getCab("submitHistory").handle())) {
            HeaderCab entry{";"};
            entry.parse(text.utf8());
            const CAS::Text own = entry.entries().getText(idPart);
            // An entry without an id might be this very submission, so it counts like a match and
            // the form is left alone.
            if (own.isEmpty() || own.compare(id) == 0)
                return;
        }
    }
    // The keys are taken out of a copy, which is then stored in one go. The workflow's id is not
    // among them, so the form still belongs to its workflow.
    CAS::Cab record = form.copyWorkflowRecord();
    for (const char* key : {"respondent", "respondentName", "identityId", "submissionId",
             "submissionTime", "submissionDate", "documentId"})
        record.removeKey(key);
    form.storeWorkflowRecord(record, false);
}
