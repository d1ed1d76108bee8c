/*
 * Turns stored and typed texts into the numbers that a field means, and numbers back into what it
 * shows. builtInFormatOf takes a field's settings from its scripts; readAs and ShowNumber hand
 * them to library routines in a script context and keep their input when no text comes back.
 * ValueForScripts joins the steps: ReadStoredNumber first, then the field's own format, then that
 * of the total being calculated. The last is shared state, set by an AmountsForTotal for its
 * lifetime, so a value may read differently while one exists.
 */
#include "forms/fields/formats/shown_numbers.h"

#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/foreign_amounts.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/simplified_notation.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/script_engine/string_escapes.h"
#include "forms/host/tables/atoms.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

namespace {

bool isNumber(const FormString& text)
{
    const ValueTextKind kind = ClassifyValueText(text.units());
    return kind == ValueTextKind::integer || kind == ValueTextKind::number;
}

// Whether the field means the number that the text reads as.
bool isAmount(CPDField& field, const FormString& value)
{
    const std::u16string text = value.units();
    // A code counts as an amount only where the field is formatted as a number; elsewhere scripts
    // get it as text.
    if (IsCodeText(text))
        return GetTypedFormat(field) == TypedFormat::number;
    // Scripts take a date apart on each day of the month, not only where it begins with a zero.
    constexpr std::size_t longestYear = 4;
    // In a date field, "2026" fits into a year's four characters and stays a number, while
    // "12062026" has eight and is handed out as text.
    return text.size() <= longestYear || GetTypedFormat(field) != TypedFormat::dateOrTime;
}

struct BuiltInFormat {
    PDDoc document = nullptr;
    NumberFormatSettings number; // a percentage has its sign as currency
    bool isPercentage = false;
};

std::optional<BuiltInFormat> builtInFormatOf(CPDField& field)
{
    const FieldScripts scripts = LoadFieldScripts(&field);
    const std::string script = scripts.format.utf8();
    BuiltInFormat format{.document = scripts.document};
    // Either condition is enough, and both are asked before the percentage, so a field of the
    // Number category never gets there.
    if (script.starts_with("AFNumber_Format") || scripts.category == "Number"_atom) {
        format.number = ParseNumberFormatScript(scripts);
        const FormString symbol
            = FormString::fromText(format.number.currency.handle()); // "\\u20AC"
        // The script has the symbol as an escaped literal. Undecoded, it would neither match the
        // "€" in a value nor be shown as one.
        format.number.currency = DecodeScriptStringEscapes(symbol).toText();
    } else if (script.starts_with("AFPercent_Format")) {
        const PercentFormatSettings percent = ParsePercentFormatScript(scripts);
        format.isPercentage = true;
        format.number.decimals = percent.decimals;
        format.number.separatorStyle = percent.separatorStyle;
        format.number.currency = CAS::Text::fromChar('%');
        format.number.currencyPosition
            = percent.percentFirst ? NumberFormatSettings::before : NumberFormatSettings::after;
    } else {
        return std::nullopt;
    }
    return format;
}

// Nothing unless it answers with a text.
std::optional<FormString> callLibrary(
    const StScriptContext& context, const char* routine, std::span<const ScriptValue> arguments)
{
    // A call that fails or answers with anything but a string ends as nothing, and the callers
    // then fall back on the text they were given.
    const ScriptValue answer = ESHFT.newUndefinedValue(context.get(), true);
    const bool isAnswered = ESHFT.callMethod(ESHFT.getGlobalObject(context.get()), routine,
        NewScriptArray(context.get(), arguments), answer);
    return isAnswered && ESHFT.getValueType(answer) == ScriptType::string
        ? std::optional{ScriptValueToText(answer)}
        : std::nullopt;
}

FormString readAs(const BuiltInFormat& format, const FormString& value)
{
    const StScriptContext context{format.document};
    // The routine takes these by position: text, separator style, currency, percentage.
    // ReadWrittenAmount comes here with a null document, as it knows no field.
    const ScriptValue arguments[]{NewScriptText(context.get(), value),
        ESHFT.newIntValue(context.get(), true, format.number.separatorStyle),
        NewScriptText(context.get(), FormString::fromText(format.number.currency.handle())),
        ESHFT.newBoolValue(context.get(), true, format.isPercentage)};
    return callLibrary(context, "AFStoredNumber", arguments).value_or(value);
}

// No such number is taken for one that a script has stored.
FormString withCurrency(FormString amount)
{
    return amount.append(FormString::fromText(CAS::Text::fromUTF8("\u00A4").handle()));
}

// Empty outside of such a calculation. mayHaveGroup and readForTotal dereference it without a
// test, so ValueForScripts has to make one before it calls them.
std::optional<BuiltInFormat> formatOfTotal; // while one is calculated

// Three digits behind a point are a group where the total shows a decimal comma, but not in what
// a script has calculated.
bool mayHaveGroup(CPDField& field, const FormString& value)
{
    constexpr int digitsOfGroup = 3;
    const NumberFormatSettings& total = formatOfTotal->number;
    // Styles 2 and 3 have the decimal comma; the -1 of a total without a format never gets past
    // this. If the total shows three or more decimals, the three digits may well be decimals.
    if ((total.separatorStyle != 2 && total.separatorStyle != 3) || total.decimals >= digitsOfGroup
        || value.findChar(u'.') < 0 || field.getType() != "Tx"_atom)
        return false;
    const FieldScripts own = LoadFieldScripts(&field);
    // A field with a script of its own may have stored the value with a decimal point, so only
    // fields without one are doubted.
    return own.format.isEmpty() && own.keystroke.isEmpty() && own.calculate.isEmpty();
}

FormString readForTotal(CPDField& field, const FormString& value)
{
    // What reads as a number already is touched only where its point may be a group: "1.250" then
    // goes to the library as "1.250¤". Other texts, such as "20 EUR", go as they are.
    if (ClassifyValueText(value.units()) != ValueTextKind::text) {
        if (!isNumber(value) || !mayHaveGroup(field, value))
            return value;
        return readAs(*formatOfTotal, withCurrency(value));
    }
    return readAs(*formatOfTotal, value);
}

}

// There is one format for all of these objects, and the end of any of them empties it, so they
// must not overlap. A total whose script is neither a simple built-in one nor begins with a
// notation sets none.
AmountsForTotal::AmountsForTotal(CPDField& total)
{
    const FieldScripts scripts = LoadFieldScripts(&total);
    if (ClassifySimpleCalculateScript(scripts) != ScriptKind::builtIn
        && !FindNotation(scripts.calculate.units()))
        return;
    formatOfTotal = builtInFormatOf(total);
    if (!formatOfTotal) {
        // The format must hold something even if the total has none, since areWanted and
        // ValueForScripts go by that. The style -1 keeps points from being taken for groups.
        formatOfTotal.emplace();
        formatOfTotal->document = scripts.document;
        formatOfTotal->number.separatorStyle = -1; // none
    }
}

AmountsForTotal::~AmountsForTotal()
{
    formatOfTotal.reset();
}

bool AmountsForTotal::areWanted()
{
    return formatOfTotal.has_value();
}

FormString ReadWrittenAmount(
    const FormString& text, bool hasDecimalComma, const FormString& currency)
{
    BuiltInFormat format;
    format.number.separatorStyle = hasDecimalComma ? 2 : 0;
    format.number.currency = currency.toText();
    return readAs(format, text);
}

bool IsPhoneNumber(const FormString& text)
{
    // Only digits are counted, whatever blanks stand between them: "+49 171 223 344" has 11, while
    // "+49 171" has 5 and is no phone number.
    constexpr std::ptrdiff_t leastDigits = 7;
    const std::u16string units{text.units()};
    return units.starts_with(u'+') && units.find_first_of(u".,") == units.npos
        && std::ranges::count_if(units, [](char16_t c) { return c >= u'0' && c <= u'9'; })
        >= leastDigits;
}

// People write "12e3" for a room or a staircase, and for no amount.
static bool hasExponent(const std::u16string& text)
{
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    const std::size_t mark = text.find_first_of(u"eE");
    // Only the first "e" is looked at, and both its neighbours must be digits. "20 EUR" has a
    // blank before the E and so no exponent. The bounds are tested before the neighbours are read.
    return mark != text.npos && mark > 0 && mark + 1 < text.size() && isDigit(text[mark - 1])
        && isDigit(text[mark + 1]);
}

FormString ReadTypedAmount(const FormString& text, bool hasDecimalComma)
{
    // Digits alone stay as typed, so "00123" keeps its zeros. An empty text ends here, too.
    if (text.units().find_first_not_of(u"0123456789") == std::u16string_view::npos
        || IsPhoneNumber(text) || hasExponent(text.units()))
        return text;
    const FormString amount = withCurrency(text);
    const FormString number = ReadWrittenAmount(amount, hasDecimalComma, {});
    // Without an answer, the text comes back with the added currency sign, which must not get out,
    // so the caller gets what was typed.
    return number == amount ? text : number;
}

bool MayBeSameAmount(const FormString& one, const FormString& other)
{
    // Each side is taken as it stands, then read with a decimal point and with a decimal comma.
    // One match among these is enough.
    const auto readings = [](const FormString& text) {
        return std::array{text.toText().utf8(), ReadTypedAmount(text, false).toText().utf8(),
            ReadTypedAmount(text, true).toText().utf8()};
    };
    const auto own = readings(one), others = readings(other);
    return std::ranges::any_of(own, [&](const std::string& amount) {
        // Only readings that are numbers count, so two equal words are not the same amount.
        return readNumericText(amount) && std::ranges::any_of(others, [&](const std::string& same) {
            return isSameValue(amount, same);
        });
    });
}

FormString ReadGivenNumber(CPDField& field, const FormString& given)
{
    // A point in the result proves that the comma stood before decimals: "1250,5" gives 1250.5 and
    // is taken. "1,250" gives 1250 without one and goes on to ReadWrittenNumber.
    if (given.findChar(u',') >= 0 && given.findChar(u'.') < 0
        && LoadFieldScripts(&field).category == "Number"_atom && !ShowsDecimalComma(field))
        if (const FormString meant = ValueForScripts(field, given); meant.findChar(u'.') >= 0)
            return meant;
    return ReadWrittenNumber(field, given);
}

FormString ReadStoredNumber(CPDField& field, const FormString& value)
{
    // If the foreign reading changes the value, it is final; the field's own notation isn't
    // applied on top of it.
    if (const FormString whole = ReadForeignAmount(field, value); !(whole == value))
        return whole;
    if (value.findChar(u'.') < 0)
        return value;
    auto* const choice = dynamic_cast<CChoiceBasedField*>(&field);
    if (!choice)
        return ReadWrittenNumber(field, value);
    CAS::Text text = value.toText();
    RemoveTypedGroups(field, text);
    if (text.compare(value.toText()) == 0)
        return value;
    const std::vector<ChoiceOption> items = choice->buildOptionList(FormString::utf16).options;
    const auto item = std::ranges::find_if(
        items, [&](const ChoiceOption& each) { return each.key().compareChars(value) == 0; });
    // A value that is no item's key is read like that of any other field.
    if (item == items.end())
        return ReadWrittenNumber(field, value);
    // An item that has "1.250" as its key and its display yields "1250". One that displays "Large"
    // for this key keeps "1.250", which nobody has seen as a number.
    return item->display.compareChars(value) == 0 ? FormString::fromText(text.handle()) : value;
}

FormString ValueForScripts(CPDField& field, const FormString& stored)
{
    const FormString value = ReadStoredNumber(field, stored);
    const bool isText = ClassifyValueText(value.units()) == ValueTextKind::text;
    // What is readable already is done here, unless a total is calculated: then the point of
    // "1.250" may still be a group.
    if (value.isEmpty() || (!isText && !formatOfTotal))
        return value;
    // The field's own format goes before that of the total, and a value that it stores as a number
    // isn't read again.
    if (const auto format = builtInFormatOf(field))
        return isText ? readAs(*format, value) : value;
    return formatOfTotal ? readForTotal(field, value) : value;
}

bool IsNoNumber(CPDField& field, const FormString& value)
{
    std::string text = value.toText().utf8();
    if (text.starts_with('+')) // which scripts take, too
        text.erase(0, 1);
    // The text is tried by itself and then as the field reads it; one success makes it a number.
    // An empty text or a lone plus isn't reported.
    return !text.empty() && !readNumericText(text)
        && !readNumericText(ValueForScripts(field, value).toText().utf8());
}

FormString ShowNumber(CPDField& field, const FormString& number)
{
    using Position = NumberFormatSettings::Position;
    const auto format = builtInFormatOf(field);
    if (!format)
        return number;
    const std::int32_t position = format->number.currencyPosition;
    const std::string currency = format->number.currency.utf8();
    // The symbol goes with its blank into one of two arguments, before or after the number: a
    // spaced "€" behind it is passed as "" and " €". Without a symbol both stay empty, so that no
    // blank is left over.
    const std::string blank
        = position == Position::spacedBefore || position == Position::spacedAfter ? " " : "";
    const bool isBefore = position == Position::spacedBefore || position == Position::before;
    const auto textOf = [](const std::string& utf8) {
        return FormString::fromText(CAS::Text::fromUTF8(utf8).handle());
    };
    const StScriptContext context{format->document};
    const ScriptValue arguments[]{NewScriptText(context.get(), number),
        ESHFT.newIntValue(context.get(), true, format->number.decimals),
        ESHFT.newIntValue(context.get(), true, format->number.separatorStyle),
        NewScriptText(context.get(), textOf(isBefore && !currency.empty() ? currency + blank : "")),
        NewScriptText(
            context.get(), textOf(!isBefore && !currency.empty() ? blank + currency : "")),
        ESHFT.newBoolValue(context.get(), true, format->isPercentage)};
    return callLibrary(context, "AFShownNumber", arguments).value_or(number);
}

ScriptValue NewValueForScripts(ScriptContext context, CPDField& field, const FormString& stored)
{
    // The type is judged by the value as read, not as stored: "1.234,50 €" has become 1234.50
    // before isNumber sees it.
    const FormString value = ValueForScripts(field, stored);
    return isNumber(value) && !isAmount(field, value) ? NewScriptText(context, value)
                                                      : NewScriptValueFromText(context, value);
}
