/*
 * Keeps the table of an open data set and the response forms inside it in step, in both
 * directions. An edited cell arrives as two notifications: the first notes what was there, the
 * second writes the new text into the form's field or puts the old value back. The other way, a
 * ResponseListener hears of fields, saves and removals and brings rows, counts and the server up
 * to date. TrackOpenDataSet starts both and then compares a data set with its workflow's record.
 * What is remembered of a document hangs on its DocFormState, but the former cell is a single one
 * for the whole process.
 */
#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/workflow/datasets/compiling.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/newer_file.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/response_values.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/manager/data_set_place.h"
#include "forms/document/workflow/manager/invitees.h"
#include "forms/document/workflow/manager/servers/servers.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/base/exceptions.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/values/cab_entries.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/whole_save.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <set>

// An open data set and its responses follow each other: a cell is the value of a field.

namespace {

// What the cell held before the person edited it.
struct FormerCell {
    PDFileSpec response = nullptr;
    Atom column = Atom::none;
    // Becomes the null object where the response has no row or the row is no dictionary, so that
    // there is still something to put back.
    CosObj value = nullptr;
} formerCell;

// Goes from the embedded file to the document that holds it. The cell notifications come for any
// portfolio, so null here means that the file is in none of our data sets or archives, and callers
// then leave it alone.
DocFormState* dataSetOf(PDFileSpec response)
{
    const CosDoc objects = Cos.getObjectDoc(PDModel.getEmbeddedFileCosObj(response));
    const PDDoc document = PDModel.docFromCosDoc(objects);
    DocFormState* state = document ? GetOpenDocuments().getDocStateForDocument(document) : nullptr;
    const std::uint32_t workflow = state ? state->getWorkflowState() : WorkflowState::none;
    return workflow == WorkflowState::dataSet || workflow == WorkflowState::archive ? state
                                                                                    : nullptr;
}

// The collection item dictionary of the file, whose keys are the columns. A file may have none, so
// callers test the result with IsDict before they read or write a cell.
CosObj rowOf(PDFileSpec response)
{
    return Cos.getDictEntry(PDModel.getEmbeddedFileCosObj(response), "CI"_atom);
}

// There is no way back from a file to its name, so each name is looked up until one gives this
// file. That takes longer the more responses there are; call it once per response rather than once
// per cell. Empty if none fits.
CAS::Text nameOfResponse(PDDoc dataSet, PDFileSpec response)
{
    const std::vector<CAS::Text> names = ListResponses(dataSet);
    const auto found = std::ranges::find_if(
        names, [&](const CAS::Text& name) { return FindResponse(dataSet, name) == response; });
    return found == names.end() ? CAS::Text{} : *found;
}

// The first time, the row is as it came from the file, or was taken in.
void noteCorrectedRow(const DocFormState& dataSet, PDFileSpec response)
{
    const PDDoc document = dataSet.getPDDoc();
    const std::string name = nameOfResponse(document, response).utf8();
    // A row that is in the map already stays as it was noted first: after two corrections it still
    // holds the values from before the first. OnResponseSaved empties the map once the data set
    // has no unsaved changes.
    if (dataSet.dataSet && !dataSet.dataSet->corrected.contains(name))
        dataSet.dataSet->corrected.emplace(name, ReadFormerRow(document, response));
}

void OnDataSetCellWillChange(PDFileSpec response, Atom column, void*)
{
    // Has to happen before the cell changes, for ReadFormerRow reads the row as it is now. An
    // error is swallowed, so that it doesn't keep the person from editing.
    if (const DocFormState* dataSet = dataSetOf(response))
        tryHost([&] { noteCorrectedRow(*dataSet, response); });
    const CosObj row = rowOf(response);
    formerCell
        = {response, column, IsDict(row) ? Cos.getDictEntry(row, column) : Cos.getNullObject()};
}

// What the table alone says of a response.
bool isOfSender(Atom column)
{
    // These columns have no field in the form. storeCellInResponse therefore stops at them before
    // it looks for one.
    return std::ranges::any_of(std::initializer_list<std::string_view>{respondentNameColumn,
                                   respondentEmailColumn, receivedDateColumn},
        [&](std::string_view key) { return key == Core.getAtomString(column); });
}

// Who is meant by what the person types: an address, or the name of somebody who was invited. Else
// the response itself says whose it is.
CAS::Text findSenderAddress(PDDoc dataSet, PDFileSpec response)
{
    // Tries three sources in turn: the typed text as an address, the invited people of the
    // workflow, and the respondent noted in the response file.
    const CAS::Text typed = GetTextCell(response, respondentNameColumn);
    const std::vector<Invitee> addresses = ParseInvitees(typed.utf8());
    // Just one entry with an @ is taken as it stands. A bare name, or two addresses at once, goes
    // on to the list of those invited.
    if (addresses.size() == 1 && addresses[0].address.find('@') != std::string::npos)
        return CAS::Text::fromUTF8(addresses[0].address);
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(dataSet);
    const CAS::Text invited
        = state ? FindInvitedAddress(state->getWorkflowText("workflowId"), typed) : CAS::Text{};
    if (!invited.isEmpty())
        return invited;
    // The file stays open as long as this object lives, which is why the text is fetched before
    // the function returns. A form without a state gives an empty address, and the caller then
    // tells the person.
    const FormFile form{GetResponsePath(dataSet, nameOfResponse(dataSet, response))};
    const DocFormState* returned = GetOpenDocuments().getDocStateForDocument(form.get());
    return returned ? returned->getWorkflowText("respondent") : CAS::Text{};
}

// Whoever was invited by an address alone, say, would go on counting as silent, without a word.
void tellOfUnknownSender(PDDoc dataSet, const CAS::Text& name)
{
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(dataSet);
    const CWorkflowInfo* workflow = state
        ? GetWorkflowStore().getWorkflowInfo(state->getWorkflowText("workflowId"))
        : nullptr;
    // Without a record nobody can say who was invited, and an empty or anonymous name is not meant
    // to match anybody.
    if (!workflow || name.isEmpty()
        || name.compare(MakeUIStringText(IDS_SHAREDWF_ANONYMOUS_USER)) == 0)
        return;
    bool isAnybodyInvited = false;
    // Ends with the first recipient that has an address. Going on would let a later one without an
    // address set the flag to false again.
    workflow->enumerateResponses([&](const CWorkflowInfo::CRecipientInfo& recipient) {
        isAnybodyInvited = !recipient.user.email.isEmpty();
        return !isAnybodyInvited;
    });
    if (!isAnybodyInvited)
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/UnknownSender");
    message.replaceCString("%1", NameInMessage(name));
    ShowNoteText(nullptr, message);
}

// The viewer takes 2026-06-05 alone. Whoever writes points writes the day first.
void readTypedDay(PDFileSpec response, Atom column)
{
    constexpr std::int16_t noZone = -48, century = 2000;
    CAS::Text typed;
    HostTimeRec date{.zone = noZone};
    int length = 0;
    // For "5.6.26", three numbers are read and %n gives 6, the size of the text, so it is taken.
    // "5.6.26 x" also gives three numbers, but 6 is not 8, and the cell stays as typed. Where the
    // pattern breaks off early, length stays 0 and fewer than three are counted.
    if (!Portfolio.getCollectionItemText(response, column, typed.handle())
        || std::sscanf(typed.utf8().c_str(), "%2hd.%2hd.%4hd%n", &date.day, &date.month, &date.year,
               &length)
            != 3
        || static_cast<std::size_t>(length) != typed.utf8().size() || date.day < 1 || date.day > 31
        || date.month < 1 || date.month > 12)
        return;
    // Two digits mean this century: 26 becomes 2026, while 2026 stays as it is.
    if (date.year < 100)
        date.year += century;
    Portfolio.setCollectionItemDate(response, column, &date);
}

// What a form says there that has no fields on its pages.
CAS::Text findXFAEntry(PDDoc form, const CAS::Text& name)
{
    // Merges the stored values into a model of its own, as a document without page fields offers
    // nothing else to ask. No model, no such node and an engine error all come out as an empty
    // text.
    try {
        XFAStoredValues stored{form};
        XFAFormModelImpl* const model = stored.merge();
        const XFANode node = model ? XFAFormNodes{*model}.find(name.utf8()) : nullptr;
        return node ? NewASTextFromXQString(TellXFAValue(*node, GetXFARawValueText(*node)))
                    : CAS::Text{};
    } catch (const xqException&) { // nobody can read it
        return {};
    }
}

// What others have signed there; nothing for an empty field.
std::vector<XFAOwnValue> findSignedEntry(PDDoc form, const CAS::Text& name)
{
    // Looks in the revision that was signed and not in the present state, so a later correction
    // doesn't hide what the others put their names to. The result has one entry or none.
    if (!IsSignedByOthers(form))
        return {};
    const SignedRevision revision{form};
    CPDField* const field = revision.get()
        ? FindFieldByName(GetAllFields(revision.get(), true), FormString::fromText(name.handle()))
        : nullptr;
    // A field on the pages goes first; the XFA form is asked where there is none.
    const CAS::Text value = field                      ? GetToldValue(*field)
        : revision.get() && HasXFAForm(revision.get()) ? findXFAEntry(revision.get(), name)
                                                       : CAS::Text{};
    if (value.isEmpty())
        return {};
    return {{name, value}};
}

// False, or an error raised on the way, makes OnDataSetCellChanged put the former value back; true
// lets the cell stand. So each check that can refuse comes with its own message where the person
// needs one, and the form is saved last.
bool storeCellInResponse(PDDoc dataSet, PDFileSpec response, Atom column)
{
    if (column == Core.atomFromString(receivedDateColumn))
        readTypedDay(response, column);
    if (column == Core.atomFromString(respondentNameColumn)) {
        const CAS::Text address = findSenderAddress(dataSet, response);
        // Written also when nothing was found: the address of the former sender must not stay
        // beside a new name.
        SetTextCell(response, respondentEmailColumn, address);
        if (address.isEmpty())
            tellOfUnknownSender(dataSet, GetTextCell(response, respondentNameColumn));
    }
    // Another sender or date can change which answer is somebody's latest, and that touches other
    // rows, too. The response file itself is not opened for writing here.
    if (isOfSender(column)) {
        MarkLatestAnswers(dataSet);
        return true;
    }
    const CosObj row = rowOf(response);
    // An emptied cell and one whose text can't be read are different things: the first goes on
    // with an empty value and clears the field, the second is refused.
    const bool isEmpty = !IsDict(row) || IsNull(Cos.getDictEntry(row, column));
    CAS::Text value; // empties the field, too
    if (!isEmpty && !Portfolio.getCollectionItemText(response, column, value.handle()))
        return false;
    const CAS::Text name = GetDataNameOfColumn(column);
    if (name.isEmpty()) {
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/NoField"));
        return false;
    }
    const FormFile form{GetResponsePath(dataSet, nameOfResponse(dataSet, response))};
    LoadReturnedForm(form.get());
    if (!CanFillInForm(form.get(), nullptr)) {
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/Protected"));
        return false;
    }
    const FieldAdaptor field = FindFieldAdaptor(form.get(), name);
    if (!field) {
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/NotInResponse"));
        return false;
    }
    // Fetched before the field is set, and handed on at the end to tell which signed entry the
    // correction has replaced.
    const std::vector<XFAOwnValue> signedEntry = findSignedEntry(form.get(), name);
    TakeFreeTotalsOfTable(form.get(), name);
    const bool hasSameFields = HasSameFields(dataSet, form.get());
    // A signature may lock what the answer's own scripts would change.
    const bool isCalculatedHere = LacksCalculationsOf(dataSet, form.get())
        || (HasOtherFields(response) && MayHaveLostCalculations(form.get()))
        || (hasSameFields && HasSignedField(form.get())
            && !CalculatesOtherwise(dataSet, form.get()));
    const bool isLocked = field.getPDField() && IsLockedBySignature(*field.getPDField());
    // The correction goes through CorrectByForm where the response lacks calculations of the data
    // set's form, where it has other fields and may have lost its calculations, or where both have
    // the same fields, one is signed and they don't calculate differently. A field that a
    // signature locks skips this, and one without a page field counts as not locked.
    if (!isLocked && isCalculatedHere && !CorrectByForm(dataSet, form.get(), name, value))
        return false;
    {
        // The block ends this object's life before RecalculateReturnedForm runs. Without the block
        // it would still be in force during the recalculation.
        std::optional<KeptAnswers> withoutScripts;
        if (isCalculatedHere && hasSameFields)
            withoutScripts.emplace(form.get());
        if (!SetFieldValueFromText(form.get(), name, value, FindFieldOfColumn(dataSet, column)))
            return false;
    }
    // The order matters: the row is filled from the form, so the form must have its new results
    // first. UpdateRow then brings the cells of calculated fields along with the one that was
    // edited.
    RecalculateReturnedForm(form.get(), field);
    TellOtherTotals(dataSet, form.get());
    UpdateRow(dataSet, response, form.get());
    UpdateSignedTotals(dataSet, form.get());
    TellOfReplacedSignedEntries(dataSet, signedEntry);
    // The person saves what he has before him. Written anew, it holds no former values; a signed
    // one is appended to all the same.
    if (form.view())
        return true;
    // Reached for a form that no window shows; nobody else would save it.
    PDModel.saveDoc(form.get(), writeAnew, nullptr, nullptr);
    return true;
}

// Second half of an edit. It acts only if the response and the column are those that
// OnDataSetCellWillChange noted just before.
void OnDataSetCellChanged(PDFileSpec response, Atom column, void*)
{
    DocFormState* dataSet = dataSetOf(response);
    if (!dataSet || formerCell.response != response || formerCell.column != column)
        return;
    // Emptied before anything is stored: should another didChangeCell come meanwhile without a
    // willChangeCell of its own, it matches nothing and is ignored.
    const CosObj former = std::exchange(formerCell, {}).value;
    bool isStored = false;
    // An error leaves isStored false, so it ends in the same way as a refusal.
    const std::int32_t error
        = tryHost([&] { isStored = storeCellInResponse(dataSet->getPDDoc(), response, column); });
    if (error == errNotPermitted) // it has a password, which the person doesn't know
        ShowAlertText(nullptr, MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/Protected"));
    else if (error)
        ShowHostErrorAlert(error);
    // The row is looked up anew, as storing may have changed it. Without a row there is nothing to
    // put the value back into.
    if (!isStored && IsDict(rowOf(response)))
        Cos.putDictEntry(rowOf(response), column, former);
}

void listenToCells()
{
    // A local static is initialized once, so opening a second data set doesn't register the
    // callbacks again. They serve all data sets, hence no document is passed along and dataSetOf
    // has to find it.
    static const bool isListening = [] {
        CoreTool.registerNotification(CoreToolNotification::willChangeCell, extensionID,
            hostCallback<OnDataSetCellWillChange>(), nullptr, 0);
        CoreTool.registerNotification(CoreToolNotification::didChangeCell, extensionID,
            hostCallback<OnDataSetCellChanged>(), nullptr, 0);
        return true;
    }();
    static_cast<void>(isListening);
}

// The data set itself says whether its workflow goes on, for those who have no record of it, and
// those whose colleague has ended it.
void noteWorkflowState(DocFormState& dataSet)
{
    const CWorkflowInfo* workflow
        = GetWorkflowStore().getWorkflowInfo(dataSet.getWorkflowText("workflowId"));
    const std::int32_t noted = dataSet.getWorkflowInt("dataCollectionState");
    if (!workflow || workflow->getState() == noted)
        return;
    // An end that is noted in the file wins over a record that says otherwise.
    if (noted == CWorkflowInfo::ended) {
        FollowEndOfWorkflow(dataSet.getWorkflowText("workflowId"));
        return ShowNoteText(
            dataSet.getViewDoc(), MakeUIStringTextByKey("$$$/Dialogs/ServerStatus/EndedByOthers"));
    }
    // The file is active and the record ended: if the workflow can't be resumed here, the code
    // goes on and the record's state is written into the file, as in the remaining cases.
    if (noted == CWorkflowInfo::active && workflow->getState() == CWorkflowInfo::ended
        && FollowResumedWorkflow(dataSet.getWorkflowText("workflowId")))
        return;
    // Must be asked before the next line, which changes the document itself. If the person had
    // changes, nothing is saved here, and the new state goes into the file along with them.
    const bool hadChanges = HasUnsavedChanges(dataSet.getPDDoc());
    dataSet.setWorkflowInt("dataCollectionState", workflow->getState());
    // On a full disk it is noted the next time, and is no change that the person has made.
    constexpr std::uint32_t needsSaving = 2;
    if (!hadChanges
        && tryHost([&] { PDModel.saveDoc(dataSet.getPDDoc(), appendChanges, nullptr, nullptr); }))
        PDModel.clearDocFlags(dataSet.getPDDoc(), docModified | needsSaving);
}

// A copy that was left behind, or was put back from a backup, gets no more once the collection has
// ended.
void tellOfMissingResponses(const DocFormState& dataSet)
{
    const CAS::Text workflowId = dataSet.getWorkflowText("workflowId");
    const CAS::Cab record
        = CAS::Cab::copyFrom(GetWorkflowStore().findWorkflowRecord(workflowId).handle());
    // A record without a state counts as active and so gives no note.
    if (!record.handle() || record.getInt("state", CWorkflowInfo::active) != CWorkflowInfo::ended)
        return;
    std::set<std::string> known;
    for (const CAS::Text& name : ListResponses(dataSet.getPDDoc()))
        known.insert(EncodeNameChars(name.utf8()));
    // What was removed on purpose is not missing. Names are encoded as the record's keys are, or
    // none of them would match.
    for (const std::string& name : ListRemovedResponses(dataSet.getPDDoc()))
        known.insert(EncodeNameChars(name));
    const CAS::Cab counted = record.getCab("syncdDataList");
    // If the record lists A, B and C, the table has A, and B was removed, one is missing.
    const auto missing = std::ranges::count_if(CollectCabKeys(counted.handle()),
        [&](const std::string& name) { return !known.contains(name); });
    if (missing == 0)
        return;
    CAS::Path own;
    own.fromFile(PDModel.getDocFile(dataSet.getPDDoc()));
    // Where the record knows another place for the data set, the note names it; for the same file,
    // or no known one, the shorter text is used.
    const CAS::Path last = FindDataSet(workflowId, record);
    const bool isElsewhere = last.hasPath() && !last.isSame(own);
    CAS::Text note = MakeUIStringTextByKey(isElsewhere ? "$$$/Dialogs/ServerStatus/FormerCopyOf"
                                                       : "$$$/Dialogs/ServerStatus/FormerCopy");
    note.fillIn({CAS::Text::fromInt(static_cast<std::int32_t>(missing)),
        isElsewhere ? NameInMessage(GetPathDisplayText(last)) : CAS::Text{}});
    ShowNoteText(dataSet.getViewDoc(), note);
}

// Responses that came in while the person had changes of his own. A copy counts, too, for it may be
// about to replace the file.
void countNewlySaved(PDDoc document)
{
    const DocFormState* dataSet = GetOpenDocuments().getDocStateForDocument(document);
    if (!dataSet || !dataSet->dataSet || dataSet->dataSet->uncounted.empty())
        return;
    // The list is emptied as it is taken, so the next save doesn't count the same responses twice.
    std::vector<RecordedResponse> responses = std::exchange(dataSet->dataSet->uncounted, {});
    // A response may have been removed again between its arrival and this save; it is in no file
    // and is not counted.
    std::erase_if(responses, [&](const RecordedResponse& response) {
        return !PDModel.isEmbeddedFileValid(FindResponse(document, response.id));
    });
    if (!responses.empty())
        CountSavedResponses(*dataSet, responses);
}

}

// The data set is passed as the callbacks' data, and not this object, so the static methods get
// along with the document alone.
ResponseListener::ResponseListener(PDDoc dataSet)
    : dataSet_{dataSet}
    , id_{AddFormsNotificationListener(FormsNotification::FieldValueDidChange,
          hostCallback<OnResponseFieldChanged>(), nullptr, dataSet)}
{
    PeluView.registerNotification(HostNotification::didRemoveName, extensionID,
        hostCallback<OnEmbeddedFileRemoved>(), dataSet);
    PeluView.registerNotification(
        HostNotification::willSaveDoc, extensionID, hostCallback<OnResponseWillBeSaved>(), dataSet);
    PeluView.registerNotification(
        HostNotification::didSaveDoc, extensionID, hostCallback<OnResponseSaved>(), dataSet);
}

ResponseListener::~ResponseListener()
{
    // Nothing may be thrown out of a destructor. The two parts are caught apart, so that a failure
    // in the first still lets the second run.
    tryHost([&] { RemoveFormsNotificationListener(FormsNotification::FieldValueDidChange, id_); });
    tryHost([&] {
        // Takes the same callback and data as the constructor gave, since these tell the host
        // which registration is meant.
        PeluView.unregisterNotification(HostNotification::didRemoveName, extensionID,
            hostCallback<OnEmbeddedFileRemoved>(), dataSet_);
        PeluView.unregisterNotification(HostNotification::willSaveDoc, extensionID,
            hostCallback<OnResponseWillBeSaved>(), dataSet_);
        PeluView.unregisterNotification(
            HostNotification::didSaveDoc, extensionID, hostCallback<OnResponseSaved>(), dataSet_);
    });
}

void ResponseListener::OnResponseWillBeSaved(PDDoc saved, void* dataSet)
{
    const auto document = static_cast<PDDoc>(dataSet);
    // Saves of any document are reported. One that doesn't belong to this data set gives null and
    // is passed over.
    const PDFileSpec response
        = CoreTool.getParentDocument(saved) == document ? Portfolio.getParentFile(saved) : nullptr;
    // Before the save, because OnResponseSaved then overwrites the row with the form's new values.
    if (const DocFormState* state = response ? dataSetOf(response) : nullptr)
        tryHost([&] { noteCorrectedRow(*state, response); });
}

// A live form tells of no field of the document, and of no row that it gets or loses.
void ResponseListener::OnResponseSaved(PDDoc saved, void* dataSet)
{
    const auto document = static_cast<PDDoc>(dataSet);
    if (saved == document) {
        tryHost([&] { countNewlySaved(document); });
        const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
        if (state && state->dataSet && !HasUnsavedChanges(document)) { // or it was a copy
            state->dataSet->corrected.clear();
            state->dataSet->lastFilledIn = nullptr;
            tryHost([&] { state->dataSet->places = GetRowPlaces(document); });
        }
        return;
    }
    // A form without a window is left out: storeCellInResponse saves such forms itself, after it
    // has updated their row.
    if (CoreTool.getParentDocument(saved) != document || !PeluView.findViewDoc(saved))
        return;
    if (const PDFileSpec response = Portfolio.getParentFile(saved))
        tryHost([&] { UpdateRow(document, response, saved); });
}

// What the person doesn't want in his data set must not come back from the server.
void ResponseListener::OnEmbeddedFileRemoved(PDNameTree files, CosObj name, void* dataSet)
{
    const auto document = static_cast<PDDoc>(dataSet);
    // While a newer file is taken over, names vanish without anybody having removed a response.
    // The comparison drops other name trees and those of other documents.
    if (IsTakingOverNewerFile() || PDModel.getNameTree(document, "EmbeddedFiles"_atom) != files)
        return;
    const CAS::Text response = CAS::Text::fromCosObject(name);
    RememberRemovedResponse(document, response);
    // An archive takes many, and lets the server know at the end.
    if (const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
        state && !(state->dataSet && state->dataSet->archiving))
        DeleteRemovedFromServer(*state);
}

// Its pages show the blank form, and an answer that comes by phone looks well there. What the form
// itself begins with is none.
static void noteEntryInOwnForm(PDDoc dataSet)
{
    const DocFormState* const state = GetOpenDocuments().getDocStateForDocument(dataSet);
    // The flag is set by the last condition, so changes that come while the form is still opening
    // don't use up the one message.
    if (!state || !state->dataSet || state->dataSet->opening.isWaiting()
        || std::exchange(state->dataSet->isOwnFormTold, true))
        return;
    // Shown from an idle task rather than in the middle of the field's notification.
    state->dataSet->ownForm.schedule(0, [view = state->getViewDoc()] {
        ShowNoteText(view, MakeUIStringTextByKey("$$$/Dialogs/ResponseTable/OwnForm"));
    });
}

void ResponseListener::OnResponseFieldChanged(FormsNotificationRecord* record, void* dataSet)
{
    const auto document = static_cast<PDDoc>(dataSet);
    if (record->document == document)
        return noteEntryInOwnForm(document);
    if (!record->field || CoreTool.getParentDocument(record->document) != document
        || AreSignatureLocksLifted(record->document)) // who only reads it changes no row
        return;
    const XFANode node = record->field->getXFANode(false);
    const FieldAdaptor field = node ? FieldAdaptor{node} : FieldAdaptor{*record->field};
    const std::optional<CAS::Text> text = GetDataText(field);
    const Atom column = FindColumnKey(GetDataName(field));
    // Only the key is filled in; the lookup adds the subtype that SetDataCell needs. A field
    // without a column in the schema changes no cell.
    SchemaField schema{.key = column};
    if (!text || column == Atom::none
        || !Portfolio.getSchemaField(
            Portfolio.getCollectionSchema(PDModel.getCollection(document)), &schema))
        return;
    if (const PDFileSpec response = Portfolio.getParentFile(record->document)) {
        // If a calculation changes 300 fields of one response, the row is noted at the first and
        // the search for its name is spared for the other 299. It must come before SetDataCell,
        // which overwrites the first cell.
        if (const DocFormState* state = dataSetOf(response); state && state->dataSet
            && std::exchange(state->dataSet->lastFilledIn, response) != response)
            tryHost([&] { noteCorrectedRow(*state, response); });
        tryHost([&] { SetDataCell(response, column, schema.subtype, {*text, field}); });
    }
}

// May run more than once for a document: the tracking object and the listener are kept if they are
// there, while the comparison with the workflow is made anew.
void TrackOpenDataSet(DocFormState& dataSet)
{
    listenToCells();
    if (!dataSet.dataSet)
        dataSet.dataSet = std::make_unique<TrackedDataSet>();
    // Where the form begins with a date, the person would else have to save all responses himself.
    const auto forgetFirstValues = [document = dataSet.getPDDoc()] {
        PDModel.clearDocFlags(document, docModified | docNeedsWholeSave);
    };
    forgetFirstValues();
    // Until this task has run, opening.isWaiting() holds, and noteEntryInOwnForm takes no change
    // in the data set's own form for an entry.
    dataSet.dataSet->opening.schedule(0, forgetFirstValues); // some scripts run behind this
    if (!dataSet.dataSet->responses) {
        dataSet.dataSet->responses = std::make_unique<ResponseListener>(dataSet.getPDDoc());
        tryHost([&] { dataSet.dataSet->places = GetRowPlaces(dataSet.getPDDoc()); });
    }
    // An archive is done at this point: its cells and responses are followed, but neither a record
    // nor a server.
    if (dataSet.getWorkflowState() == WorkflowState::dataSet) {
        // Goes first, since it may follow the end or the resumption of the workflow, and
        // tellOfMissingResponses speaks up only when the record says ended.
        noteWorkflowState(dataSet);
        tryHost([&] { // on a full disk the table can be read all the same
            FollowSendersOfDataSet(dataSet.getPDDoc(), dataSet.getWorkflowText("workflowId"));
        });
        tryHost([&] { tellOfMissingResponses(dataSet); });
        ConnectOpenDataSet(dataSet);
    }
}
