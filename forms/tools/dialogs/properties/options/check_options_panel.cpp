/*
 * Shows and applies the options that check boxes and radio buttons have in common: mark style,
 * export value, checked by default, in unison. loadFromWidgets merges the options of the selected
 * buttons into the items. A change goes back through applyToButtons, which edits the buttons one
 * by one and then reloads the tab, so that it shows what the fields really took. Changing the
 * default or the export value can also disturb the present value, so both handlers note the state
 * of the buttons before they touch them.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/properties/options/default_values.h"
#include "forms/tools/dialogs/properties/options/field_options.h"
#include "forms/tools/dialogs/properties/options/selected_options.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/name_notes.h"

#include <map>
#include <set>
#include <vector>

namespace {

class CPropsOptionsCheckBasedWidget : public CFieldPropertyPanel {
public:
    CPropsOptionsCheckBasedWidget(const Identity& identity, UIStringId hint)
        : CFieldPropertyPanel(identity)
        , hint_(hint)
    {
    }

private:
    void initItems() override
    {
        addListEntries("styl"_id,
            {IDS_CHKBOX_CHECK, IDS_CHKBOX_CIRCLE, IDS_CHKBOX_CROSS, IDS_CHKBOX_DIAMOND,
                IDS_CHKBOX_SQUARE, IDS_CHKBOX_STAR});
        SetItemTextFromResource(getItem("hint"_id), hint_);
        trackItems({"styl"_id, "ssty"_id, "expt"_id, "sexp"_id, "chec"_id, "inun"_id, "hint"_id});
    }

    void loadFromWidgets() override
    {
        using Options = CheckFieldOptions;
        const SelectedOptions options{ReadCheckFieldOptions, widgets, viewDocument};
        if (!options)
            return;
        const Options& first = options.first();
        // Differing export values show as an empty text. As takeExportValue ignores an empty text,
        // leaving it so doesn't level them.
        setItemText(
            "expt"_id, options.agree(&Options::exportValue) ? first.exportValue : CAS::Text{});
        UITCORE.selectItemText(getItem("expt"_id));
        selectListEntry("styl"_id, first.styleIndex, options.agree(&Options::styleIndex));
        setItemChecked(
            "chec"_id, first.checkedByDefault, options.agree(&Options::checkedByDefault));
        setItemChecked("inun"_id, first.inUnison, options.agree(&Options::inUnison));
    }

    void onItemChanged(ItemId id) override
    {
        switch (id) {
        case "chec"_id:
            return takeDefault(isItemChecked(id));
        case "expt"_id:
            return takeExportValue();
        case "inun"_id:
            // The flag belongs to the field, not to the button. Two selected buttons of one field
            // set it twice, with the same result.
            return applyToButtons([on = isItemChecked(id)](CChkBxBasedWidget& button) {
                auto& field = static_cast<CChkBxBasedField&>(*button.getField());
                field.setFlags(on ? CPDField::addFlags : CPDField::clearFlags, flagRadiosInUnison);
                field.normalizeStates();
            });
        case "styl"_id:
            // Without a choice nothing is written, and nothing reloaded.
            if (const auto index = takeListChoice(id))
                applyToButtons([&](CChkBxBasedWidget& button) {
                    button.setStyleIndex(*index);
                    button.regenerateAppearance();
                });
            return;
        }
    }

    void takeDefault(bool on)
    {
        // One object for the whole change, as it remembers whether the form is filled. Asked anew
        // for each field, it could take values changed a moment ago for answers.
        DefaultTakers takers;
        std::map<CPDField*, bool> followers;
        applyToButtons([&](CChkBxBasedWidget& button) {
            CPDField* field = button.getField();
            if (!followers.contains(field)) // before the first of its buttons changes it
                followers.emplace(field, takers.follows(*field));
            const bool follows = followers.at(field);
            const WidgetGuard guard{button};
            button.setDefaultChecked(on);
            // Only a button whose state differs from the new default needs work. Unchecking sets
            // the field to an empty state, and the appearances are refreshed only if that
            // succeeds. The guard is asked after setState, since the button may be gone by then.
            if (follows && on != IsWidgetStateCurrentValue(button)) {
                if (on) {
                    button.toggle();
                } else if (auto* buttons = static_cast<CChkBxBasedField*>(field);
                           buttons->setState({}, false) && guard) {
                    buttons->refreshAppearanceStates();
                }
            }
            // Recorded after the value has changed, so that the next change of the default finds
            // the field still following.
            if (guard && follows)
                DefaultTakers::given(*field);
        });
    }

    void takeExportValue()
    {
        CAS::Text typed = getItemText("expt"_id);
        typed.replaceCString("\\r", {});
        if (typed.isEmpty())
            return;
        // PDF keeps the name Off for the unchecked state, so a button with this export value
        // couldn't be told from an unchecked one. The reload brings the old text back before the
        // alert appears.
        if (typed.units() == u"Off") {
            reload();
            return ShowAlertText(
                viewDocument, MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/OffValue"));
        }
        std::vector<std::uint32_t> selected; // alone, a button loses what it had with the others
        applyToButtons([&](CChkBxBasedWidget& button) {
            const WidgetGuard guard{button};
            // Remembered by id before the edit, because a pointer might not outlive it. The ids
            // are looked up again once the buttons are done, and those that no longer exist are
            // skipped.
            if (IsWidgetStateCurrentValue(button))
                selected.push_back(button.getWidgetId());
            button.setExportValue(FormString::fromText(typed.handle()));
            if (guard)
                button.regenerateAppearance();
        });
        // Names in a set, so a field is told once however many of its buttons lost their tick.
        // Example: two buttons share one export value and are on; one alone gets a new value and
        // is then no longer the current one, so its field is named.
        std::set<std::u16string> losers;
        for (const std::uint32_t id : selected)
            if (auto* button = dynamic_cast<CChkBxBasedWidget*>(FindWidgetById(id));
                button && !IsWidgetStateCurrentValue(*button))
                losers.insert(button->getField()->getFullName().units());
        ShowNoteWithNames(
            viewDocument, MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/LostTick"), losers);
    }

    void applyToButtons(const std::function<void(CChkBxBasedWidget&)>& edit)
    {
        // Widgets of other types in the selection are passed over.
        applyToWidgets([&](CPDField&, CWidget& widget) {
            if (auto* button = dynamic_cast<CChkBxBasedWidget*>(&widget))
                edit(*button);
        });
        reload();
    }

    const UIStringId hint_;
};

}

std::unique_ptr<CFieldPropertyPanel> NewCheckBoxOptionsPanel()
{
    return std::make_unique<CPropsOptionsCheckBasedWidget>(
        CFieldPropertyPanel::Identity{
            "PPOptionsCheckBox", IDS_TAB_CHECKBOX, 7050, "PI_Forms_OptionsCheckBox"},
        IDS_CHKBOX_HINT);
}

std::unique_ptr<CFieldPropertyPanel> NewRadioButtonOptionsPanel()
{
    return std::make_unique<CPropsOptionsCheckBasedWidget>(
        CFieldPropertyPanel::Identity{
            "PPOptionsRadioButton", IDS_TAB_RADIO, 7080, "PI_Forms_OptionsRadio"},
        IDS_RADIO_HINT);
}
