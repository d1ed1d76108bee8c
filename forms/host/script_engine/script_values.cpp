/*
 * Converts between script values and the program's own texts, rectangles, colours and dates. Many
 * results are temporary engine values, so the caller needs an entered context for as long as it
 * uses them; the date functions enter one themselves and write into a value that the caller made.
 * Plain text is classified first and then becomes a boolean, number, date or text. Dates pass
 * through HostTimeRec in both directions.
 */
#include "forms/host/script_engine/script_values.h"

#include "forms/host/script_engine/brackets.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/strings/unicode_text.h"
#include "forms/util/values/pdf_date.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace {

// Both directions search this table, so a name read from a script is also the name written back.
constexpr std::pair<const char*, ColorSpec::Space> colorSpaces[] = {{"G", ColorSpec::gray},
    {"RGB", ColorSpec::rgb}, {"CMYK", ColorSpec::cmyk}, {"T", ColorSpec::transparent}};

// Null when a getter threw.
ScriptValue readElement(ScriptObject array, std::int32_t index)
{
    // The element and its key are temporaries of the context that the caller has entered.
    const ScriptContext context = ESHFT.getObjectContext(array);
    const ScriptValue element = ESHFT.newUndefinedValue(context, true);
    return ESHFT.getProperty(array, ESHFT.newIntValue(context, true, index), element) ? element
                                                                                      : nullptr;
}

std::u16string_view withoutLeadingSpace(std::u16string_view text)
{
    return {std::ranges::find_if_not(text, IsUnicodeSpace), text.end()};
}

bool consistsOf(std::u16string_view text, std::u16string_view units)
{
    return !text.empty() && text.find_first_not_of(units) == text.npos;
}

bool isNumber(std::u16string_view text)
{
    // One sign and one point are allowed, and a point needs a digit behind it: "-.5" passes, "5."
    // and "1.2.3" don't.
    constexpr std::u16string_view digits = u"0123456789";
    if (text.starts_with(u'+') || text.starts_with(u'-'))
        text.remove_prefix(1);
    const std::size_t point = text.find(u'.');
    if (point == text.npos)
        return consistsOf(text, digits);
    return (point == 0 || consistsOf(text.substr(0, point), digits))
        && consistsOf(text.substr(point + 1), digits);
}

std::string narrowed(std::u16string_view ascii)
{
    // Cuts each unit down to a char, so the text must already be known as ASCII, as numbers,
    // booleans and dates are once classified.
    return {ascii.begin(), ascii.end()};
}

void setNewDate(ScriptValue result, std::initializer_list<double> numbers)
{
    const StScriptContext context{ESHFT.getValueContext(result)};
    std::vector<ScriptValue> arguments;
    for (const double number : numbers)
        arguments.push_back(ESHFT.newNumberValue(context.get(), true, number));
    // Date takes one number as milliseconds since 1970, and six as local year, month from 0, day
    // and time. The object is in `result` before the bracket drops the temporaries.
    ESHFT.setObjectResult(result,
        ESHFT.newObjectOfClass(
            context.get(), true, "Date", NewScriptArray(context.get(), arguments)));
}

}

FormString ScriptValueToText(ScriptValue value)
{
    return {ESHFT.toUCSString(value, true), FormString::utf16};
}

void SetScriptText(ScriptValue result, const FormString& text)
{
    ESHFT.setStringResult(result, text.as(FormString::utf16).data());
}

ScriptValue NewScriptText(ScriptContext context, const FormString& text)
{
    const ScriptValue value = ESHFT.newUndefinedValue(context, true);
    SetScriptText(value, text);
    return value;
}

ScriptObject NewScriptArray(ScriptContext context, std::span<const ScriptValue> values)
{
    return ESHFT.newValueList(
        context, values.data(), static_cast<std::int32_t>(values.size()), true);
}

ScriptValue GetScriptElement(ScriptObject array, std::int32_t index)
{
    const ScriptValue element = readElement(array, index);
    if (!element)
        raiseHostError(errGeneral);
    return element;
}

void ForEachScriptElement(ScriptObject array, const std::function<void(ScriptValue)>& visit)
{
    // Read once, before the first visit; a length above the limit fails before any element is
    // read.
    const std::int32_t length = ESHFT.getArrayLength(array);
    if (length > maxScriptItems)
        raiseHostError(errOutOfMemory);
    for (std::int32_t i = 0; i < length; ++i) {
        // Temporaries go after each turn, so a long array doesn't pile them up, and `visit` must
        // not keep the value itself.
        const StScriptContext dropsTheElement{ESHFT.getObjectContext(array)};
        visit(GetScriptElement(array, i));
    }
}

std::vector<FormString> ScriptArrayToTexts(ScriptObject array)
{
    std::vector<FormString> texts;
    ForEachScriptElement(array, [&](ScriptValue element) {
        texts.push_back(ScriptValueToText(element).as(FormString::pdfText));
    });
    return texts;
}

std::optional<FixedRect> ScriptArrayToRect(ScriptObject array)
{
    if (ESHFT.getArrayLength(array) != 4)
        return {};
    const auto side = [&](std::int32_t index) {
        return PeluSupport.floatToFixed(ESHFT.toNumber(GetScriptElement(array, index)));
    };
    return FixedRect{side(0), side(1), side(2), side(3)};
}

ScriptValue ColorSpecToScriptColor(ScriptContext context, const ColorSpec& color)
{
    // Full red becomes ["RGB", 1, 0, 0]. A space that isn't in the table gives null.
    for (const auto& [name, space] : colorSpaces) {
        if (space != color.space)
            continue;
        std::vector elements{ESHFT.newStringValue(context, true, name)};
        for (const Fixed component : color.usedComponents())
            elements.push_back(
                ESHFT.newNumberValue(context, true, PeluSupport.fixedToFloat(component)));
        return ESHFT.newObjectValue(context, true, NewScriptArray(context, elements));
    }
    return nullptr;
}

ColorSpec::Space ColorSpaceFromName(std::string_view wanted)
{
    for (const auto& [name, space] : colorSpaces)
        if (name == wanted)
            return space;
    // An unknown name is no error, and case matters: "rgb" ends here too.
    return ColorSpec::transparent;
}

std::optional<ColorSpec> ScriptColorToColorSpec(ScriptValue value)
{
    if (ESHFT.getValueType(value) != ScriptType::object)
        return {};
    const ScriptObject array = ESHFT.toObject(value, true);
    if (!ESHFT.isArray(array))
        return {};
    // The name decides how many components are read after it. If its getter throws, that is a host
    // error, while a component's getter may throw.
    ColorSpec color{ColorSpaceFromName(ESHFT.toCString(GetScriptElement(array, 0), true))};
    for (std::int32_t i = 0; i < std::ssize(color.usedComponents()); ++i) {
        // Component 0 is element 1, behind the name. Values are kept within 0 to 1, so 1.5 becomes
        // 1. A component that can't be read keeps its initial value, and its exception is
        // discarded.
        if (const ScriptValue element = readElement(array, i + 1))
            color.components[i]
                = std::clamp(PeluSupport.floatToFixed(ESHFT.toNumber(element)), 0, fixedOne);
        else
            ESHFT.discardPendingException(ESHFT.getValueContext(value));
    }
    return color;
}

ValueTextKind ClassifyValueText(std::u16string_view text)
{
    text = withoutLeadingSpace(text);
    if (text == u"false" || text == u"true")
        return ValueTextKind::boolean;
    if (isNumber(text)) {
        const std::string digits = narrowed(text);
        // "5" and "5.0" are integers, "5.5" is a number.
        return digits.find('.') == digits.npos || ParseDouble(digits) == ParseInt(digits)
            ? ValueTextKind::integer
            : ValueTextKind::number;
    }
    // The length of D:yyyymmddHHMMss+HH'mm', which is 2 + 14 + 1 + 6. Only the characters are
    // checked here, so such a text may still fail to parse.
    constexpr std::size_t longestDate = 23;
    return text.size() <= longestDate && text.starts_with(u"D:")
            && consistsOf(text.substr(2), u"-+'0123456789Z")
        ? ValueTextKind::date
        : ValueTextKind::text;
}

ScriptValue NewScriptValueFromText(ScriptContext context, const FormString& text)
{
    const std::u16string units = text.units();
    const ValueTextKind kind = ClassifyValueText(units);
    if (kind == ValueTextKind::text)
        return NewScriptText(context, text);
    const std::string rest = narrowed(withoutLeadingSpace(units));
    if (kind == ValueTextKind::boolean)
        return ESHFT.newBoolValue(context, true, rest == "true");
    if (kind != ValueTextKind::date) // the sum takes the sign from "-0"
        return ESHFT.newNumberValue(context, true, ParseDouble(rest) + 0.0);
    const ScriptValue date = ESHFT.newUndefinedValue(context, true);
    // If the text doesn't parse, `date` stays undefined and is returned like that.
    PDFDateToScriptDate(date, rest);
    return date;
}

bool IsCodeText(std::u16string_view text)
{
    constexpr std::size_t mostDigits = 15; // that a number keeps
    // Finds texts that would change as numbers: "+49" would lose its sign, "007" its zeros, and a
    // whole number of 16 digits might be rounded.
    return (text.size() > mostDigits && text.find(u'.') == text.npos) || text.starts_with(u'+')
        || (text.size() > 2 && text[0] == u'0' && text[1] != u'.');
}

void TimeRecToScriptDate(ScriptValue result, const HostTimeRec& time)
{
    using namespace std::chrono;
    // NaN makes an invalid Date. The calendar types give no specified day for a month such as 13,
    // so this comes first.
    if (time.month < 1 || time.month > 12)
        return setNewDate(result, {NAN});
    // The day is an offset from the first of the month, so 31 February runs on into March. Zones
    // count half hours: 12:00 in zone 2 loses 60 minutes and is 11:00 UTC. The last term makes the
    // sum count in milliseconds, as Date expects.
    const auto moment = sys_days{year{time.year} / time.month / 1} + days{time.day - 1}
        + hours{time.hour} + minutes{time.minute - 30 * time.zone} + seconds{time.second}
        + milliseconds{time.reserved};
    setNewDate(result, {static_cast<double>(moment.time_since_epoch().count())});
}

bool PDFDateToScriptDate(ScriptValue result, const std::string& date)
{
    HostTimeRec time;
    if (!ParsePDFDate(date.c_str(), time))
        return false;
    // The record can't say that it has no zone, and the present one needn't be that of its season.
    constexpr std::size_t zonePlace = std::size("D:yyyymmddHHMMss") - 1;
    // The text up to the seconds has 16 characters; a 17th, such as a final Z, means that a zone
    // is given. Otherwise Date gets the parts as local time, with the month counted from 0.
    if (date.size() > zonePlace)
        TimeRecToScriptDate(result, time);
    else
        setNewDate(result,
            {1.0 * time.year, time.month - 1.0, 1.0 * time.day, 1.0 * time.hour, 1.0 * time.minute,
                1.0 * time.second});
    return true;
}

bool ScriptDateToTimeRec(ScriptValue value, HostTimeRec& time)
{
    const StScriptContext context{ESHFT.getValueContext(value)};
    const ScriptObject date = ESHFT.toObject(value, true);
    if (!date || std::string_view{ESHFT.getClassName(ESHFT.getObjectClass(date))} != "Date")
        return false;
    const auto ask = [&](const char* method, int offset = 0) {
        const ScriptValue answer = ESHFT.newUndefinedValue(context.get(), true);
        CallMethodInExecEvent(date, method, nullptr, answer);
        // Widened before the offset is added, so that even the largest 32-bit answer can't
        // overflow.
        return static_cast<std::int16_t>(std::int64_t{ESHFT.toInt(answer)} + offset);
    };
    // getMonth counts from 0, the record from 1. getTimezoneOffset answers -60 for UTC+1, and
    // -(-60 / 30) gives 2 half hours, the unit that TimeRecToScriptDate subtracts.
    time = {ask("getFullYear"), ask("getMonth", 1), ask("getDate"), ask("getHours"),
        ask("getMinutes"), ask("getSeconds"), ask("getMilliseconds"), ask("getDay"),
        static_cast<std::int16_t>(-ask("getTimezoneOffset") / 30)};
    return true;
}

bool CallMethodInExecEvent(
    ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    // The event's end drops a pending exception, so the caller learns of a failure only from the
    // false.
    const StExecEvent event{ESHFT.getObjectContext(object), "Internal"_atom};
    return ESHFT.callMethod(object, name, arguments, result);
}

bool IsSafeString(ScriptValue value)
{
    const std::string_view text = ESHFT.toCString(value, true);
    // The private data is an atom's number kept in the pointer itself, not an address, and null
    // means no mark. The mark counts only while the text equals the atom's string.
    const auto atom = reinterpret_cast<std::uintptr_t>(
        ESHFT.getPrivateData(ESHFT.toObject(value, true), "SafeString"));
    return atom && text == Core.getAtomString(static_cast<Atom>(atom));
}
