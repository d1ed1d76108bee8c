#include "forms/document/scripts/events/shown_numbers.h"

#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/eshft.h"

FormString ValueForScripts(CPDField& field, const FormString& value)
{
    if (value.isEmpty() || ClassifyValueText(value.units()) != ValueTextKind::text)
        return value;
    const FieldScripts scripts = LoadFieldScripts(&field);
    const std::string format = scripts.format.utf8();
    const bool isPercentage = format.starts_with("AFPercent_Format");
    NumberFormatSettings settings;
    if (isPercentage)
        settings.separatorStyle = ParsePercentFormatScript(scripts).separatorStyle;
    else if (format.starts_with("AFNumber_Format"))
        settings = ParseNumberFormatScript(scripts);
    else
        return value;

    const StScriptContext context{scripts.document};
    const ScriptValue arguments[]{NewScriptText(context.get(), value),
        ESHFT.newIntValue(context.get(), true, settings.separatorStyle),
        NewScriptText(context.get(), FormString::fromText(settings.currency.handle())),
        ESHFT.newBoolValue(context.get(), true, isPercentage)};
    const ScriptValue number = ESHFT.newUndefinedValue(context.get(), true);
    const bool isRead = ESHFT.callMethod(ESHFT.getGlobalObject(context.get()), "AFStoredNumber",
        NewScriptArray(context.get(), arguments), number);
    return isRead && ESHFT.getValueType(number) == ScriptType::string ? ScriptValueToText(number)
                                                                      : value;
}
