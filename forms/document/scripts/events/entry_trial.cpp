/*
 * Finds out what the scripts of a field would write if its present value were entered now. An
 * EntryTrial makes itself current, passes the value through the field notifications and then runs
 * the scripts of the pressed widget, unless the value is refused. FollowGivenEntries writes the
 * noted results into fields that were not given themselves; FindAmountsOfOtherEntries compares
 * them with what the given fields hold. Both do nothing for an XFA form, without an enabled script
 * engine or during an EmptyTrial.
 */
#include "forms/document/scripts/events/entry_trial.h"

#include "forms/document/scripts/events/field_events.h"
#include "forms/document/scripts/events/script_event.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/empty_trial.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/clock_reads.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

// The one on which somebody has entered the value; null where none is known.
CWidget* findPressed(CPDField& entry)
{
    auto* const buttons = dynamic_cast<CChkBxBasedField*>(&entry);
    if (!buttons)
        return entry.getWidget(0);
    for (std::uint32_t i = 0; i < buttons->getWidgetCount(); ++i)
        if (CChkBxBasedWidget* const button = buttons->getButton(i);
            button && button->hasStateOf("V"_atom))
            return button;
    // A lone check box that does not show its value can still have been clicked, to clear it. In
    // other cases the pressed button cannot be told, so the result is null and no widget script
    // runs.
    return entry.getType() == "CheckBox"_atom && entry.getWidgetCount() == 1 ? entry.getWidget(0)
                                                                             : nullptr;
}

struct Trigger {
    Atom key, event;
};

std::vector<Trigger> triggersOf(CPDField& entry)
{
    if (!dynamic_cast<CChkBxBasedField*>(&entry))
        return {{"Bl"_atom, "Blur"_atom}};
    return {{"D"_atom, "Mouse Down"_atom}, {"U"_atom, "Mouse Up"_atom}, {"Bl"_atom, "Blur"_atom}};
}

template <class Visit> void forEachWidgetScript(CPDField& entry, const Visit& visit)
{
    CWidget* const widget = findPressed(entry);
    for (const auto& [key, event] : widget ? triggersOf(entry) : std::vector<Trigger>{}) {
        const PDAction action = GetAnnotTriggerAction(widget->getAnnot(), key);
        if (!PDModel.isActionValid(action))
            continue;
        tryHost([&] {
            WalkActionChain(action, [&](PDAction next) {
                if (const CAS::Text script = GetJavaScriptText(next); !script.isEmpty())
                    visit(next, event, FormString::fromText(script.handle()));
                return true;
            });
        });
    }
}

void runWidgetScripts(CPDField& entry)
{
    forEachWidgetScript(entry, [&](PDAction action, Atom name, const FormString& script) {
        // Declared before the event, so that it is destroyed after it: the event is lent this
        // text.
        FormString value = ValueForScripts(entry, entry.getValueKey(FormString::utf16));
        ScriptEvent event{entry.getDocument(), "Field"_atom, name};
        if (name == "Blur"_atom)
            event.lend("esValue", value);
        event.setTarget(entry, action);
        event.run(script);
    });
}

// Then nobody has entered it, and no script has run.
bool isAsBegun(CPDField& field)
{
    // With a default of "0", a field holding "0" or nothing is as begun, and one holding "5" is
    // not.
    const FormString value = field.getValueKey(FormString::utf16);
    return value.isEmpty() || value == field.getDVText(FormString::utf16);
}

}

bool HasWidgetScripts(CPDField& entry)
{
    bool isFound = false;
    forEachWidgetScript(entry, [&](PDAction, Atom, const FormString&) { isFound = true; });
    return isFound;
}

bool MaySetOthers(CPDField& entry)
{
    return HasWidgetScripts(entry)
        || std::ranges::any_of(std::array{"K"_atom, "V"_atom}, [&](Atom trigger) {
               // A script that begins with AF is passed over unless getField occurs anywhere in
               // it. AFNumber_Keystroke(...) alone does not count; followed by
               // this.getField("Total").value = 1 it does. So does a script of another kind that
               // sets nothing: true means no more than "may".
               const FormString script = FieldScript{entry, trigger}.text;
               return !script.isEmpty()
                   && (!script.units().starts_with(u"AF")
                       || script.units().find(u"getField") != std::u16string_view::npos);
           });
}

EntryTrial::EntryTrial(CPDField& entry)
    : entry_{entry}
{
    const PDDoc document = entry.getDocument();
    const StScriptContext context{document};
    // Compared at the end: a script that has read the clock meanwhile makes the results those of
    // this run alone.
    const std::int32_t clockReads = CountClockReads(context.get());
    FormsNotificationRecord record;
    record.document = document;
    record.field = &entry;
    auto* const list = dynamic_cast<CChoiceBasedField*>(&entry);
    const FormString entered
        = list ? list->getDisplayText(FormString::utf16) : entry.getValueKey(FormString::utf16);
    // From here on, setters and methods of script objects are held back, until the guard ends that
    // however the constructor is left. It restores null and not an earlier trial, so trials must
    // not be nested.
    current_ = this;
    const AtEnd end{[] { current_ = nullptr; }};
    if (list) { // many scripts take the price when the item is picked
        // A pick comes in as a change to an empty value, with the item's shown text as what is
        // inserted. The second notification then gets the same text as the whole value.
        record.value = FormString::plain("").as(FormString::utf16);
        record.change = entered;
        record.selectionStart = chosenByPointer;
        OnFieldValidateChange(&record, nullptr);
    }
    record.value = entered;
    record.selectionStart = 0;
    if (!record.result)
        OnFieldValueWillChange(&record, nullptr);
    // Either notification may have refused. What was noted until then is dropped, so that no
    // caller takes a price from an entry that could not be made; `asked` stays filled.
    if (record.result) // nobody could have entered it
        values.clear();
    else
        runWidgetScripts(entry);
    isOfItsDay = CountClockReads(context.get()) != clockReads;
}

bool EntryTrial::hasResult(CPDField& field, const FormString& value) const
{
    // Left out are the entry itself, fields whose old value the scripts read first, and fields
    // with a calculation of their own. "undefined" and "NaN" are what a missing property or failed
    // arithmetic becomes as text.
    const std::string text = value.toText().utf8();
    // A script that counts its entries has no other result to compare with.
    return &field != &entry_ && !asked.contains(&field) && !isOfItsDay && text != "undefined"
        && text != "NaN" && !HasCalculation(field.getDict());
}

bool EntryTrial::isSettled(CPDField& field, const FormString& value) const
{
    // If the entry still holds its default and the price is empty, a noted "10" does not count:
    // perhaps nobody has picked yet. Once either differs from its beginning, it does.
    return hasResult(field, value) && !(isAsBegun(entry_) && isAsBegun(field));
}

bool EntryTrial::allowsSetter(std::string_view name)
{
    return !current_ || name == "value";
}

bool EntryTrial::allowsMethod(std::string_view name)
{
    // Matched by prefix: getField and isBoxChecked pass, resetForm and setItems do not. A new
    // method that changes something must therefore not begin with one of these words.
    constexpr std::string_view readers[] = {"get", "is", "print", "scan"};
    return !current_ || std::ranges::any_of(readers, [&](std::string_view reader) {
        return name.starts_with(reader);
    });
}

void FollowGivenEntries(PDDoc document, const std::vector<FormString>& names)
{
    if (HasXFAForm(document) || !ESHFT || !ESHFT.isEngineEnabled() || EmptyTrial::isRunning())
        return;
    const auto find = [&](const FormString& name) {
        return FindFieldByName(GetAllFields(document, true), name);
    };
    // Keyed by name and not by pointer, so that each field is looked up again just before it is
    // written, and one that is gone by then is skipped.
    std::map<std::u16string, FormString> values;
    for (const FormString& name : names) {
        CPDField* const entry = find(name);
        if (!entry || !HasWidgetScripts(*entry))
            continue;
        // Read before the trial. A blank entry may not fill a blank field, or an untouched form
        // would be filled in by its own scripts.
        const bool isBlank = IsBlankValue(entry->getEntry("V"_atom));
        const EntryTrial trial{*entry};
        // Where two entries set one field, the later name wins: with "10" from the first and "20"
        // from the second, "20" is written.
        for (const auto& [field, value] : trial.values)
            if (trial.hasResult(*field, value) && !value.isEmpty()
                && !(isBlank && IsBlankValue(field->getEntry("V"_atom)))
                && !IsLockedBySignature(*field))
                values.insert_or_assign(std::u16string{field->getFullName().units()}, value);
    }
    // A value given outright takes precedence over one that scripts derive.
    for (const FormString& name : names)
        values.erase(std::u16string{name.units()});
    for (const auto& [name, value] : values) {
        CAS::Text fullName;
        fullName.setFromUnicode(name);
        CPDField* const field = find(FormString::fromText(fullName.handle()));
        if (!field)
            continue;
        const FieldGuard guard{*field};
        field->setValueText(value);
        if (guard)
            field->regenerateAppearances({}, false);
    }
}

std::vector<FormString> FindAmountsOfOtherEntries(
    PDDoc document, const std::vector<FormString>& names)
{
    std::vector<FormString> others;
    if (HasXFAForm(document) || !ESHFT || !ESHFT.isEngineEnabled() || EmptyTrial::isRunning())
        return others;
    std::vector<CPDField*> given;
    for (const FormString& name : names)
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), name))
            given.push_back(field);
    std::map<CPDField*, bool> fit; // one of several entries may have set it
    for (CPDField* const entry : given) {
        if (!MaySetOthers(*entry))
            continue;
        const EntryTrial trial{*entry};
        for (const auto& [field, value] : trial.values) {
            const FormString present
                = ValueForScripts(*field, field->getValueKey(FormString::utf16));
            const auto amount = readNumericText(present.toText().utf8());
            if (amount && trial.isSettled(*field, value)) {
                // `fit` starts as false and stays true after one match. If the field holds "20"
                // and two entries would give "10" and "20", it fits; with the first alone it does
                // not. A result that is no number cannot speak against the amount and counts as
                // fitting.
                const auto own = readNumericText(value.toText().utf8());
                fit[field] |= !own || isSameValue(present.toText().utf8(), value.toText().utf8());
            }
        }
    }
    for (CPDField* const field : given) {
        const FieldAdaptor own{*field};
        // An amount that differs in a visible field open to typing may be the user's own, so just
        // read-only and hidden fields are reported. Those without an amount have no place in
        // `fit`.
        if (const auto found = fit.find(field);
            found != fit.end() && !found->second && (own.isReadOnly() || !own.isVisible(document)))
            others.push_back(field->getFullName());
    }
    return others;
}
