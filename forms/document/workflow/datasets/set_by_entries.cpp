/*
 * Runs the scripts of the fields that people fill in as trials, and compares what these would set
 * in other fields with what the form holds. The entries come from `listEntries`; `trySettings`
 * makes one trial for each and merges the results by the name of the field that was set.
 * `FindSetByEntries` only reports from that, while `FollowEntries` also writes what the answer
 * lacks. `TryEntries` and `FindPricesOfOtherItems` use the trials directly, the latter once for
 * each item that a field offers. Only `FollowEntries` and `FindPricesOfOtherItems` write field
 * values themselves.
 */
#include "forms/document/workflow/datasets/set_by_entries.h"

#include "forms/document/formdata/import/given_values.h"
#include "forms/document/scripts/events/entry_trial.h"
#include "forms/document/scripts/events/script_event.h"
#include "forms/document/workflow/datasets/author_values.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/returned_totals.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/empty_trial.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>
#include <string>

namespace {

// Some programs write one as a list of one.
bool hasSeveralItems(CPDField& field)
{
    // An empty list counts as several, too, so `listEntries` passes over such a field. A field
    // without a value isn't a list and stays in.
    const CosObj value = field.getEntry("V"_atom);
    return IsArray(value) && Cos.getArrayLength(value) != 1;
}

bool isEntry(CPDField& field)
{
    return field.getType() != "Button"_atom && field.getType() != "Sig"_atom;
}

bool says(CPDField& field, const FormString& value)
{
    // What the field holds is converted first, since the other side comes from a script: both must
    // be in the form that scripts see.
    const FormString present = field.getValueKey(FormString::utf16);
    return IsSameTotal(ValueForScripts(field, present).toText(), value.toText());
}

bool isNumber(const FormString& value)
{
    return readNumericText(value.toText().utf8()).has_value();
}

// What the trials of all entries say about one field. `value` comes from the first trial that set
// it; a later one that differs only sets `isUnclear`. `isSent` is true as soon as one of them
// gives what the field has already.
struct Setting {
    CPDField* field;
    FormString value;
    std::set<CPDField*> entries, asked; // whose scripts say so, and of what
    bool isSent = false, isUnclear = false;
};

// For an entry whose trial called functions that are gone, so that its values can't tell which
// fields it sets. Instead, text fields count whose names occur in its keystroke or validation
// script.
void addNamedTexts(CPDField& entry, FieldNames& texts)
{
    const FormString picked = FieldScript{entry, "K"_atom}.text,
                     entered = FieldScript{entry, "V"_atom}.text;
    GetAllFields(entry.getDocument(), true)->forEachField(true, [&](CPDField* field) {
        const std::u16string name{field->getFullName().units()};
        if (field != &entry && field->getType() == "Tx"_atom
            && (NamesAnyField(picked.units(), {name}) || NamesAnyField(entered.units(), {name})))
            texts.insert(name);
        return true;
    });
}

// By name. What is the same in the answer comes, too.
std::map<std::u16string, Setting> trySettings(
    const std::vector<CPDField*>& entries, FieldNames& withoutFunctions)
{
    std::map<std::u16string, Setting> settings;
    for (CPDField* const entry : entries) {
        // Declared outside the inner block, since the trial must outlive it: the block ends the
        // watch for lost functions as soon as the scripts have run, even if they throw.
        std::optional<EntryTrial> trial;
        {
            ESHFT.beginLostFunctions();
            const AtEnd noted{[&] {
                if (ESHFT.endLostFunctions())
                    addNamedTexts(*entry, withoutFunctions);
            }};
            trial.emplace(*entry);
        }
        for (const auto& [field, value] : trial->values) {
            if (!trial->isSettled(*field, value))
                continue;
            // The first value stays. If one entry sets 10 and the next 12, `value` is 10 and
            // `isUnclear` becomes true; a field that has 12 still gets `isSent`.
            Setting& setting
                = settings.try_emplace(std::u16string{field->getFullName().units()}, field, value)
                      .first->second;
            setting.entries.insert(entry);
            setting.asked.insert(trial->asked.begin(), trial->asked.end());
            setting.isSent |= says(*field, value);
            setting.isUnclear |= setting.value != value;
        }
    }
    return settings;
}

// Whether nothing but these entries can have written it, each time that one of them has changed.
bool followsEntriesAlone(PDDoc answer, const Setting& setting)
{
    // Each field that the scripts asked must itself be an entry that sets this one. If A sets it
    // and asks B, but B doesn't set it, a later change of B leaves an old value there, so nothing
    // follows. Both sets have the same order, which `includes` needs.
    if (setting.isUnclear || !std::ranges::includes(setting.entries, setting.asked))
        return false;
    // Whatever is left after the entries are taken out is another script that could have written
    // the value.
    std::set<std::u16string> setters = FindScriptsSetting(answer, *setting.field);
    for (const CPDField* const entry : setting.entries)
        setters.erase(std::u16string{entry->getFullName().units()});
    return setters.empty();
}

}

bool MayFollowEntries(PDDoc form)
{
    // The walk stops at the first entry that may set others, and then returns false: hence the
    // negation.
    return !GetAllFields(form, true)->forEachField(true, [](CPDField* field) {
        return !isEntry(*field) || !MaySetOthers(*field);
    });
}

// Without `given`, all fields are asked. The list is empty where scripts can't run, and while an
// `EmptyTrial` is running, so callers then find nothing to follow.
static std::vector<CPDField*> listEntries(PDDoc form, const FieldNames* given)
{
    std::vector<CPDField*> entries;
    CPDFieldTree* const fields = GetAllFields(form, true);
    if (!fields || !ESHFT || !ESHFT.isEngineEnabled() || EmptyTrial::isRunning())
        return entries;
    fields->forEachField(true, [&](CPDField* field) {
        if ((!given || given->contains(std::u16string{field->getFullName().units()}))
            && isEntry(*field) && !hasSeveralItems(*field) && MaySetOthers(*field))
            entries.push_back(field);
        return true;
    });
    return entries;
}

FieldNames FindSetByEntries(PDDoc form)
{
    FieldNames fields, withoutFunctions;
    // An unclear setting counts as well, if one of its values is what the field has.
    for (const auto& [name, setting] : trySettings(listEntries(form, nullptr), withoutFunctions))
        if (setting.isSent)
            fields.insert(name);
    return fields;
}

std::map<std::u16string, FormString> TryEntries(PDDoc form)
{
    std::map<std::u16string, FormString> values;
    for (CPDField* const entry : listEntries(form, nullptr)) {
        const EntryTrial trial{*entry};
        // Where several entries set the same field, `emplace` keeps the value of the first.
        for (const auto& [field, value] : trial.values)
            if (trial.hasResult(*field, value))
                values.emplace(field->getFullName().units(), value);
    }
    return values;
}

SetByEntries FollowEntries(PDDoc answer, const FieldNames* given)
{
    SetByEntries result;
    const std::vector<CPDField*> entries = listEntries(answer, given);
    if (entries.empty())
        return result;
    std::map<std::u16string, Setting> settings = trySettings(entries, result.withoutFunctions);
    // What remains after this is written below. Fields that already agree drop out silently; of
    // the others, those that can't be followed are reported only if they are amounts.
    std::erase_if(settings, [&](const auto& setting) {
        const auto& [field, value, setBy, asked, isSent, isUnclear] = setting.second;
        if (isSent)
            return true;
        const FormString sent = field->getValueKey(FormString::utf16);
        // An empty field may be filled even if people can write there, since nothing of theirs is
        // lost.
        const bool isForPeople = !sent.isEmpty() && IsForPeople(answer, FieldAdaptor{*field});
        if (!isForPeople && followsEntriesAlone(answer, setting.second))
            return false;
        // Both must be numbers: sent 12 against a calculated 10 goes into `kept`, but a differing
        // text is not mentioned.
        if (isNumber(value) && isNumber(ValueForScripts(*field, sent)))
            result.kept.push_back({field->getFullName().toText(), sent.toText()});
        return true;
    });
    const CalculationPause pause{answer};
    for (const auto& [name, setting] : settings) {
        CAS::Text fullName;
        fullName.setFromUnicode(name);
        // Looked up by name before and after writing. The pointers in `settings` must not be used
        // once the first value has been set.
        const auto find = [&] {
            return FindFieldByName(
                GetAllFields(answer, true), FormString::fromText(fullName.handle()));
        };
        CPDField* const field = find(); // its own scripts may change the form
        if (!field)
            continue;
        // Read before the new value overwrites it, for `replaced`. A field that was empty appears
        // in `fields` alone.
        const CAS::Text sent = field->getValueKey(FormString::utf16).toText();
        SetGivenTexts(*field, {setting.value});
        if (CPDField* const set = find())
            set->regenerateAppearances({}, false);
        result.fields.insert(name);
        if (!sent.isEmpty())
            result.replaced.push_back({fullName, sent});
    }
    return result;
}

namespace {

// The values that the entry can take, ready to be put into its dictionary: strings for lists,
// names for check boxes and radio buttons. Other kinds give none, and the off state isn't among
// them.
std::vector<CosObj> listChoices(CPDField& entry)
{
    std::vector<CosObj> values;
    if (auto* const list = dynamic_cast<CChoiceBasedField*>(&entry)) {
        for (const ChoiceOption& item : list->buildOptionList(FormString::pdfText).options)
            values.push_back(
                NewStringObject(PDModel.getCosDoc(entry.getDocument()), item.key().bytes()));
    } else if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(&entry)) {
        for (std::uint32_t i = 0; i < buttons->getWidgetCount(); ++i)
            if (const CChkBxBasedWidget* const button = buttons->getButton(i);
                button && button->getOnState() != Atom::none)
                values.push_back(Cos.newName(
                    PDModel.getCosDoc(entry.getDocument()), false, button->getOnState()));
    }
    return values;
}

}

// Tells which amounts the form would set if another item were chosen. `copy` is changed: each
// entry keeps the last item tried, so it must be a document that nobody needs afterwards.
std::vector<XFAOwnValue> FindPricesOfOtherItems(PDDoc copy, const std::vector<XFAOwnValue>& amounts)
{
    using Clock = std::chrono::steady_clock;
    constexpr std::size_t mostItems = 500; // of all lists
    constexpr std::chrono::seconds longest{2}; // somebody waits for his form
    const Clock::time_point end = Clock::now() + longest;
    std::size_t tried = 0;
    std::vector<XFAOwnValue> found;
    if (amounts.empty())
        return found;
    GetAllFields(copy, true)->forEachField(true, [&](CPDField* entry) {
        const std::vector<CosObj> choices
            = isEntry(*entry) && MaySetOthers(*entry) ? listChoices(*entry) : std::vector<CosObj>{};
        for (const CosObj choice : choices) {
            // Counts over all lists: 500 items are tried, and the next one ends the whole walk,
            // with what was found until then. The time is checked between trials, so a single long
            // one isn't cut short.
            if (++tried > mostItems || Clock::now() > end)
                return false;
            Cos.putDictEntry(entry->getDict(), "V"_atom, choice);
            const EntryTrial trial{*entry};
            // An amount of 12 is found when some item sets 12 in the field of that name. It is
            // listed once, however many items lead to it.
            for (const auto& [field, value] : trial.values)
                for (const XFAOwnValue& amount : amounts)
                    if (trial.hasResult(*field, value)
                        && amount.field.compare(field->getFullName().toText()) == 0
                        && IsSameTotal(amount.value, value.toText())
                        && std::ranges::none_of(found, [&](const XFAOwnValue& known) {
                               return known.field.compare(amount.field) == 0;
                           }))
                        found.push_back(amount);
        }
        return true;
    });
    return found;
}
