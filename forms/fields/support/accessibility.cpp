#include "forms/fields/support/accessibility.h"

#include "forms/fields/base/field.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/access.h"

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
