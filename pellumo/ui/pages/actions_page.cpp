/*
 * Runs the property page that lists, adds, edits and deletes the actions of the selected
 * annotations for one trigger at a time. The host calls it through a record that lies within the
 * page object; the dialog must have been created before load fills its lists. Actions are read
 * from the annotations again for each display and each change, not kept in the page. A change is
 * made on the lists that were read, written back to every annotation and recorded as one undo
 * step.
 */
#include "pellumo/ui/pages/actions_page.h"

#include "pellumo/api/actions_panel.h"
#include "pellumo/api/dialog_pages.h"
#include "pellumo/model/action_lists.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/controls/list.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/action_editors.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

using model::ActionList;

// The "actions" dialog must have an item for each of these ids, since itemOf relies on finding it.
constexpr ItemId triggersId = "trig"_id, typesId = "type"_id, listId = "list"_id;
constexpr ItemId addId = "add"_id, editId = "edit"_id, deleteId = "del"_id;

// One step of undo: the entries as they were on its other side.
using Step = std::vector<model::ActionEntries>;

// The swap serves both directions. After a change from A to B the step holds A; undo puts A into
// the annotation and B into the step, and redo swaps them back.
bool takeStep(UndoRecord record)
{
    for (model::ActionEntries& entries : *static_cast<Step*>(view::getUndoData(record)))
        entries.swapWithAnnotation();
    return true;
}

// The undo record owns its step from changeActions on, and free deletes it.
const UndoHandler stepHandler{.type = "Actions",
    .canUndo = [](UndoRecord) { return true; },
    .undo = takeStep,
    .canRedo = [](UndoRecord) { return true; },
    .redo = takeStep,
    .getUndoTitle = [](UndoRecord, HostText title) { setUTF8(title, "Undo Change of Actions"); },
    .getRedoTitle = [](UndoRecord, HostText title) { setUTF8(title, "Redo Change of Actions"); },
    .free = [](UndoRecord record) { delete static_cast<Step*>(view::getUndoData(record)); }};

// An action dictionary names its type under S; whatever is not a dictionary counts as "GoTo".
Atom typeOf(CosObj action)
{
    return model::isDictionary(action) ? model::nameOf(model::entryOf(action, "S"_atom))
                                       : "GoTo"_atom;
}

class ActionsPage {
public:
    static ActionsPage& of(PropertyPageRecord* record)
    {
        return *static_cast<ActionsPage*>(record->client);
    }

    // As the record is a member, the host's pointer to it is good until deletePage deletes the
    // whole page. The client pointer leads each callback back to the object.
    PropertyPageRecord record{.client = this,
        .createPage = [](PropertyPageRecord* page) { return of(page).createDialog(); },
        .deletePage = [](PropertyPageRecord* page) { delete &of(page); },
        .getPageId = [](PropertyPageRecord*) { return "Actions"_atom; },
        .getTitle = [](PropertyPageRecord*) { return text::newTextFromPlainString("Actions"); },
        .getSize =
            [](PropertyPageRecord* page, std::uint32_t* width, std::uint32_t* height) {
                // The dialog has to exist by now, so createPage must have been called first.
                const DevicePoint size = of(page).dialog_->root->size();
                *width = static_cast<std::uint32_t>(size.x);
                *height = static_cast<std::uint32_t>(size.y);
            },
        .onItemNotify = [](PropertyPageRecord* page, DialogItem, Notifier,
                            ItemId id) { of(page).itemChanged(id); }};

    void load(const ActionsPanelRecord& given)
    {
        document_ = given.document;
        editable_ = given.editable;
        // Copied, because loadActionsPanel frees the given record and its arrays once load
        // returns.
        annotations_.assign(given.annotations, given.annotations + given.annotationCount);
        List& triggers = listOf(triggersId);
        // Taken before the list is cleared. The same row is chosen again if the new list has it,
        // otherwise the first.
        const std::int32_t chosen = chosenIn(triggersId);
        triggers.clear();
        for (const auto& trigger : std::span(given.triggers, given.triggerCount))
            triggers.append(std::u16string{unitsOf(trigger.label)}, std::intptr_t(trigger.key));
        triggers.selectOnly(triggers.at(triggers.at(chosen) ? chosen : 0));

        List& types = listOf(typesId);
        // The types do not depend on the annotations, so they are filled in once, and the person's
        // choice among them survives later loads.
        if (types.count() == 0) {
            for (const Atom type : view::editableActionTypes())
                types.append(widen(view::titleOfActionType(type)), std::intptr_t(type));
            types.selectOnly(types.at(0));
        }
        showActions(0);
    }

private:
    Dialog createDialog()
    {
        dialog_ = openDialog(nullptr, "actions");
        // The page keeps the dialog alive through dialog_ and hands out only a plain pointer.
        return dialog_.get();
    }

    Control& itemOf(ItemId id) const { return *findItem(*dialog_->root, id); }
    List& listOf(ItemId id) const { return static_cast<List&>(itemOf(id)); }
    // With nothing selected the index is negative, which updateButtons takes as no row.
    std::int32_t chosenIn(ItemId id) const { return listOf(id).indexOf(listOf(id).selectedAt()); }
    // Works for the three lists alike, as each keeps an atom as the id of its entries.
    Atom atomIn(ItemId id) const
    {
        const ListEntry entry = listOf(id).selectedAt();
        return entry ? static_cast<Atom>(entry->id) : Atom::none;
    }

    std::vector<ActionList> readLists() const
    {
        // One list for each annotation, in the order of annotations_; changeActions pairs them by
        // index.
        std::vector<ActionList> lists;
        for (const CosObj annotation : annotations_)
            lists.push_back(model::readActionList(annotation, atomIn(triggersId)));
        return lists;
    }

    // Of annotations that do different things, none is shown.
    void showActions(std::int32_t selected)
    {
        const std::vector<ActionList> lists = readLists();
        // Only the types and their order are compared: two URI actions with different targets
        // agree, while GoTo, URI and URI, GoTo do not. Without annotations this is true as well,
        // hence the separate test for empty before front is used.
        const bool agree = std::ranges::all_of(lists, [&](const ActionList& each) {
            return std::ranges::equal(each, lists.front(), {}, typeOf, typeOf);
        });
        List& list = listOf(listId);
        list.clear();
        if (agree && !lists.empty())
            for (const CosObj action : lists.front())
                list.append(
                    widen(view::titleOfActionType(typeOf(action))), std::intptr_t(typeOf(action)));
        // After the last of three rows is deleted, min(2, 1) selects the new last row. An empty
        // list gives -1, for which there is no entry to select.
        list.selectOnly(list.at(std::min(selected, list.count() - 1)));
        updateButtons();
    }

    void updateButtons()
    {
        itemOf(addId).enabled = itemOf(typesId).enabled = editable_;
        itemOf(deleteId).enabled = editable_ && chosenIn(listId) >= 0;
        // Actions of a type without an editor can still be deleted, but not edited.
        itemOf(editId).enabled
            = editable_ && std::ranges::count(view::editableActionTypes(), atomIn(listId)) > 0;
    }

    // Another trigger shows another set of actions and so starts at its first row. A choice in the
    // list of types needs no answer, as it is read when something is added.
    void itemChanged(ItemId id)
    {
        if (id == triggersId)
            showActions(0);
        else if (id == listId)
            updateButtons();
        else if (id == addId || id == editId || id == deleteId)
            changeActions(id);
    }

    void changeActions(ItemId button)
    {
        // Read again, because the annotations may have changed since the list was shown.
        std::vector<ActionList> lists = readLists();
        // For an addition this is the row after the last one shown, where the new action will
        // stand and be selected: with two shown, row 2.
        const std::int32_t row = button == addId ? listOf(listId).count() : chosenIn(listId);
        // The row must exist in every list, as it is used as an index into each below. Otherwise
        // the page only shows the present state.
        if (button != addId && std::ranges::any_of(lists, [&](const ActionList& each) {
                return row >= std::ssize(each); // a script has taken it
            }))
            return showActions(0);
        if (button == deleteId) {
            for (ActionList& list : lists)
                list.erase(list.begin() + row);
        } else if (!editDrafts(lists, button == addId ? std::nullopt : std::optional{row})) {
            // Cancelled: the lists are dropped before anything is written, and no undo step is
            // made.
            return;
        }
        auto step = std::make_unique<Step>();
        for (std::size_t i = 0; i < lists.size(); ++i) {
            // The entries must be saved before they are overwritten, or undo would bring back the
            // new state.
            step->emplace_back(annotations_[i]);
            model::writeActionList(annotations_[i], atomIn(triggersId), lists[i]);
        }
        // The undo record takes over the step here, so that one undo reverts all the annotations
        // together.
        view::addUndo(document_, &stepHandler, step.release());
        showActions(row);
    }

    // Of the row's actions, or else of new ones at the end. False when the person cancels, which
    // leaves nothing behind.
    bool editDrafts(std::vector<ActionList>& lists, std::optional<std::int32_t> row) const
    {
        const PDDoc document = view::getPDFDocument(document_);
        const CosDoc objects = model::getCosDoc(document);
        // Remembered before the drafts are made, since making them may set flags on the document.
        const std::uint32_t flags = model::getDocFlags(document);
        const Atom type = atomIn(row ? listId : typesId);
        std::vector<PDAction> drafts;
        for (ActionList& list : lists) {
            // A reference into the list, so the assignment puts the draft in the row's place, or
            // in the new last one, and changeActions later writes it out.
            CosObj& draft = row ? list[*row] : list.emplace_back();
            draft
                = row ? model::draftOfAction(objects, draft) : model::newDraftAction(objects, type);
            drafts.push_back(model::actionFromCosObj(draft));
        }
        const bool confirmed = view::editActions(document_, type, drafts);
        // The document may have been closed while the editor was open, so this comes before its
        // flags are touched.
        if (view::isViewDocDead(document_))
            return false;
        // Clears only the flags that were not set before: with 01 at the start and 11 now, ~01
        // takes away 10 and leaves 01.
        if (!confirmed)
            model::clearDocFlags(document, ~flags);
        return confirmed;
    }

    std::shared_ptr<DialogRecord> dialog_;
    ViewDoc document_ = nullptr;
    // The targets of every read and write on this page, as of the last load.
    std::vector<CosObj> annotations_;
    bool editable_ = false;
};

void loadActionsPanel(PropertyPageRecord* page, PropertyContainer, ActionsPanelRecord* given)
{
    // The page takes over the record with all it holds. The labels go first, because the array
    // that leads to them is freed next.
    const auto free = [](ActionsPanelRecord* record) {
        for (const auto& trigger : std::span(record->triggers, record->triggerCount))
            text::destroyText(trigger.label);
        support::freeMemory(record->triggers);
        support::freeMemory(record->annotations);
        support::freeMemory(record);
    };
    // Frees the record also when load ends with an exception.
    const std::unique_ptr<ActionsPanelRecord, decltype(free)> owned{given};
    ActionsPage::of(page).load(*given);
}

}

void addActionsPageEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    // Each request makes a new page on the heap; its deletePage callback is what deletes it.
    table.set(
        PeluViewUserInterface.getActionsPanelRecord, [] { return &(new ActionsPage)->record; });
    table.set(PeluViewUserInterface.loadActionsPanel, loadActionsPanel);
}

}
