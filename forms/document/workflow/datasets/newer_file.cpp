/*
 * Merges what another program has saved in a data set's file into the data set that is open here.
 * The public functions open that file, decide which answers from here must survive, and hand their
 * names to takeOver, which makes the other rows like those in the file. Rows corrected here are
 * told from untouched ones by comparing digests with those kept in the data set's state. After a
 * merge the file has to be written anew, under a DataSetLock. The same digests help to decide
 * whether a document may replace another file.
 */
#include "forms/document/workflow/datasets/newer_file.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/removed_responses.h"
#include "forms/document/workflow/datasets/response_table.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/datasets/tracked_data_set.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/embedded_files.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/identifiers.h"
#include "forms/util/values/md5.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <set>

namespace {

bool isTakingOver = false;

std::string posixPathOf(PDDoc document)
{
    return GetPathOfDocument(document).getNameAsText(CAS::PathName::posix).utf8();
}

// Afterwards `dataSet` has the rows of `newer`, and those in `addedHere` as they were. The names
// must be filtered before: a row that is neither in `newer` nor in the list is removed here. Where
// both have a name for different answers, the one from here keeps it and the other gets a free
// name.
void takeOver(PDDoc dataSet, PDDoc newer, const std::vector<CAS::Text>& addedHere)
{
    const auto isAddedHere = [&](const CAS::Text& name) {
        return std::ranges::any_of(
            addedHere, [&](const CAS::Text& added) { return added.compare(name) == 0; });
    };
    isTakingOver = true;
    const AtEnd end{[] { isTakingOver = false; }};
    const ScopedPermissionGrant grant{dataSet, permissionDocument, modifyOperation};
    // Columns come before the rows that may have cells in them.
    AddMissingColumns(dataSet, newer);
    AddRemovedResponses(dataSet, newer);
    CopyTakenFiles(dataSet, newer);
    for (const CAS::Text& name : ListResponses(dataSet))
        if (!isAddedHere(name) && !PDModel.isEmbeddedFileValid(FindResponse(newer, name)))
            RemoveEmbeddedFile(dataSet, FormString::fromText(name.handle()));
    // A Cos object belongs to its document, so the row is copied into that of `dataSet` before it
    // is put there under its name.
    const auto copyRow = [&](const CAS::Text& name, const CAS::Text& newName) {
        const CosObj copy = Cos.copyObject(PDModel.getEmbeddedFileCosObj(FindResponse(newer, name)),
            PDModel.getCosDoc(dataSet), true);
        if (!PutEmbeddedFile(dataSet, FormString::fromText(newName.handle()), copy))
            raiseHostError(errGeneral);
    };
    std::vector<CAS::Text> others;
    for (const CAS::Text& name : ListResponses(newer))
        if (!isAddedHere(name))
            copyRow(name, name);
        else if (AreOfDifferentAnswers(FindResponse(dataSet, name), FindResponse(newer, name)))
            others.push_back(name);
    // These wait until the other rows of `newer` are in, so that no free name is chosen that one
    // of those still needs.
    for (const CAS::Text& name : others)
        copyRow(name, GetFreeResponseName(dataSet, name));
}

// Null for what is neither a data set nor an archive.
const DocFormState* collectionOf(PDDoc document)
{
    const DocFormState* const state = GetOpenDocuments().getDocStateForDocument(document);
    const std::uint32_t kind = state ? state->getWorkflowState() : WorkflowState::none;
    return kind == WorkflowState::dataSet || kind == WorkflowState::archive ? state : nullptr;
}

// Both must be of the same kind as well: an archive doesn't match a data set, even with the same
// workflowId.
bool areOfOneWorkflow(PDDoc one, PDDoc other)
{
    const DocFormState *const own = collectionOf(one), *const state = collectionOf(other);
    return own && state && own->getWorkflowState() == state->getWorkflowState()
        && own->getWorkflowText("workflowId").compare(state->getWorkflowText("workflowId")) == 0;
}

// Changes when the answer, its respondent's name or address, or the time of its arrival does. The
// zero byte before each text keeps neighbours apart: "ab" and "c" would otherwise give the same
// bytes as "a" and "bc". A row without a date adds nothing for it.
std::string digestRow(PDFileSpec row)
{
    MD5 digest = DigestResponse(row);
    for (const char* column : {respondentNameColumn, respondentEmailColumn})
        digest.add('\0' + GetTextCell(row, column).utf8());
    if (HostTimeRec received{};
        Portfolio.getCollectionItemDate(row, Core.atomFromString(receivedDateColumn), &received))
        digest.add(std::to_string(ToAnswerTime(received)));
    return BytesToHexText(digest.finish()).utf8();
}

// As it was before the person has corrected it here; empty where he hasn't.
std::string digestBeforeChanges(PDDoc dataSet, const CAS::Text& name)
{
    const DocFormState* const state = collectionOf(dataSet);
    if (!state || !state->dataSet)
        return {};
    const auto row = state->dataSet->corrected.find(name.utf8());
    return row == state->dataSet->corrected.end() ? std::string{} : row->second.digest;
}

auto timeOfFile(const CAS::Path& file)
{
    FileInfo info;
    file.getItemInfo(info);
    return ToAnswerTime(info.modificationTime);
}

// What people see of an answer in its row.
std::map<Atom, std::string> readCells(PDDoc dataSet, PDFileSpec row)
{
    // A cell with neither text nor number gets no entry, so one that was emptied makes two maps
    // unequal. Numbers are written by std::to_string, 2.5 as "2.500000", which is fine for
    // comparing maps that were both made here.
    std::map<Atom, std::string> cells;
    const auto put = [&](Atom column) {
        CAS::Text text;
        double number = 0;
        if (Portfolio.getCollectionItemText(row, column, text.handle()))
            cells[column] = text.utf8();
        else if (Portfolio.getCollectionItemNumber(row, column, &number))
            cells[column] = std::to_string(number);
    };
    put(Core.atomFromString(respondentNameColumn));
    put(Core.atomFromString(respondentEmailColumn));
    for (const auto& [column, subtype] : GetColumnSubtypes(dataSet))
        if (!GetDataNameOfColumn(column).isEmpty())
            put(column);
    return cells;
}

[[noreturn]] void raiseChangedByOthers(PDFileSpec row)
{
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/ChangedByOthers");
    message.replaceCString("%1", NameInMessage(GetTextCell(row, respondentNameColumn)));
    const std::string utf8Mark = "\xEF\xBB\xBF"; // the platform's encoding doesn't have all names
    raiseHostError(PeluSupport.registerErrorString(0, (utf8Mark + message.utf8()).c_str()));
}

// Null when the file is as it was read here, or somebody has put another document in its place.
std::unique_ptr<FormFile> openNewerFile(PDDoc dataSet)
{
    const CAS::Path path = GetPathOfDocument(dataSet);
    std::unique_ptr<FormFile> file;
    const auto idOf = [](PDDoc document) { return GetDocIdBytes(document, DocIdPart::changing); };
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    // A file that can't be opened counts as no newer one; the error goes no further.
    const std::int32_t error = tryHost([&] {
        file = std::make_unique<FormFile>(
            PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true));
    });
    // Each saving gives a new changing ID, so equal ones mean that the file is still what was
    // read. The caller owns the opened file and must keep it until the rows are copied.
    return !error && file->get() && idOf(file->get()) != idOf(dataSet)
            && areOfOneWorkflow(dataSet, file->get())
        ? std::move(file)
        : nullptr;
}

}

// Members are made in the order of their declaration: the store is locked before the file, and let
// go after it.
DataSetLock::DataSetLock(PDDoc dataSet)
    : file_{posixPathOf(dataSet)}
{
    if (!file_)
        raiseHostError(errFileInUse);
}

bool IsTakingOverNewerFile()
{
    return isTakingOver;
}

bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere)
{
    const std::unique_ptr<FormFile> newer = openNewerFile(dataSet);
    if (!newer)
        return false;
    const KnownAnswers known{newer->get()}; // some people send theirs twice
    std::vector<CAS::Text> news = addedHere;
    // An answer that the newer file has under another name is dropped from the list, and takeOver
    // then removes its row here. Without this, an answer sent twice would stand in two rows.
    std::erase_if(news, [&](const CAS::Text& name) {
        return !PDModel.isEmbeddedFileValid(FindResponse(newer->get(), name))
            && known.hasAnswerOf(FindResponse(dataSet, name));
    });
    takeOver(dataSet, newer->get(), news);
    return true;
}

bool TakeOverNewerFileWithArrived(PDDoc dataSet, std::vector<CAS::Text>& addedHere)
{
    const std::unique_ptr<FormFile> newer = openNewerFile(dataSet);
    if (!newer)
        return false;
    const std::set<std::string> removed = ListRemovedResponses(newer->get());
    const KnownAnswers known{newer->get()};
    // Must run before takeOver, which exchanges the rows that are looked up here. Names that were
    // removed there, exist there, or whose answer is known there are dropped, so the caller's list
    // ends with just those that come on top.
    std::erase_if(addedHere, [&](const CAS::Text& name) {
        return removed.contains(name.utf8())
            || PDModel.isEmbeddedFileValid(FindResponse(newer->get(), name))
            || known.hasAnswerOf(FindResponse(dataSet, name));
    });
    takeOver(dataSet, newer->get(), addedHere);
    return true;
}

FormerRow ReadFormerRow(PDDoc dataSet, PDFileSpec row)
{
    return {.digest = digestRow(row), .cells = readCells(dataSet, row)};
}

// Works in three steps: it finds the rows of `saved` that must survive, lets takeOver fetch the
// rest, and then gives the rows their places again. The error for a conflict is raised in the
// first step, while `saved` is still unchanged.
bool TakeOverBelowChanges(PDDoc dataSet, PDDoc saved)
{
    const DocFormState* const state = collectionOf(dataSet);
    const std::unique_ptr<FormFile> newer
        = state && state->dataSet ? openNewerFile(dataSet) : nullptr;
    if (!newer)
        return false;
    const std::map<std::string, FormerRow>& corrected = state->dataSet->corrected;
    // Whoever takes an answer in makes a file of his own of it, at another time.
    const auto isCorrectedThere = [&](const auto& former, PDFileSpec theirs) {
        // Another digest alone may only mean that the other program has taken the same answer in
        // by itself. So the visible cells must differ too, unless the row has a recorded place
        // here: then the digest is enough.
        const auto& [name, row] = former;
        return digestRow(theirs) != row.digest
            && (state->dataSet->places.contains(name)
                || readCells(newer->get(), theirs) != row.cells);
    };
    const std::set<std::string> removed = ListRemovedResponses(newer->get());
    // Read before takeOver, which replaces rows and their places with them.
    std::map<std::string, double> places = GetRowPlaces(saved);
    // If A was recorded at 1 and B at 2, and now A is at 2 and B at 1, the person has sorted them
    // and his places hold. If all rows that are still here have their recorded places, those of
    // the newer file are taken. Rows that are gone don't count as sorted.
    const bool isSortedHere = std::ranges::any_of(state->dataSet->places, [&](const auto& former) {
        const auto row = places.find(former.first);
        return row != places.end() && row->second != former.second;
    });
    if (!isSortedHere)
        places = GetRowPlaces(newer->get());
    const KnownAnswers known{newer->get()};
    std::vector<CAS::Text> own;
    for (const CAS::Text& name : ListResponses(saved)) {
        const PDFileSpec row = FindResponse(saved, name), theirs = FindResponse(newer->get(), name);
        const bool isThere = PDModel.isEmbeddedFileValid(theirs);
        const bool isRemoved = !isThere && removed.contains(name.utf8());
        const auto former = corrected.find(name.utf8());
        // A row that was changed and then changed back has its former digest again, and counts as
        // not corrected.
        const bool isCorrected
            = former != corrected.end() && digestRow(row) != former->second.digest;
        if (isCorrected && (isRemoved || (isThere && isCorrectedThere(*former, theirs))))
            raiseChangedByOthers(row);
        // Besides corrected rows, those survive that have another answer there under the same
        // name, or that are missing there without having been removed or being known under another
        // name. For the rest the newer file decides.
        if (isCorrected
            || (isThere ? AreOfDifferentAnswers(row, theirs)
                        : !isRemoved && !known.hasAnswerOf(row)))
            own.push_back(name);
    }
    takeOver(saved, newer->get(), own);
    // The grant within takeOver has ended with it, and the places are still to be written.
    const ScopedPermissionGrant grant{saved, permissionDocument, modifyOperation};
    const Atom column = Core.atomFromString(arrivalColumn);
    std::vector<CAS::Text> arrived;
    // A row without a known place is new to the order that was chosen, whether it comes from here
    // or from the file, and goes to the end.
    for (const CAS::Text& name : ListResponses(saved))
        if (const auto place = places.find(name.utf8()); place != places.end())
            Portfolio.setCollectionItemNumber(FindResponse(saved, name), column, place->second);
        else
            arrived.push_back(name);
    PutRowsLast(saved, arrived);
    MarkLatestAnswers(saved);
    return true;
}

bool TakeOverIntoCopy(PDDoc dataSet, const CAS::Path& copy)
{
    std::optional<FormFile> file;
    // Only the opening is guarded. A conflict raised by TakeOverBelowChanges reaches the caller,
    // and the copy is then not saved.
    if (tryHost([&] {
            file.emplace(PDModel.openDoc(copy.handle(), copy.fileSystem(), nullptr, true));
        }))
        return false;
    if (!TakeOverBelowChanges(dataSet, file->get()))
        return false;
    PDModel.saveDoc(file->get(), writeAnew, nullptr, nullptr);
    return true;
}

std::uint16_t CatchUpWithFile(PDDoc dataSet)
{
    // With unsaved changes the data set is its own `saved`, so the merge happens in place.
    // Appending is right only when nothing was taken over, for then the file is still the one that
    // was read.
    const bool isNewer = HasUnsavedChanges(dataSet) ? TakeOverBelowChanges(dataSet, dataSet)
                                                    : TakeOverNewerFile(dataSet);
    return isNewer ? writeAnew : appendChanges;
}

std::unique_ptr<DataSetLock> TakeOverBeforeSave(PDDoc document)
{
    if (!PeluView.findViewDoc(document) || !HasUnsavedChanges(document) || !collectionOf(document)
        || os::SaveLock::isHeldHere(posixPathOf(document))) // whoever has it has done this
        return nullptr;
    // The lock is taken before the file is looked at, so that nobody can write it in between. When
    // there is nothing to merge it is let go on return.
    auto lock = std::make_unique<DataSetLock>(document);
    return TakeOverBelowChanges(document, document) ? std::move(lock) : nullptr;
}

// To open any other file would bring its form to life, which tells what is wrong with it.
static bool hasEmbeddedFiles(const CAS::Path& file)
{
    const CosOpenParams params{.fileSystem = file.fileSystem(), .path = file.handle()};
    const std::unique_ptr<CosDocRecord, CloseCosDoc> document{Cos.openDocument(&params)};
    const CosObj names = Cos.getDictEntry(Cos.getDocRoot(document.get()), "Names"_atom);
    return IsDict(names) && Cos.dictHasKey(names, "EmbeddedFiles"_atom);
}

bool MayReplaceAnswers(PDDoc document, const CAS::Path& file)
{
    bool mayReplace = true;
    tryHost([&] {
        if (!hasEmbeddedFiles(file))
            return;
        const FormFile old{PDModel.openDoc(file.handle(), file.fileSystem(), nullptr, true)};
        if (!collectionOf(old.get()))
            return;
        const std::vector<CAS::Text> answers = ListResponses(old.get());
        // Becomes false as soon as there are answers, so another workflow, or an error in the
        // comparison below, leaves it at that.
        mayReplace = answers.empty();
        if (mayReplace || !areOfOneWorkflow(document, old.get()))
            return;
        const std::set<std::string> removed = ListRemovedResponses(document);
        const bool isNewer = timeOfFile(file) > timeOfFile(GetPathOfDocument(document));
        // An answer that the document lacks must be on its list of removed ones. One that both
        // have matters only if the file is later: its digest must then be that of the row here, or
        // that from before the correction here. With D1 corrected to D2, a file with D1 or D2 may
        // be replaced, one with D3 not.
        mayReplace = std::ranges::all_of(answers, [&](const CAS::Text& name) {
            const PDFileSpec row = FindResponse(document, name);
            if (!PDModel.isEmbeddedFileValid(row))
                return removed.contains(name.utf8());
            const std::string there = digestRow(FindResponse(old.get(), name));
            return !isNewer || there == digestRow(row)
                || there == digestBeforeChanges(document, name);
        });
    });
    return mayReplace;
}

void FollowNewerFile(PDDoc dataSet)
{
    if (HasUnsavedChanges(dataSet))
        return;
    // Locked before the look at the file and until it is saved, as the merge is only right for the
    // file that was read.
    const DataSetLock lock{dataSet};
    if (TakeOverNewerFile(dataSet))
        PDModel.saveDoc(dataSet, writeAnew, nullptr, nullptr);
}
