#include "forms/fields/support/told_value.h"

#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/util/strings/form_string.h"

FormString GetWholeValue(CPDField& field)
{
    const CosObj value = field.getEntry("V"_atom);
    if (!IsArray(value))
        return field.getValueKey(FormString::utf16);
    std::u16string items;
    for (const FormString& item : ValueStringsFromObject(value, FormString::utf16))
        items += u'\n' + item.units();
    CAS::Text text;
    text.setFromUnicode(items.substr(items.empty() ? 0 : 1));
    return FormString::fromText(text.handle()).as(FormString::utf16);
}

CAS::Text GetToldValue(CPDField& field, const FormString& value)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    if (!list)
        return HidePassword(field, ReadableState(value).toText());
    std::u16string items;
    for (const FormString& code : value.split(FormString::plain("\n"))) {
        const FormString item = list->displayValueForExport(code, FormString::utf16);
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
