/*
 * Turns a field's value into text for messages. An array under V is joined into one string with a
 * line for each item. For a choice field that string is split again at the line breaks, so that
 * display texts can take the place of export codes; other values go through ReadableState and
 * HidePassword.
 */
#include "forms/fields/support/told_value.h"

#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/util/strings/form_string.h"

#include <string>
#include <unordered_map>
#include <vector>

FormString GetWholeValue(CPDField& field)
{
    const CosObj value = field.getEntry("V"_atom);
    if (!IsArray(value))
        return field.getValueKey(FormString::utf16);
    std::u16string items;
    for (const FormString& item : ValueStringsFromObject(value, FormString::utf16))
        items += u'\n' + item.units();
    CAS::Text text;
    // Each item came with a line break in front, and the first one is cut off. An empty array must
    // start at 0, since substr throws for a position past the end.
    text.setFromUnicode(items.substr(items.empty() ? 0 : 1));
    return FormString::fromText(text.handle()).as(FormString::utf16);
}

CAS::Text GetToldValue(CPDField& field, const FormString& value)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    if (!list)
        return HidePassword(field, ReadableState(value).toText());
    const std::vector<FormString> codes = value.split(FormString::plain("\n"));
    // Thousands of items may be chosen: none of them is looked for among all others.
    std::unordered_map<std::u16string, FormString> shown;
    // A single code is looked up directly, which spares building the whole option list.
    if (codes.size() == 1)
        shown.emplace(
            codes.front().units(), list->displayValueForExport(codes.front(), FormString::utf16));
    else
        for (ChoiceOption& option : list->buildOptionList(FormString::utf16).options)
            if (option.exportValue)
                shown.emplace(option.exportValue.units(), std::move(option.display));
    std::u16string items;
    for (const FormString& code : codes) {
        // A code that no option has gets a null string here, and the code itself is then told:
        // codes 1 and 2, of which only 1 is displayed as "One", give "One, 2".
        const FormString& item = shown[code.units()];
        items += u", " + (item ? item : ReadableState(code)).units();
    }
    CAS::Text text;
    text.setFromUnicode(items.substr(items.empty() ? 0 : 2));
    return text;
}

CAS::Text GetToldValue(CPDField& field)
{
    return GetToldValue(field, GetWholeValue(field));
}
