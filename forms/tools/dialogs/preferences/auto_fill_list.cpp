/*
 * Shows the remembered auto-complete values in a resizable modal dialog and removes the selected
 * ones or all of them after a question. Values are read from the auto-fill engine into the list
 * and into values_, and the id of an entry is its index there. A removal goes to the engine and is
 * stored during the same notification, so closing the dialog has nothing left to save. Changes of
 * the window's bounds come through the same notify and move the items along.
 */
#include "forms/tools/dialogs/preferences/auto_fill_list.h"

#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/autofill/engine/interface.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_callback.h"

namespace {

constexpr std::uint32_t autoFillListId = 6500;
constexpr std::int32_t resizableStyle = 10;
constexpr int leastWidth = 300, leastHeight = 200;

// Only the answer 1 lets the removal go on; anything else leaves the entries alone.
bool askToRemove(std::int32_t questionId, const char* key)
{
    CAlertRecord question{nullptr, AlertRecord::yesNo, CAVAlert::warning, false, nullptr,
        MakeUIStringText(questionId).handle()};
    return question.runRemembered(key) == 1;
}

class CAutoFillList : public CPeluKWTDialog {
public:
    void run()
    {
        const StKWTResourceContext resources;
        PrepareHostForModalDialog();
        // The object is a temporary in RunAutoFillList, which destroys it, so the dialog must not
        // do so.
        ownedByCreator = true;
        UITCORE.runModalDialog(UITCORE.getResourceContext(),
            LookupKWTDialogName(nullptr, autoFillListId, ""), autoFillListId, resizableStyle,
            hostCallback<KWTDialogInitProc>(), static_cast<CPeluKWTDialog*>(this));
    }

private:
    std::int32_t init() override
    {
        const std::int32_t error = CPeluKWTDialog::init();
        bounds_ = UITCORE.getDialogBounds(dialog()); // now that it has its place
        return error;
    }

    void initItems() override
    {
        UITCORE.setItemStyle(list(), severalSelections);
        // The engine has to be ready before addEntries asks it for values.
        InitAutoFill();
        addEntries();
        // Selected before updateButtons, which enables Delete by the number of selected entries.
        SelectListEntryByIndex(list(), 0);
        updateButtons();
    }

    // May run more than once. values_ only grows, so after three values the next call gives ids
    // from 3 and the earlier ids still hold.
    void addEntries()
    {
        std::optional<std::string> value;
        for (AFStatus status = AFFirstValue(value); status == AF_OK && value;
             status = AFNextValue(*value, value)) {
            // An empty value gets no entry, but the loop still goes on from it to the next one.
            if (value->empty())
                continue;
            CAS::Text text = CAS::Text::fromUTF8(*value);
            // The id is the index the value is about to get, so it is taken before push_back.
            UITCORE.setEntryId(AddListEntry(list(), text.handle()), std::ssize(values_));
            values_.push_back(*value);
        }
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        if (UITCORE.isNotifierType(notifier, boundsChangedNotifier)
            || UITCORE.isNotifierType(notifier, windowMovedNotifier))
            return followBounds();
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
            return;
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        // The selection is asked for anew each time, because remove destroys the entry it is
        // given. The loop ends when none is selected.
        if (id == "dele"_id && askToRemove(IDS_QUESTION_REMOVE, "pform_afentries_remove"))
            while (const ListEntry entry = GetSelectedListEntry(list()))
                remove(entry);
        if (id == "clea"_id && askToRemove(IDS_QUESTION_REMOVEALL, "pform_afentries_removeall")) {
            addEntries(); // also what other programs have learnt since
            while (const ListEntry entry = UITCORE.getListEntry(list(), 0))
                remove(entry);
        }
        // Runs for each change made by the person, so a removal is stored before the dialog can be
        // cancelled.
        AFStoreChanges();
        updateButtons();
    }

    bool validate() override { return true; }
    void onDestroy() override { }

    DialogItem list() const { return item("list"_id); }

    // The id is read before the entry goes. The value stays in values_, since erasing it would
    // shift the indexes that other entries use as ids.
    void remove(ListEntry entry)
    {
        AFDeleteValue(values_[static_cast<std::size_t>(UITCORE.getEntryId(entry))]);
        UITCORE.destroyEntry(entry);
    }

    void updateButtons()
    {
        UITCORE.setItemEnabled(item("dele"_id), UITCORE.getSelectedEntryCount(list()) > 0);
        UITCORE.setItemEnabled(item("clea"_id), UITCORE.getEntryCount(list()) > 0);
    }

    // Setting the bounds notifies nobody, so this is never entered again.
    void followBounds()
    {
        const KWTRect now = UITCORE.getDialogBounds(dialog());
        const int width = now.right - now.left, height = now.bottom - now.top;
        // One side too small is enough to bring back the last good bounds, position included. From
        // 300 by 200, a change to 299 by 500 ends at 300 by 200 again, and no item moves.
        if (width < leastWidth || height < leastHeight)
            return UITCORE.setDialogBounds(dialog(), bounds_);
        // Measured against the last accepted bounds, so these have to be replaced afterwards. From
        // 300 by 200 to 310 by 220 gives 10 and 20. A mere move gives 0 and 0 but still records
        // the new place.
        const int wider = width - (bounds_.right - bounds_.left);
        const int taller = height - (bounds_.bottom - bounds_.top);
        bounds_ = now;
        // The list grows both ways and the text only in width. OK and Cancel keep to the lower
        // right corner, the other two buttons to the lower edge.
        moveEdges("list"_id, {0, 0, wider, taller});
        moveEdges("dsc1"_id, {0, 0, wider, 0});
        for (const ItemId id : {okItemId, cancelItemId})
            moveEdges(id, {wider, taller, wider, taller});
        for (const ItemId id : {"clea"_id, "dele"_id})
            moveEdges(id, {0, taller, 0, taller});
    }

    void moveEdges(ItemId id, const DeviceRect& by)
    {
        // The two rectangles differ in order: KWTRect starts with top and left, DeviceRect with
        // left and top.
        const KWTRect was = UITCORE.getItemBounds(item(id));
        UITCORE.setItemBounds(item(id),
            {std::int16_t(was.top + by.top), std::int16_t(was.left + by.left),
                std::int16_t(was.bottom + by.bottom), std::int16_t(was.right + by.right)});
    }

    // By the entries' ids. What an entry shows was made fit for display, and may differ.
    std::vector<std::string> values_;
    KWTRect bounds_; // the last that were large enough
};

}

void RunAutoFillList()
{
    CAutoFillList{}.run();
}
