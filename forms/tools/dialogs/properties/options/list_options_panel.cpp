/*
 * Shows and edits the items, the default and the flags of the selected combo boxes and list boxes.
 * Loading merges the fields into shown_, the list as the tab displays it, whose selected row is
 * the default. The handlers turn the typed text or that row into an index into shown_, and
 * editItems brings each field's own list into line with it before the edit uses the index. Edits
 * go through applyToFields, which ends with a reload. Answers are kept where the new items or
 * flags allow it, and notes name the fields that lost something.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/tools/dialogs/properties/options/default_values.h"
#include "forms/tools/dialogs/properties/options/field_options.h"
#include "forms/tools/dialogs/properties/options/selected_options.h"
#include "forms/tools/dialogs/properties/scripts/value_checks.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/name_notes.h"

#include <numeric>
#include <set>

namespace {

using Options = ChoiceFieldOptions;

constexpr ItemId textItem = "item"_id, valueItem = "valu"_id, listItem = "list"_id;
constexpr ItemId addItem = "add"_id, deleteItem = "del"_id, upItem = "up"_id, downItem = "down"_id;

// Ties a check box of the tab to the option it shows and the flag it sets. An inverted one clears
// its flag when it is checked, as the flag forbids what the box allows.
struct FlagOption {
    ItemId id;
    bool Options::*member;
    FieldFlag flag;
    bool isInverted = false;
};
constexpr FlagOption flagOptions[] = {
    {"sort"_id, &Options::sorted, flagSort},
    {"mult"_id, &Options::multiSelect, flagMultiSelect},
    {"edit"_id, &Options::editable, flagEdit},
    {"spel"_id, &Options::spellCheck, flagDoNotSpellCheck, true},
    {"comt"_id, &Options::commitOnSelChange, flagCommitOnSelChange},
};

// By their texts, then by their export values. What is chosen or the default stays so.
void sortItems(ChoiceOptionList& list)
{
    std::vector<std::pair<CAS::Text, CAS::Text>> keys;
    for (const ChoiceOption& item : list.options)
        keys.emplace_back(item.display.toText(), item.exportValue.toText());
    // Positions are sorted instead of items, so that the default and the selection can be carried
    // over. Items C, A, B with default 0 give the order 1, 2, 0, and the default becomes 2. The
    // sort is stable, so items equal in both texts keep their order, and equal lists come out
    // alike in the tab and in the fields.
    std::vector<std::int32_t> order(keys.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, [&](std::int32_t a, std::int32_t b) {
        const int byText = keys[a].first.compare(keys[b].first);
        return (byText ? byText : keys[a].second.compare(keys[b].second)) < 0;
    });
    const std::set<std::uint32_t> selected{list.selected.begin(), list.selected.end()};
    ChoiceOptionList sorted;
    for (const std::int32_t index : order) {
        if (index == list.defaultIndex)
            sorted.defaultIndex = static_cast<std::int32_t>(sorted.options.size());
        if (selected.contains(static_cast<std::uint32_t>(index)))
            sorted.selected.push_back(static_cast<std::uint32_t>(sorted.options.size()));
        sorted.options.push_back(list.options[index]);
    }
    list = std::move(sorted);
}

class CPropsOptionsList : public CFieldPropertyPanel {
public:
    using CFieldPropertyPanel::CFieldPropertyPanel;

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;
    void onItemTyped(ItemId id) override;

    FormString getTyped(ItemId id) const { return FormString::fromText(getItemText(id).handle()); }
    std::int32_t findTypedItem() const;
    bool canAdd() const;
    void showExportValue(const FormString& value);
    void updateButtons();

    void applyToFields(const std::function<void(CChoiceBasedField&, const FieldGuard&)>& edit);
    void editItems(const std::function<void(ChoiceOptionList&)>& edit);
    void addTypedItem();
    void deleteTypedItem();
    void moveItem(std::int32_t step);
    void takeExportValue();
    void takeDefault();
    void applyFlagOption(const FlagOption& option);

    ChoiceOptionList shown_; // empty where the fields differ
    std::int32_t picked_ = -1; // of several items with one export value, which the default names
    // Whether shown_ holds the items of all the fields, so that editItems may put it in place of a
    // field's list.
    bool itemsAgree_ = true;
    bool sorted_ = false; // all fields are
};

void CPropsOptionsList::initItems()
{
    SetItemTextFromResource(getItem("stat"_id), IDS_LISTBOX_DEFAULT);
    trackItems({textItem, "site"_id, valueItem, "sval"_id, addItem, deleteItem, upItem, downItem,
        listItem, "slis"_id, "sort"_id, "mult"_id, "edit"_id, "spel"_id, "comt"_id, "stat"_id});
}

void CPropsOptionsList::loadFromWidgets()
{
    const SelectedOptions options{ReadChoiceFieldOptions, widgets, viewDocument};
    if (!options)
        return;
    const Options& first = options.first();
    for (const FlagOption& option : flagOptions)
        setItemChecked(option.id, first.*option.member, options.agree(option.member));
    enableItem("comt"_id, !first.multiSelect);
    enableItem("mult"_id, !first.commitOnSelChange);

    // A single unsorted field makes this false, and then no list is sorted, neither here nor in
    // editItems.
    sorted_ = first.sorted && options.agree(&Options::sorted);
    itemsAgree_ = options.agree(&Options::items);
    shown_
        = itemsAgree_ ? ChoiceOptionList{first.items, {}, first.defaultIndex} : ChoiceOptionList{};
    if (sorted_)
        sortItems(shown_);
    // The field keeps its default as a key, so reading it back can find another item with the same
    // key than the one picked. If items 1 and 3 share a key, 3 was picked and 1 comes back, the
    // row returns to 3. The bounds are tested because the list may have become shorter since.
    if (picked_ >= 0 && picked_ < std::ssize(shown_.options) && shown_.defaultIndex >= 0
        && shown_.options[picked_].key() == shown_.options[shown_.defaultIndex].key())
        shown_.defaultIndex = picked_;
    ClearListItem(getItem(listItem));
    for (const ChoiceOption& item : shown_.options)
        AddListEntryFromFormString(getItem(listItem), item.display);
    SelectListEntryByIndex(getItem(listItem), shown_.defaultIndex);
    // Without a default, the text and the export value are shown empty.
    const ChoiceOption byDefault
        = shown_.defaultIndex < 0 ? ChoiceOption{} : shown_.options[shown_.defaultIndex];
    SetItemTextFromFormString(getItem(textItem), byDefault.display);
    showExportValue(byDefault.exportValue);
    updateButtons();
}

// Files may have several items of one text, of which the selected one is meant. -1 for none.
std::int32_t CPropsOptionsList::findTypedItem() const
{
    const FormString typed = getTyped(textItem);
    if (typed.isEmpty())
        return -1;
    // With the texts Other, Red, Other and default 2, typing Other finds 2, where the plain search
    // below would find 0.
    if (shown_.defaultIndex >= 0 && shown_.options[shown_.defaultIndex].display == typed)
        return shown_.defaultIndex;
    const auto found = std::ranges::find(shown_.options, typed, &ChoiceOption::display);
    return found == shown_.options.end()
        ? -1
        : static_cast<std::int32_t>(found - shown_.options.begin());
}

bool CPropsOptionsList::canAdd() const
{
    return !getItemText(textItem).isEmpty() && findTypedItem() < 0;
}

void CPropsOptionsList::showExportValue(const FormString& value)
{
    SetItemTextFromFormString(getItem(valueItem), value);
}

void CPropsOptionsList::updateButtons()
{
    const std::int32_t selected = shown_.defaultIndex;
    // Adding and deleting go by the typed text, moving by the selected row. In a sorted list
    // nothing moves, as the next sorting would undo it.
    enableItem(addItem, canAdd());
    enableItem(deleteItem, findTypedItem() >= 0);
    enableItem(upItem, !sorted_ && selected > 0);
    enableItem(downItem, !sorted_ && selected >= 0 && selected + 1 < std::ssize(shown_.options));
}

// A new item doesn't inherit the export value of the one that was shown.
void CPropsOptionsList::onItemTyped(ItemId id)
{
    if (id != textItem)
        return;
    // The add button still holds the state from before this keystroke, so it must be read before
    // updateButtons. The export value is emptied only at the moment when the text stops naming an
    // item, and only if it is still that of the default. What the user has typed there himself
    // stays.
    const bool couldAdd = UITCORE.isItemEnabled(getItem(addItem));
    updateButtons();
    if (const std::int32_t index = findTypedItem(); index >= 0)
        showExportValue(shown_.options[index].exportValue);
    else if (!couldAdd && canAdd() && shown_.defaultIndex >= 0
        && getTyped(valueItem) == shown_.options[shown_.defaultIndex].exportValue)
        showExportValue({});
}

void CPropsOptionsList::onItemChanged(ItemId id)
{
    switch (id) {
    case addItem:
        return addTypedItem();
    case deleteItem:
        return deleteTypedItem();
    case upItem:
        return moveItem(-1);
    case downItem:
        return moveItem(1);
    case valueItem:
        return takeExportValue();
    case listItem:
        return takeDefault();
    }
    // Items that are neither handled above nor in the table change nothing.
    if (const auto option = std::ranges::find(flagOptions, id, &FlagOption::id);
        option != std::end(flagOptions))
        applyFlagOption(*option);
}

// Once for each field, however many of its widgets are selected.
void CPropsOptionsList::applyToFields(
    const std::function<void(CChoiceBasedField&, const FieldGuard&)>& edit)
{
    std::set<const CPDField*> done;
    applyToWidgets([&](CPDField& field, CWidget&) {
        auto* choice = dynamic_cast<CChoiceBasedField*>(&field);
        if (!choice || !done.insert(choice).second)
            return;
        // Taken before the edit, which can make the field go away. Afterwards the field is touched
        // only if the guard still holds.
        const FieldGuard guard{field};
        edit(*choice, guard);
        if (guard)
            field.regenerateAppearances({}, false);
    });
    reload();
}

// The edit gets the items as the tab shows them, with the default and the choice of each field. The
// answer stays. Only one whose item is gone gives way, to the default where that has been an item;
// a note tells whose.
void CPropsOptionsList::editItems(const std::function<void(ChoiceOptionList&)>& edit)
{
    // The index may name another item after the edit, so the next load must not use it.
    picked_ = -1;
    std::set<std::u16string> losers;
    applyToFields([&](CChoiceBasedField& field, const FieldGuard& guard) {
        // Asked before the list is written, while the value is still the one to compare with the
        // remembered one.
        const bool isAnswered = !DefaultTakers::hasFollowed(field);
        ChoiceOptionList list = field.buildOptionList(FormString::pdfText);
        // Count and default are both noted before the edit. The default is kept as text, since its
        // index may be gone afterwards.
        const std::size_t chosen = list.selected.size();
        const std::vector<FormString> byDefault{field.getDVText(FormString::pdfText)};
        // Sorted just as shown_ was, so an index taken from the tab names the same item here.
        if (sorted_)
            sortItems(list);
        // Otherwise the index in the edit could hit another item. The shown items replace the
        // field's, and its selection is found again by its values.
        if (itemsAgree_ && list.options != shown_.options) { // a script has changed them
            list = shown_;
            list.selected = FindOptions(list.options, field.getValueStrings(FormString::pdfText));
        }
        edit(list);
        // An added item stands at the end, and one with a new export value may belong elsewhere,
        // so the order is restored before writing.
        if (sorted_)
            sortItems(list);
        if (isAnswered && list.selected.size() < chosen)
            losers.insert(field.getFullName().units());
        // Only for a field that had a selection and has none left. One that had two items selected
        // and lost one keeps the other and doesn't go back to the default.
        if (chosen && list.selected.empty() && !byDefault.front().isEmpty())
            list.selected = FindOptions(list.options, byDefault);
        field.setOptionList(list);
        // The value is recorded only once the new list is in the field.
        if (guard && !isAnswered)
            DefaultTakers::given(field);
    });
    ShowNoteWithNames(
        viewDocument, MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/LostChoice"), losers);
}

void CPropsOptionsList::addTypedItem()
{
    const FormString value = getTyped(valueItem);
    const ChoiceOption item{getTyped(textItem), value.isEmpty() ? FormString{} : value};
    // An item that fails the check with the scripts of the fields is not added, and the fields
    // stay untouched.
    if (CheckValueWithFieldScripts(getDocument(), widgets, item.display, IDS_ERROR_LISTFORMATADD,
            IDS_ERROR_LISTVALIDATEADD))
        editItems([&](ChoiceOptionList& list) { list.options.push_back(item); });
    // Done last, because the reload in editItems fills in the text of the default. Selected, it is
    // replaced by the next item typed.
    UITCORE.activateItem(getItem(textItem), true);
    UITCORE.selectItemText(getItem(textItem));
}

// The default stays with its item, and goes with it.
void CPropsOptionsList::deleteTypedItem()
{
    const std::int32_t index = findTypedItem();
    if (index < 0)
        return;
    editItems([&](ChoiceOptionList& list) {
        list.options.erase(list.options.begin() + index);
        std::erase(list.selected, static_cast<std::uint32_t>(index));
        // The comparison counts as 0 or 1, so indices behind the deleted item move down by one.
        // Deleting 1 from the selection 0, 1, 3 leaves 0, 3 and then 0, 2.
        for (std::uint32_t& selected : list.selected)
            selected -= selected > static_cast<std::uint32_t>(index);
        // A missing default of -1 stays as it is, since no index is below it.
        if (index == list.defaultIndex)
            list.defaultIndex = -1;
        else
            list.defaultIndex -= index < list.defaultIndex;
    });
}

void CPropsOptionsList::moveItem(std::int32_t step)
{
    const std::int32_t from = shown_.defaultIndex, to = from + step;
    // Where the fields differ, shown_ is empty and this returns, so the positions used below come
    // only from a list that the fields share.
    if (from < 0 || to < 0 || to >= std::ssize(shown_.options))
        return;
    editItems([&](ChoiceOptionList& list) {
        std::swap(list.options[from], list.options[to]);
        // The sum less one of the two positions gives the other. Moving from 2 to 1, the sum is 3,
        // so 2 becomes 1 and 1 becomes 2.
        if (list.defaultIndex == from || list.defaultIndex == to)
            list.defaultIndex = from + to - list.defaultIndex;
        for (std::uint32_t& selected : list.selected)
            if (const auto index = static_cast<std::int32_t>(selected);
                index == from || index == to)
                selected = static_cast<std::uint32_t>(from + to - index);
    });
}

void CPropsOptionsList::takeExportValue()
{
    const std::int32_t index = findTypedItem();
    const FormString value = getTyped(valueItem);
    // For a text that is no item yet, the value just stays in the tab until addTypedItem reads it.
    if (index >= 0)
        editItems([&](ChoiceOptionList& list) {
            list.options[index].exportValue = value.isEmpty() ? FormString{} : value;
        });
}

void CPropsOptionsList::takeDefault()
{
    // Kept before any reload, as loadFromWidgets needs it to tell items with one key apart.
    const std::int32_t index = picked_ = getSelectedListIndex(listItem);
    // A single widget already has this default. With several, the others may have another one, so
    // the edit goes on.
    if (index == shown_.defaultIndex && widgets.size() == 1)
        return reload();
    applyToFields([&](CChoiceBasedField& field, const FieldGuard& guard) {
        // Asked before the value changes. A field that doesn't follow gets the new default but
        // keeps its value.
        const bool follows = DefaultTakers::hasFollowed(field);
        std::vector<std::uint32_t> selection;
        if (index < 0) {
            field.setDVKey(Cos.getNullObject());
        } else {
            // Looked up by key in each field's own list, which may be in another order than the
            // shown one. Without a picked row the default is removed, and the selection stays
            // empty.
            const FormString& key = shown_.options[index].key();
            selection = FindOptions(field.buildOptionList(FormString::pdfText).options, {key});
            field.setDVText(key);
        }
        if (!guard || !follows)
            return;
        field.commitSelection(selection);
        // The guard is asked again, as committing the selection may have cost the field.
        if (guard)
            DefaultTakers::given(field);
    });
}

void CPropsOptionsList::applyFlagOption(const FlagOption& option)
{
    const bool on = isItemChecked(option.id);
    std::set<std::u16string> shortened;
    applyToFields([&](CChoiceBasedField& field, const FieldGuard& guard) {
        // The items are put in order together with the flag. Turning the flag off leaves them as
        // they stand.
        if (on && option.flag == flagSort) {
            ChoiceOptionList list = field.buildOptionList(FormString::pdfText);
            sortItems(list);
            field.setOptionList(list);
        }
        // For the spelling box, checked and inverted are both true, thus not different, and
        // flagDoNotSpellCheck is cleared.
        if (guard)
            field.setFlags(
                on != option.isInverted ? CPDField::addFlags : CPDField::clearFlags, option.flag);
        // Where only one may be chosen now, the first stays.
        if (!guard || field.getFlags() & flagMultiSelect
            || field.getValueStrings(FormString::pdfText).size() < 2)
            return;
        // Any of the flags can lead here, if the field has two or more values and may have only
        // one.
        shortened.insert(field.getFullName().units());
        if (const auto selected = field.buildOptionList(FormString::pdfText).selected;
            !selected.empty())
            field.commitSelection({selected.front()});
    });
    ShowNoteWithNames(
        viewDocument, MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/OneChoice"), shortened);
}

}

std::unique_ptr<CFieldPropertyPanel> NewComboBoxOptionsPanel()
{
    // Combo boxes and list boxes share the class, and only the identity tells the tabs apart.
    return std::make_unique<CPropsOptionsList>(CFieldPropertyPanel::Identity{
        "PPOptionsComboBox", IDS_TAB_COMBOBOX, 7060, "PI_Forms_OptionsComboBox"});
}

std::unique_ptr<CFieldPropertyPanel> NewListBoxOptionsPanel()
{
    return std::make_unique<CPropsOptionsList>(CFieldPropertyPanel::Identity{
        "PPOptionsListBox", IDS_TAB_LISTBOX, 7070, "PI_Forms_OptionsListBox"});
}
