#include "forms/fields/support/accessibility.h"

#include "forms/fields/base/field.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/access.h"

CAS::Text HidePassword(CPDField& field, CAS::Text text)
{
    if (!(field.getFlags() & flagPassword))
        return text;
    CAS::Text hidden;
    hidden.setFromUnicode(std::u16string(text.utf16Length(), u'*'));
    return hidden;
}

void ReportTypedTextToAccessibility(CPDField* field, const CAS::Text& text)
{
    if (field && field->getAccessibleObject())
        ReportFieldValueToAccessibility(
            field, FormString::fromText(HidePassword(*field, text).handle()));
}

void ReportFieldValueToAccessibility(CPDField* field, const FormString& value)
{
    constexpr std::int32_t valueEvent = 32774;
    const AccessibleObject object = field && value ? field->getAccessibleObject() : nullptr;
    if (!object)
        return;
    const std::string bytes = value.toText().utf8();
    AccessibleObjectDesc description;
    description.mask = AccessibleObjectDesc::valueField;
    description.value = bytes.c_str();
    Access.setObjectProperties(object, &description);
    Access.raiseAccessibilityEvent(valueEvent, object);
}
