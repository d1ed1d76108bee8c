/*
 * Turns the stored text of a field into what scripts calculate with. Group signs are first removed
 * from values of choice fields that are items; text that still does not read as a number then goes
 * to the script function AFStoredNumber, with the settings of the field's number or percent
 * format. NewValueForScripts also decides whether a result that looks like a number may become one
 * or has to stay text, as dates and codes do.
 */
#include "forms/document/scripts/events/shown_numbers.h"

#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/eshft.h"

namespace {

bool isNumber(const FormString& text)
{
    const ValueTextKind kind = ClassifyValueText(text.units());
    return kind == ValueTextKind::integer || kind == ValueTextKind::number;
}

std::string scriptOf(CPDField& field, Atom trigger)
{
    return GetJavaScriptText(GetTriggerAction(field.getDict(), trigger, true)).utf8();
}

// As "31122024" and "10.45" may be. Most texts are none, and need no look at the field's scripts.
bool mayBeDate(std::u16string_view text)
{
    // "010203" passes as it has no dot, and "24.10" as its dot comes third of five characters.
    // "2024" is too short, and "10.455" has a dot but six characters. The size is tested before
    // text[2] is read.
    constexpr std::size_t longestYear = 4, dayAndMonth = 5;
    return text.size() > longestYear
        && (text.find(u'.') == text.npos || (text.size() == dayAndMonth && text[2] == u'.'));
}

// Whether the field means the number that the text reads as.
bool isAmount(ScriptContext context, CPDField& field, const FormString& value)
{
    const std::u16string text = value.units();
    const bool isPlain = ReadsAsWritten(context, value);
    if (isPlain && !mayBeDate(text))
        return true;
    // A script that formats numbers settles the matter even for text shaped like a date. The names
    // are looked for anywhere in it, so a custom script that uses toFixed counts too.
    const std::string format = scriptOf(field, "F"_atom);
    for (const char* each : {"AFNumber_Format", "AFPercent_Format", "toFixed"})
        if (format.find(each) != format.npos)
            return true;
    // A date is taken apart on each day of the month, and not only where it begins with a zero.
    if (mayBeDate(text) && (format.starts_with("AFDate") || format.starts_with("AFTime")))
        return false;
    // Texts that read as written stop here at the latest. What follows decides about the others,
    // where neither the typed format nor a range check speaks for a number.
    if (isPlain || GetTypedFormat(field) == TypedFormat::number
        || scriptOf(field, "V"_atom).find("AFRange_Validate") != std::string::npos)
        return true;
    // Scripts and items write "5.50" for a price. Only people also type "24.10" for a day.
    const bool isTyped = (dynamic_cast<CTextField*>(&field) || field.getFlags() & flagEdit)
        && scriptOf(field, "C"_atom).empty();
    // A code shows by its length, a leading plus or a leading zero: "007" is one, while "0.50" is
    // not, as a dot follows its zero.
    constexpr std::size_t longestAmount = 15;
    const bool isCode = text.size() > longestAmount || text.starts_with(u'+')
        || (text.size() > 1 && text[0] == u'0' && text[1] != u'.');
    return !isTyped && !isCode;
}

}

FormString ReadItemGroups(CPDField& field, const FormString& value)
{
    auto* const choice = dynamic_cast<CChoiceBasedField*>(&field);
    if (!choice || value.findChar(u'.') < 0)
        return value;
    CAS::Text text = value.toText();
    RemoveTypedGroups(field, text);
    if (text.compare(value.toText()) == 0)
        return value;
    // Groups are dropped only when the value is an item whose shown text and key are both that
    // value. For an item with a different key, or a text that is no item, the dots stay.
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
    // For a percentage only the separator style is filled in, and the currency keeps its default.
    NumberFormatSettings settings;
    if (isPercentage)
        settings.separatorStyle = ParsePercentFormatScript(scripts).separatorStyle;
    else if (format.starts_with("AFNumber_Format"))
        settings = ParseNumberFormatScript(scripts);
    else
        return value;

    const StScriptContext context{scripts.document};
    // AFStoredNumber takes these by position: text, separator style, currency, and whether it is a
    // percentage.
    const ScriptValue arguments[]{NewScriptText(context.get(), value),
        ESHFT.newIntValue(context.get(), true, settings.separatorStyle),
        NewScriptText(context.get(), FormString::fromText(settings.currency.handle())),
        ESHFT.newBoolValue(context.get(), true, isPercentage)};
    // The call writes its answer in here. If it fails or leaves something other than a string,
    // scripts get the value as it was.
    const ScriptValue number = ESHFT.newUndefinedValue(context.get(), true);
    const bool isRead = ESHFT.callMethod(ESHFT.getGlobalObject(context.get()), "AFStoredNumber",
        NewScriptArray(context.get(), arguments), number);
    return isRead && ESHFT.getValueType(number) == ScriptType::string ? ScriptValueToText(number)
                                                                      : value;
}

ScriptValue NewValueForScripts(ScriptContext context, CPDField& field, const FormString& stored)
{
    const FormString value = ValueForScripts(field, stored);
    // Only a text that looks like a number without being an amount is kept as text. A "24.10"
    // typed into a text field with no number format, range check or calculation thus does not turn
    // into 24.1.
    return isNumber(value) && !isAmount(context, field, value)
        ? NewScriptText(context, value)
        : NewScriptValueFromText(context, value);
}
