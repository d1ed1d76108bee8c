/*
 * Keeps for each view document a list of steps done and one of steps undone, made of records that
 * pair a handler with its data. A new record becomes a step at once, or waits until the outermost
 * open group ends. Taking a step moves it out of its list, runs its records from the last to the
 * first and puts those that succeeded into the other list. Edits in place only mark their steps,
 * so that these can be removed together. Unsaved work is mainly found by comparing the latest
 * record with the one at the last save.
 */
#include "pellumo/view/undo.h"

#include "pellumo/text/text_record.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/input.h"
#include "pellumo/view/records.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>

struct UndoRecordRecord {
    ViewDoc document;
    const UndoHandler* handler;
    void* data;

    // The record does not release `data` itself; that is left to the handler's `free`. An error
    // must not leave a destructor, so it is caught here.
    ~UndoRecordRecord()
    {
        if (handler->free)
            pellumo::catchError([&] { handler->free(this); });
    }
};

namespace pellumo::view {
namespace {

using Records = std::vector<std::unique_ptr<UndoRecordRecord>>;

// A step in either list has at least one record, as addUndo, endUndoGroup and takeStep add no
// empty ones. The calls of `records.back()` rely on it.
struct Step {
    Records records; // the last one runs first
    std::string undoTitle; // of a group; when they are empty, the record is asked
    std::string redoTitle;
    bool isOfEdit = false; // of an edit in place
};

}

struct UndoList {
    static constexpr std::size_t mostSteps = 1000; // each keeps copies of what it changed

    std::vector<Step> done; // the next one to take is the last
    std::vector<Step> undone;
    Records group;
    int openGroups = 0;
    int openEdits = 0;
    // While this is set, new records are refused and no other step can be taken.
    bool isRunning = false;
    bool wasCleared = false; // since the running step began
    const UndoRecordRecord* lastSaved = nullptr; // the step that was the latest one then
    bool hasLostUnsaved = false; // which can't be undone any more
    int inputWithEntry = 0; // which has ended an edit: its entry is on its way to being a step

    std::vector<Step>& steps(UndoWay way) { return way == UndoWay::undo ? done : undone; }

    void add(Step step)
    {
        step.isOfEdit = openEdits > 0;
        // A new change makes the undone steps unfit for redoing, so their records are freed.
        undone.clear();
        done.push_back(std::move(step));
        dropOldest();
    }

    // Not during an edit in place: its steps may all be taken back when it ends.
    void dropOldest()
    {
        if (openEdits > 0 || done.size() <= mostSteps)
            return;
        // With 1003 steps, the first three go.
        const auto end = done.end() - mostSteps;
        // They go when the list is whole again, for their handlers hear of it.
        const std::vector<Step> dropped{
            std::make_move_iterator(done.begin()), std::make_move_iterator(end)};
        // The steps left here have been moved from and hold no records, so erasing them calls no
        // handler. The records die with `dropped`, on return.
        done.erase(done.begin(), end);
    }
};

namespace {

// Makes the list at its first use. Null for a document that `find` doesn't know, so callers have
// to check.
UndoList* listOf(ViewDoc document)
{
    if (!find(document))
        return nullptr;
    if (!document->undoList)
        document->undoList = std::make_shared<UndoList>();
    return document->undoList.get();
}

Step* nextStep(ViewDoc document, UndoWay way)
{
    UndoList* list = listOf(document);
    return list && !list->steps(way).empty() ? &list->steps(way).back() : nullptr;
}

UndoRecord nextRecord(ViewDoc document, UndoWay way, const char* type)
{
    const Step* step = nextStep(document, way);
    const UndoRecord record = step ? step->records.back().get() : nullptr;
    return record && std::strcmp(record->handler->type, type) == 0 ? record : nullptr;
}

// Moves the records to the other step as they succeed.
void run(Step& step, Step& taken, UndoWay way, UndoList& list)
{
    // Read before the loop, which may leave `step` without records.
    const ViewDoc document = step.records.back()->document;
    // Each handler hears of the beginning and the end once, however many records it has. They are
    // gathered now because the loop moves the records away.
    std::vector<const UndoHandler*> handlers;
    for (const auto& record : step.records)
        if (std::ranges::count(handlers, record->handler) == 0)
            handlers.push_back(record->handler);
    const auto tellAll = [&](auto slot) {
        for (const UndoHandler* handler : handlers)
            if (handler->*slot)
                callOut([&] { (handler->*slot)(document); });
    };

    tellAll(&UndoHandler::begin);
    // A routine may clear the lists, and what is left of this step is then as outdated as they
    // are.
    while (!step.records.empty() && !list.wasCleared) {
        const UndoRecord record = step.records.back().get();
        const auto routine = way == UndoWay::undo ? record->handler->undo : record->handler->redo;
        if (!routine || !callOut([&] { return routine(record); }))
            break;
        // This turns the order round: undoing b, c leaves c, b, so that redoing starts with b.
        taken.records.push_back(std::move(step.records.back()));
        step.records.pop_back();
    }
    // What stood on the former pages can't be taken back, but the change of these can.
    if (step.records.empty() && taken.records.size() == 1)
        list.wasCleared = false;
    tellAll(&UndoHandler::end);
}

void endEditGroup(ViewDoc document, bool discard)
{
    UndoList* list = listOf(document);
    // The count goes down within the condition. Only the end of the outermost edit goes on from
    // here.
    if (!list || list->openEdits == 0 || --list->openEdits > 0)
        return;
    // Asked before the steps are erased, for afterwards the latest record may be the saved one
    // again. The document then counts as unsaved until `inputCount` changes.
    if (discard && hasUnsavedSteps(document))
        list->inputWithEntry = inputCount();
    // If `done` holds a, t, u and the last two are of the edit, `first` points to t. In `undone`,
    // older steps may lie above those of the edit, so that list is searched as a whole.
    for (std::vector<Step>* steps : {&list->done, &list->undone}) {
        // They are the latest ones: a long list isn't searched for each field that is left.
        const auto first = std::find_if_not(steps->rbegin(), steps->rend(), [&](const Step& step) {
            return step.isOfEdit || steps == &list->undone;
        }).base();
        if (discard)
            steps->erase(
                std::remove_if(first, steps->end(), std::mem_fn(&Step::isOfEdit)), steps->end());
        else
            std::for_each(first, steps->end(), [](Step& step) { step.isOfEdit = false; });
    }
    // Makes up for what was put off while the edit was open.
    list->dropOldest();
}

void setUndoTitle(HostText title, std::uint32_t code)
{
    static constexpr const char16_t* subjects[]
        = {u"Typing", u"Text Color", u"Formatting", u"Alignment", u"Font Size", u"Font"};
    // Odd codes are for undoing, even ones for redoing, two for each subject. Code 4 gives "Redo "
    // and subject (4 - 1) / 2 = 1, "Text Color"; 12 is the last.
    if (code < 1 || code > 2 * std::size(subjects))
        raiseError(errBadParameter);
    setUnits(title, std::u16string{code % 2 ? u"Undo " : u"Redo "} + subjects[(code - 1) / 2]);
}

}

void addUndo(ViewDoc document, const UndoHandler* handler, void* data)
{
    // Made before the checks, so that `data` reaches the handler's `free` even when the record is
    // refused.
    std::unique_ptr<UndoRecordRecord> record{new UndoRecordRecord{document, handler, data}};
    UndoList* list = listOf(document);
    if (!list || list->isRunning)
        return;
    list->group.push_back(std::move(record));
    if (list->openGroups == 0)
        list->add({std::exchange(list->group, {})});
}

void* getUndoData(UndoRecord record)
{
    return record->data;
}

void beginUndoGroup(ViewDoc document)
{
    if (UndoList* list = listOf(document))
        ++list->openGroups;
}

void endUndoGroup(ViewDoc document, HostText undoTitle, HostText redoTitle)
{
    UndoList* list = listOf(document);
    // An end without a beginning is ignored, and a group without records leaves no step. Titles
    // given to inner groups are not used.
    if (list && list->openGroups > 0 && --list->openGroups == 0 && !list->group.empty())
        list->add({std::exchange(list->group, {}), utf8Of(undoTitle), utf8Of(redoTitle)});
}

bool canTakeStep(ViewDoc document, UndoWay way)
{
    const Step* step = nextStep(document, way);
    if (!step || listOf(document)->isRunning || listOf(document)->openGroups > 0)
        return false;
    // Only the record that would run first is asked; the others can't prevent the step. A handler
    // without a test agrees.
    const UndoRecord record = step->records.back().get();
    const auto test = way == UndoWay::undo ? record->handler->canUndo : record->handler->canRedo;
    return !test || callOut([&] { return test(record); });
}

bool takeStep(ViewDoc document, UndoWay way)
{
    CallScope scope;
    if (!canTakeStep(document, way))
        return false;
    // While it runs it is in no list, for its routines may empty those.
    UndoList& list = *listOf(document);
    Step step = std::move(list.steps(way).back());
    list.steps(way).pop_back();
    // Keeps the titles and the mark, so that the step is the same when it comes back.
    Step taken{{}, step.undoTitle, step.redoTitle, step.isOfEdit};
    list.isRunning = true;
    list.wasCleared = false;
    run(step, taken, way, list);
    list.isRunning = false;
    ui::refreshProperties();

    const bool isWhole = step.records.empty();
    // endEditGroup can't reach a step that is in no list. If the edit ended while its step ran,
    // the step is dropped here.
    if (list.wasCleared || (step.isOfEdit && list.openEdits == 0))
        return isWhole;
    // After a failure only the records that succeeded can be taken back. The rest are freed with
    // `step`.
    if (!taken.records.empty())
        list.steps(way == UndoWay::undo ? UndoWay::redo : UndoWay::undo)
            .push_back(std::move(taken));
    return isWhole;
}

std::string titleOfStep(ViewDoc document, UndoWay way)
{
    const bool undoes = way == UndoWay::undo;
    std::string title;
    if (const Step* step = nextStep(document, way)) {
        // A group's own title comes first, then the handler's, then the plain word.
        title = undoes ? step->undoTitle : step->redoTitle;
        const UndoRecord record = step->records.back().get();
        const auto ask = undoes ? record->handler->getUndoTitle : record->handler->getRedoTitle;
        if (HostTextRecord text; title.empty() && ask) {
            callOut([&] { ask(record, &text); });
            title = utf8Of(&text);
        }
    }
    return !title.empty() ? title : undoes ? "Undo" : "Redo";
}

// Names the present state by the address of a record. Undoing and redoing a whole step moves the
// same records and turns them round twice, so the saved state is recognised again.
static const UndoRecordRecord* latestStep(const UndoList& list)
{
    return list.done.empty() ? nullptr : list.done.back().records.back().get();
}

void noteStepsSaved(ViewDoc document)
{
    if (UndoList* const list = listOf(document)) {
        list->lastSaved = latestStep(*list);
        list->hasLostUnsaved = false;
        list->inputWithEntry = 0;
    }
}

void noteLastingEntry(ViewDoc document)
{
    if (UndoList* const list = listOf(document))
        list->hasLostUnsaved = true;
}

bool hasUnsavedSteps(ViewDoc document)
{
    const UndoList* const list = listOf(document);
    // Undoing beyond the saved step counts too: saved after a, b, the document is unsaved once b
    // is undone.
    return list
        && (list->hasLostUnsaved || latestStep(*list) != list->lastSaved
            || (list->inputWithEntry > 0 && list->inputWithEntry == inputCount()));
}

void clearUndoList(ViewDoc document)
{
    if (UndoList* list = listOf(document)) {
        // Has to come first, as it compares `done` with `lastSaved`. Once both are empty, only
        // this flag can tell of unsaved changes.
        list->hasLostUnsaved = hasUnsavedSteps(document);
        list->lastSaved = nullptr;
        // Tells `run` and `takeStep`, whose step is in neither list and so isn't cleared here.
        list->wasCleared = true;
        list->group.clear();
        list->done.clear();
        list->undone.clear();
    }
}

void addUndoEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.addUndo, addUndo);
    table.set(PeluView.beginUndoGroup, beginUndoGroup);
    table.set(PeluView.endUndoGroup, endUndoGroup);
    table.set(PeluView.getUndoData, getUndoData);
    table.set(PeluView.getUndoViewDoc, [](UndoRecord record) { return record->document; });
    table.set(PeluView.getTopUndo, [](ViewDoc document, const char* type) {
        return nextRecord(document, UndoWay::undo, type);
    });
    table.set(PeluView.getTopUndoRedo,
        [](ViewDoc document, UndoRecord* undo, UndoRecord* redo, const char* type) {
            *undo = nextRecord(document, UndoWay::undo, type);
            *redo = nextRecord(document, UndoWay::redo, type);
        });
}

void addUndoEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    // Counts edits, not groups: the steps made meanwhile stay separate and can be undone one by
    // one.
    table.set(PeluViewUserInterface.beginUndoGroup, [](ViewDoc document) {
        if (UndoList* list = listOf(document))
            ++list->openEdits;
    });
    table.set(PeluViewUserInterface.endUndoGroup, endEditGroup);
    table.set(PeluViewUserInterface.setUndoTitle, setUndoTitle);
}

}
