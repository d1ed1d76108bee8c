/*
 * Fills the forms page of the preferences dialog from the stored preferences and writes back on OK
 * what was changed there. initItems keeps what each control showed, onItemNotify handles the
 * controls that act at once, and apply compares the controls with the kept values. Auto-complete
 * is shown as one mode but stored as several switches, and a lock can take it out of the person's
 * hands. The panel object lives from CreateFormsPrefsPanel to DestroyFormsPrefsPanel.
 */
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/scripts/objects/script_members.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/kinds/barcode/paramsets/manage_params_dialog.h"
#include "forms/fields/kinds/barcode/paramsets/pma_pref.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/dialogkit/prefs_panel.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/tools/dialogs/dialogs.h"
#include "forms/tools/dialogs/preferences/auto_fill_list.h"
#include "forms/util/screen/page_drawing.h"
#include "pellumo/api/color_picker.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

using enum FormsPreference;

constexpr std::uint32_t formsPrefsDialogId = 6200;

// The boxes that show a preference and do nothing else.
constexpr struct {
    // A new row is enough to have a box both filled and stored, as initItems and apply walk the
    // same table.
    ItemId item;
    FormsPreference preference;
} plainBoxes[] = {
    {"tabo"_id, AutoCorrectTabOrder},
    {"focs"_id, FocusRect},
    {"bgcr"_id, RuntimeHighlight},
    {"oflw"_id, RuntimeShowOverflow},
    {"appr"_id, ShowFieldAppearanceWhileAuthoring},
};

// Also walked by both initItems and apply, which find each picker by its item.
constexpr struct {
    ItemId item;
    FormsColorPreference preference;
} pickers[] = {
    {"col1"_id, FormsColorPreference::RuntimeBGIdleColor},
    {"col2"_id, FormsColorPreference::RequiredFieldHLColor},
};

// The modes of auto-complete, in the order of the pop-up.
enum Mode : std::int32_t { off, basic, advanced };
// Indexed by Mode, and added to the pop-up in this order. The enumeration and the rows have to be
// changed together, or a chosen position would mean another mode.
constexpr struct {
    const char* name;
    const char* description;
} modeTexts[] = {
    {"$$$/Dialogs/AFPrefs/AutoCompleteOff", "$$$/Dialogs/AFPrefs/AutoCompleteOffDesc"},
    {"$$$/Dialogs/AFPrefs/AutoCompleteBasic", "$$$/Dialogs/AFPrefs/AutoCompleteBasicDesc"},
    {"$$$/Dialogs/AFPrefs/AutoCompleteAdvanced", "$$$/Dialogs/AFPrefs/AutoCompleteAdvancedDesc"},
};
// Switched together: on for basic and advanced, off for off. AutoCompleteOnTab alone tells the two
// apart.
constexpr FormsPreference basicSwitches[] = {InlineAutoComplete, RecordNewEntries, ShowDropDown};

Mode storedMode()
{
    if (!GetFormsBoolPreference(InlineAutoComplete)) // entries are offered whatever the others say
        return off;
    return GetFormsBoolPreference(AutoCompleteOnTab) ? advanced : basic;
}

// With off, UserAskedToEnableAutoComplete stays as it was, so it still tells that the person once
// chose a mode.
void storeMode(Mode mode)
{
    for (const FormsPreference id : basicSwitches)
        SetFormsBoolPreference(id, mode != off);
    SetFormsBoolPreference(AutoCompleteOnTab, mode == advanced);
    if (mode != off)
        SetFormsBoolPreference(UserAskedToEnableAutoComplete, true);
}

// While this holds, the controls of auto-complete are disabled and apply writes none of its
// preferences.
bool isLocked()
{
    return GetFormsBoolPreference(AutoFillIsLocked);
}

bool redrawViewDoc(ViewDoc view, void*)
{
    for (std::int32_t i = 0; i < PeluView.getPageViewCount(view); ++i) {
        const PageView pageView = PeluView.getNthPageView(view, i);
        // Invalidated first, so that drawNow has the page to paint anew with the changed
        // preferences.
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
    }
    return true;
}

// Passes what happens to an item on to the page, before the base class handles it. The owner given
// to the constructor has to be a Page, since the cast does not check it.
template <class Page> class CFormsPrefsItem : public BaseKWTItem {
public:
    using BaseKWTItem::BaseKWTItem;

    void notify(Notifier notifier) override
    {
        static_cast<Page*>(owner())->onItemNotify(notifier);
        BaseKWTItem::notify(notifier);
    }
};

class CFormsPrefsKWTDialog : public CPeluKWTPrefsPanel {
public:
    CFormsPrefsKWTDialog()
        : CPeluKWTPrefsPanel{IDS_FORMS_PREFS_NAME, formsPrefsDialogId, "PeluForm"_atom}
    {
    }

    void onItemNotify(Notifier notifier)
    {
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier))
            return;
        switch (UITCORE.getItemId(UITCORE.getNotifierItem(notifier))) {
        // The description and the box for numbers depend on the mode, so they follow the pop-up at
        // once.
        case "acpu"_id:
            return updateAutoCompleteState();
        case "acc4"_id:
            // Noted only when the person clicks the box. What updateAutoCompleteState does to it
            // must not count as a choice.
            storesNumbers_ = isOn("acc4"_id);
            return;
        case "acb1"_id:
            RunAutoFillList();
            // The list may have been emptied, and then there is nothing more to open it for.
            return updateEntriesButton();
        case "mbcp"_id: {
            CPMAPref preferences;
            return RunManageParamsDialog(preferences);
        }
        case "tlnk"_id:
            return selectPanel(IDS_FORMS_TRACKER_LINK_TITLE);
        }
    }

private:
    void initItems() override
    {
        calculated_ = GetAppCalculate();
        turn("auto"_id, calculated_);
        // The box and the kept value are set from one reading, so apply sees a difference only if
        // the person made one.
        for (const auto& box : plainBoxes)
            turn(box.item, shown_[box.preference] = GetFormsBoolPreference(box.preference));
        const bool barIsForced = PeluViewUserInterface.isMessageBarForced();
        shown_[HideDocumentMessageBar] = GetFormsBoolPreference(HideDocumentMessageBar);
        // A forced bar shows the box as off, while the kept value is the stored one. If that was
        // true, OK finds a difference and stores false.
        turn("fdmb"_id, !barIsForced && shown_[HideDocumentMessageBar]);
        UITCORE.setItemEnabled(item("fdmb"_id), !barIsForced);

        UITCORE.setItemEnabled(item("acpu"_id), !isLocked());
        for (const auto& mode : modeTexts)
            AddListEntry(item("acpu"_id), MakeUIStringTextByKey(mode.name).handle());
        mode_ = storedMode();
        SelectListEntryByIndex(item("acpu"_id), mode_);
        // The mode is selected and this value read before updateAutoCompleteState, which sets the
        // box from both.
        storesNumbers_ = GetFormsBoolPreference(StoreNumericEntries);
        updateEntriesButton();
        updateAutoCompleteState();
        // Kept from the box and not from the preference. With the mode off and a stored true the
        // box is off, so OK without a change leaves the true in place.
        shown_[StoreNumericEntries] = isOn("acc4"_id);

        for (const auto& picker : pickers) {
            colors_[picker.preference] = GetFormsColorPreference(picker.preference);
            const ColorPickerRecord record{.item = item(picker.item),
                .color = ToHostColor(colors_[picker.preference]),
                .options = {0, 1},
                .clientData = this};
            PeluViewUserInterface.newColorPicker(&record);
        }
        // Only these have to be heard while the page is open; apply reads the others. An item that
        // the dialog lacks is passed over.
        for (const ItemId id : {"acpu"_id, "acc4"_id, "acb1"_id, "mbcp"_id, "tlnk"_id})
            if (const DialogItem heard = item(id))
                new CFormsPrefsItem<CFormsPrefsKWTDialog>{heard, this};
    }

    bool validate() override { return true; }

    void apply() override
    {
        // The call flips the setting, so it may be made only when the box differs from what it
        // showed at first.
        if (isOn("auto"_id) != calculated_)
            ToggleAppCalculation();
        for (const auto& box : plainBoxes)
            storeIfChanged(box.preference, isOn(box.item));
        for (const auto& picker : pickers) {
            HostColor color;
            PeluViewUserInterface.getColorPickerColor(item(picker.item), &color);
            // The exchange keeps the new colour and hands back the former one, so an untouched
            // picker writes nothing.
            if (const ColorSpec chosen = FromHostColor(color);
                chosen != std::exchange(colors_[picker.preference], chosen))
                SetFormsColorPreference(picker.preference, chosen);
        }
        GetOpenDocuments().setFieldHighlightForAll(isOn("bgcr"_id));

        // Open documents are told only when the preference changes. The box says hidden and the
        // call wants shown, hence the negation.
        if (const bool hidesBar = isOn("fdmb"_id); storeIfChanged(HideDocumentMessageBar, hidesBar))
            GetOpenDocuments().setMessageBarStateForAll(!hidesBar);

        if (!isLocked()) {
            if (const Mode mode = chosenMode(); mode != std::exchange(mode_, mode))
                storeMode(mode);
            // Choosing off also unticks this box, so a shown true is stored as false along with
            // the mode.
            storeIfChanged(StoreNumericEntries, isOn("acc4"_id));
        }
        // Comes last, so that the pages are drawn with what has just been stored.
        PeluView.enumViewDocs(hostCallback<redrawViewDoc>(), nullptr);
    }

    void releaseItems() override { } // their objects and the pickers go with them

    bool isOn(ItemId id) const { return UITCORE.getItemBooleanValue(item(id)); }
    void turn(ItemId id, bool on) { UITCORE.setItemBooleanValue(item(id), on); }
    // Returns true only if it wrote. With true kept and the box off it stores false and keeps
    // that, so a second call with the same box does nothing.
    bool storeIfChanged(FormsPreference preference, bool on)
    {
        if (std::exchange(shown_[preference], on) == on)
            return false;
        SetFormsBoolPreference(preference, on);
        return true;
    }
    Mode chosenMode() const
    {
        // Without a selection the index is below zero, and that counts as off.
        return Mode{std::max(GetSelectedListEntryIndex(item("acpu"_id)), 0)};
    }

    void updateAutoCompleteState()
    {
        const Mode mode = chosenMode();
        SetItemTextFromText(
            item("acst"_id), MakeUIStringTextByKey(modeTexts[mode].description).handle());
        const bool completes = !isLocked() && mode != off;
        // Unticks the box in a mode that completes nothing, but leaves storesNumbers_ alone. Going
        // back to basic ticks it again if it was ticked before.
        turn("acc4"_id, completes && storesNumbers_);
        UITCORE.setItemEnabled(item("acc4"_id), completes);
    }

    void updateEntriesButton()
    {
        UITCORE.setItemEnabled(item("acb1"_id), !isLocked() && HasAutoFillEntries());
    }

    // When the page was filled: another program may have set since what nobody has changed here.
    std::map<FormsPreference, bool> shown_;
    std::map<FormsColorPreference, ColorSpec> colors_;
    // The mode shown when the page was filled, or the one applied since. storeMode runs only when
    // the pop-up differs from it.
    Mode mode_ = off;
    bool calculated_ = false;
    bool storesNumbers_ = false; // outlasts a visit to the mode that turns its box off
};

// Null unless the panel exists.
CFormsPrefsKWTDialog* page = nullptr;

}

void CreateFormsPrefsPanel()
{
    page = new CFormsPrefsKWTDialog;
}

void DestroyFormsPrefsPanel()
{
    // Set to null in the same step, so a second call deletes nothing.
    delete std::exchange(page, nullptr);
}
