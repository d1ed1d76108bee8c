#include "forms/fields/support/told_value.h"

#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/util/strings/form_string.h"

CAS::Text GetToldValue(CPDField& field, const FormString& value)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    const FormString item
        = list ? list->displayValueForExport(value, FormString::utf16) : FormString{};
    return HidePassword(field, (item ? item : ReadableState(value)).toText());
}

CAS::Text GetToldValue(CPDField& field)
{
    auto* const list = dynamic_cast<CChoiceBasedField*>(&field);
    if (!list)
        return GetToldValue(field, field.getValueKey(FormString::utf16));
    CAS::Text items; // of which several may be chosen
    for (const FormString& each : list->getValueStrings(FormString::utf16)) {
        if (!items.isEmpty())
            items.append(CAS::Text::fromUTF8(", "));
        items.append(GetToldValue(field, each));
    }
    return items;
}
