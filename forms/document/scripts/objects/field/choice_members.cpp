/*
 * Answers scripts that read or change the items of a choice field. A change of items first asks
 * whether the field may be changed, then edits or builds a ChoiceOptionList and passes it to
 * replaceItems, which stores it and resets the field; clearing stores null entries instead.
 * Converting an argument can run script code that deletes the field, so members look the field up
 * again after it. ChoiceFieldMembers hands out the table of members for the prototype of Field
 * objects.
 */
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/scripts/objects/field/field_call.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/util/pdf/pdf_objects.h"

#include <algorithm>

// The items of list boxes and combo boxes, and which are selected.

namespace {

CChoiceBasedField& choiceField(const ScriptCall& call)
{
    return FieldOf<CChoiceBasedField>(call);
}

CPDField& comboBox(const ScriptCall& call)
{
    return FieldOfType(call, {"ComboBox"_atom});
}

CPDField& listBox(const ScriptCall& call)
{
    return FieldOfType(call, {"ListBox"_atom});
}

// FlagProperty needs a function that returns exactly CPDField&. A pointer to choiceField, which
// returns the derived class, would not convert.
CPDField& eitherBox(const ScriptCall& call)
{
    return choiceField(call);
}

std::int32_t countItems(CChoiceBasedField& field)
{
    const CosObj items = field.getOptArray();
    return IsArray(items) ? Cos.getArrayLength(items) : 0;
}

void getNumItems(ScriptCall& call)
{
    call.answer(countItems(choiceField(call)));
}

void getCurrentValueIndices(ScriptCall& call)
{
    NoteAskedField(choiceField(call));
    const auto selected = choiceField(call).buildOptionList(FormString::pdfText).selected;
    // Several selected items give an array, one gives a plain number and none gives -1.
    if (selected.size() > 1)
        return call.answer(std::vector<double>(selected.begin(), selected.end()));
    call.answer(selected.empty() ? -1 : static_cast<std::int32_t>(selected.front()));
}

void setCurrentValueIndices(ScriptCall& call)
{
    choiceField(call);
    RequireFillingIn(call);
    // Negative ones become too large.
    std::vector<std::uint32_t> indices;
    const auto add = [&](ScriptValue index) { indices.push_back(ESHFT.toInt(index)); };
    if (call.type() == ScriptType::number)
        add(call.value());
    else
        ForEachScriptElement(call.toObject(), add);

    CChoiceBasedField& field = choiceField(call);
    // The indices must rise strictly: [0, 2] passes, while [2, 1] and [1, 1] fail. The last is
    // then the largest, so it alone is compared with the count. An index of -1 has become
    // 4294967295 and fails here too. The empty case comes first because back() needs an element.
    if (indices.empty() || (indices.size() > 1 && !(field.getFlags() & flagMultiSelect))
        || std::ranges::adjacent_find(indices, std::greater_equal{}) != indices.end()
        || indices.back() >= static_cast<std::uint32_t>(countItems(field)))
        call.fail();
    field.commitSelection(std::move(indices));
    RedrawField(call);
}

void getItemAt(ScriptCall& call)
{
    std::int32_t index = 0;
    bool wantsExportValue = true;
    call.parse({{"nIdx", index, Parameter::required}, {"bExportValue", wantsExportValue}});
    const auto options = choiceField(call).buildOptionList(FormString::pdfText).options;
    if (options.empty())
        return call.answer("");
    // With three items, -1 and 9 both give the last one; the return above keeps back() from an
    // empty list.
    const ChoiceOption& item
        = index >= 0 && index < std::ssize(options) ? options[index] : options.back();
    call.answer(wantsExportValue ? item.key() : item.display);
}

// After every change of its items a field has its default value.
void replaceItems(const ScriptCall& call, const ChoiceOptionList& list)
{
    choiceField(call).setOptionList(list);
    // A negative defaultIndex means no default; any other must lie within the options. The field
    // is found again for each step, and only while the object is alive, since a change may have
    // run a script.
    if (call.isAlive() && list.defaultIndex >= 0)
        choiceField(call).setDVText(list.options[list.defaultIndex].key());
    ResetField(call);
}

void insertItemAt(ScriptCall& call)
{
    RequireChangeAllowed(call);
    ChoiceOption item;
    std::int32_t index = 0;
    call.parse({{"cName", item.display, Parameter::required}, {"cExport", item.exportValue},
        {"nIdx", index}});
    ChoiceOptionList list = choiceField(call).buildOptionList(FormString::pdfText);
    if (item.display.isEmpty())
        FailScriptCall(ScriptError::refusedArgument);
    if (item.exportValue.isEmpty())
        item.exportValue = {};
    // Only the shown texts are compared. A duplicate ends the call without an error, a reset or a
    // new default.
    if (std::ranges::find(list.options, item.display, &ChoiceOption::display) != list.options.end())
        return;

    if (index < 0 || index > std::ssize(list.options))
        index = static_cast<std::int32_t>(list.options.size());
    list.options.insert(list.options.begin() + index, item);
    // The comparison adds 0 or 1: inserting at 1 turns the selection {0, 2} into {0, 3}.
    for (std::uint32_t& selected : list.selected)
        selected += selected >= static_cast<std::uint32_t>(index);
    list.defaultIndex = index;
    replaceItems(call, list);
}

// A pair is what the item shows and what it exports.
ChoiceOption toItem(ScriptValue element)
{
    // An array of any other length becomes one text, so ['a', 'b', 'c'] shows as a,b,c.
    if (ESHFT.getValueType(element) == ScriptType::object)
        if (const ScriptObject pair = ESHFT.toObject(element, true);
            ESHFT.getArrayLength(pair) == 2)
            return {ScriptValueToText(GetScriptElement(pair, 0)),
                ScriptValueToText(GetScriptElement(pair, 1))};
    return {ScriptValueToText(element)};
}

void setItems(ScriptCall& call)
{
    RequireChangeAllowed(call);
    ScriptObject array = nullptr;
    call.parse({{"oArray", array, Parameter::required}});
    choiceField(call);
    ChoiceOptionList list{.defaultIndex = 0};
    // All elements are converted before the items are replaced, so an exception from one leaves
    // the old items.
    ForEachScriptElement(
        array, [&](ScriptValue element) { list.options.push_back(toItem(element)); });
    if (list.options.empty())
        FailScriptCall(ScriptError::refusedArgument);
    replaceItems(call, list);
}

void clearItems(ScriptCall& call)
{
    RequireChangeAllowed(call);
    CChoiceBasedField& field = choiceField(call);
    field.setOptArray(Cos.getNullObject());
    field.setDVKey(Cos.getNullObject());
    ResetField(call);
}

void deleteItemAt(ScriptCall& call)
{
    RequireChangeAllowed(call);
    std::int32_t index = -1;
    call.parse({{"nIdx", index}});
    ChoiceOptionList list = choiceField(call).buildOptionList(FormString::pdfText);
    // Without an index, or with -1, the first selected item is deleted; when none is selected, the
    // check below ends the call.
    if (index == -1 && !list.selected.empty())
        index = static_cast<std::int32_t>(list.selected.front());
    if (index < 0 || index >= std::ssize(list.options))
        return;

    list.options.erase(list.options.begin() + index);
    std::erase(list.selected, static_cast<std::uint32_t>(index));
    for (std::uint32_t& selected : list.selected)
        selected -= selected > static_cast<std::uint32_t>(index);
    // Deleting the default leaves none. A default behind the deleted item moves with it: from 3 to
    // 2 when item 1 goes. An existing -1 stays.
    list.defaultIndex
        = list.defaultIndex == index ? -1 : list.defaultIndex - (list.defaultIndex > index);
    replaceItems(call, list);
}

constexpr ScriptMember choiceMembers[] = {
    FlagProperty<comboBox, flagEdit>("editable"),
    ReadOnly<getNumItems>("numItems"),
    FlagProperty<listBox, flagMultiSelect, ResetField>("multipleSelection"),
    FlagProperty<eitherBox, flagCommitOnSelChange>("commitOnSelChange"),
    Property<getCurrentValueIndices, setCurrentValueIndices>("currentValueIndices"),
    Method<getItemAt>("getItemAt"),
    Method<insertItemAt>("insertItemAt"),
    Method<setItems>("setItems"),
    Method<clearItems>("clear"),
    Method<clearItems>("clearItems"),
    Method<deleteItemAt>("deleteItemAt"),
};

}

std::span<const ScriptMember> ChoiceFieldMembers()
{
    return choiceMembers;
}
