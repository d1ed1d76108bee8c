#include "forms/document/scripts/events/shown_numbers.h"

#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/eshft.h"

FormString ReadItemGroups(CPDField& field, const FormString& value)
{
    auto* const choice = dynamic_cast<CChoiceBasedField*>(&field);
    if (!choice || value.findChar(u'.') < 0)
        return value;
    CAS::Text text = value.toText();
    RemoveTypedGroups(field, text);
    if (text.compare(value.toText()) == 0)
        return value;
    const bool isItem = std::ranges::any_of(
        choice->buildOptionList(FormString::utf16).options, [&](const ChoiceOption& item) {
            return item.display.compareChars(value) == 0 && item.key().compareChars(value) == 0;
        });
    return isItem ? FormString::fromText(text.handle()) : value;
}

FormString ValueForScripts(CPDField& field, const FormString& stored)
{
    const FormString value = ReadItemGroups(field, stored);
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
