/*
 * Converts values and texts between the engine's references, the host's Value and the C strings
 * and text records of the script table. Values come in through fromEngine and go out through
 * toEngine; in between, a Value holds its content together with its context. What is handed to a
 * caller goes through handOut, which either lends it or makes it the caller's to release.
 * Converting an object can run a script, so such conversions go through attempt, and a failure is
 * raised as a host error. Texts may be UTF-8, PDF text or UTF-16 behind a mark, and the mark is
 * looked for first.
 */
#include "pellumo/api/text_string.h"
#include "pellumo/core/errors.h"
#include "pellumo/script/engine.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

namespace pellumo::script {
namespace {

constexpr std::string_view utf16Mark = "\xFE\xFF";
constexpr std::int32_t bigEndianForm = 0;
constexpr std::int32_t utf8Form = 2;

bool isMarked(const char* text)
{
    // The comparison stops at a terminator, so texts shorter than the mark are not read past their
    // end.
    return std::strncmp(text, utf16Mark.data(), utf16Mark.size()) == 0;
}

std::u16string fromMarkedUTF16(const char* text)
{
    std::u16string units;
    // Reads two bytes at a time until both are zero, so the text must end with two zero bytes. FE
    // FF 00 41 00 00 gives "A"; the single zero before 41 ends nothing.
    for (auto* bytes = reinterpret_cast<const unsigned char*>(text) + utf16Mark.size();
         bytes[0] || bytes[1]; bytes += 2)
        units += static_cast<char16_t>(bytes[0] << 8 | bytes[1]);
    return units;
}

ScriptValue handOut(Value value, bool temporary)
{
    // Remembers who owns the value, which is how releaseValue later tells a caller's value from a
    // lent one.
    value.isCallers = !temporary;
    return temporary ? lend(std::move(value)) : new Value{std::move(value)};
}

const char* handOut(std::string text, bool temporary)
{
    if (temporary)
        return lend(std::move(text));
    // Copies by size and not up to the first zero, since UTF-16 text is full of zero bytes. The
    // array form of new matches the delete[] in freeString.
    return static_cast<char*>(
        std::memcpy(new char[text.size() + 1], text.c_str(), text.size() + 1));
}

// A script makes a text of any length with one word. Forms, tables and data would have it as it is.
constexpr std::size_t longestText = 5'000'000;

std::u16string takeUnits(JSStringRef string)
{
    // Takes one unit more than is allowed, so that textFor can still see that a text was too long
    // without all of it being copied. The string is adopted and released here; a null one gives an
    // empty text.
    return EngineString{string}.units(longestText + 1);
}

std::u16string textFor(const Value& value)
{
    std::u16string units = unitsOf(value);
    // 5,000,000 units pass and 5,000,001 raise the error, instead of a text that is silently cut.
    if (units.size() > longestText)
        pellumo::raiseError(errBadParameter, "a script's text is too long");
    return units;
}

// Only objects run scripts when they are converted.
template <class Convert> void convert(const Value& value, Convert&& convertIn)
{
    if (!std::holds_alternative<HeldObject>(value.content))
        return convertIn(value.context->engine, nullptr);
    // The converted result leaves through what convertIn has captured; the undefined value only
    // satisfies the form of the call. When the attempt fails, the result must not be used, hence
    // the raised error.
    const auto call = [&](JSContextRef engine, JSValueRef* exception) {
        convertIn(engine, exception);
        return js().JSValueMakeUndefined(engine);
    };
    if (!attempt(value.context, call))
        pellumo::raiseError(errGeneral);
}

}

// An empty view may have a null pointer for its data, so an empty literal stands in for it.
EngineString::EngineString(std::u16string_view units)
    : string_(js().JSStringCreateWithCharacters(
        reinterpret_cast<const JSChar*>(units.empty() ? u"" : units.data()), units.size()))
{
}

// Takes over the caller's reference, which the destructor gives back. Null is allowed, as when a
// conversion to a string has thrown.
EngineString::EngineString(JSStringRef adopted)
    : string_(adopted)
{
}

EngineString::~EngineString()
{
    if (string_)
        js().JSStringRelease(string_);
}

std::u16string EngineString::units(std::size_t most) const
{
    const std::size_t length = string_ ? std::min(js().JSStringGetLength(string_), most) : 0;
    if (length == 0)
        return {};
    return {reinterpret_cast<const char16_t*>(js().JSStringGetCharactersPtr(string_)), length};
}

std::u16string fromUTF8(const char* text)
{
    // Marked UTF-16 is accepted here too. The two cannot be confused, because the bytes FE and FF
    // do not occur in UTF-8.
    if (!text)
        return {};
    return isMarked(text) ? fromMarkedUTF16(text) : decodeUnicode(text, utf8Form);
}

std::u16string fromPDFText(const char* text)
{
    if (!text)
        return {};
    return isMarked(text) ? fromMarkedUTF16(text) : decodeText(text, pdfDocEncoding);
}

std::u16string fromTextString(std::string_view bytes)
{
    // Tried first, as it knows the length of the bytes. Otherwise the copy supplies the terminator
    // that a view lacks, and the text is read up to its first zero.
    const auto units = decodeUnicodeTextString(
        bytes, [](std::string_view utf8) { return decodeUnicode(utf8, utf8Form); });
    return units ? *units : fromPDFText(std::string{bytes}.c_str());
}

std::string toUTF8(std::u16string_view units)
{
    return encodeUnicode(units, utf8Form);
}

std::string toMarkedUTF16(std::u16string_view units)
{
    // The two zeros are the end that fromMarkedUTF16 looks for. The terminator of the string alone
    // would be a single byte.
    return std::string{utf16Mark}.append(encodeUnicode(units, bigEndianForm)).append(2, '\0');
}

JSValueRef toEngine(const Value& value)
{
    const JSContextRef engine = value.context->engine;
    if (const auto* truth = std::get_if<bool>(&value.content))
        return js().JSValueMakeBoolean(engine, *truth);
    if (const auto* number = std::get_if<double>(&value.content))
        return js().JSValueMakeNumber(engine, *number);
    if (const auto* object = std::get_if<HeldObject>(&value.content))
        return (*object)->engine;
    if (const auto* units = std::get_if<std::u16string>(&value.content))
        return js().JSValueMakeString(engine, EngineString{*units});
    return std::holds_alternative<std::nullptr_t>(value.content)
        ? js().JSValueMakeNull(engine)
        : js().JSValueMakeUndefined(engine);
}

// Holds engine values for as long as a call needs them. The list lies on the heap, where the
// engine's collector does not look for references, so each value is protected when added and
// unprotected once at the end.
EngineValues::EngineValues(JSContextRef engine, std::initializer_list<Value> values)
    : engine_(engine)
{
    for (const Value& value : values)
        add(value);
}

EngineValues::~EngineValues()
{
    for (const JSValueRef value : list_)
        js().JSValueUnprotect(engine_, value);
}

void EngineValues::add(const Value& value)
{
    js().JSValueProtect(engine_, list_.emplace_back(toEngine(value)));
}

Value fromEngine(ScriptContext context, JSValueRef value)
{
    const JSContextRef engine = context->engine;
    switch (js().JSValueGetType(engine, value)) {
    case kJSTypeUndefined:
    case kJSTypeSymbol: // means nothing outside the language
        return Value{context};
    case kJSTypeNull:
        return Value{context, nullptr};
    case kJSTypeBoolean:
        return Value{context, js().JSValueToBoolean(engine, value)};
    case kJSTypeNumber:
        return Value{context, js().JSValueToNumber(engine, value, nullptr)};
    case kJSTypeObject:
        return Value{context, objectOf(context, const_cast<JSObjectRef>(value))};
    // Strings arrive here as well, cut to one unit above the longest allowed.
    default: // a big integer keeps all its digits as a text
        return Value{context, takeUnits(js().JSValueToStringCopy(engine, value, nullptr))};
    }
}

Value textValue(ScriptContext context, const std::string& utf8)
{
    return Value{context, decodeUnicode(utf8, utf8Form)};
}

std::u16string unitsOf(const Value& value)
{
    // A text is returned as it is. Anything else is converted by the language's rules, so the
    // number 1.5 gives "1.5" and an object may run its own toString.
    if (const auto* units = std::get_if<std::u16string>(&value.content))
        return *units;
    std::u16string units;
    convert(value, [&](JSContextRef engine, JSValueRef* exception) {
        units = takeUnits(js().JSValueToStringCopy(engine, toEngine(value), exception));
    });
    return units;
}

ScriptValue newUndefinedValue(ScriptContext context, bool temporary)
{
    return handOut(Value{context}, temporary);
}

ScriptValue newIntValue(ScriptContext context, bool temporary, std::int32_t number)
{
    return newNumberValue(context, temporary, number);
}

ScriptValue newBoolValue(ScriptContext context, bool temporary, bool truth)
{
    return handOut(Value{context, truth}, temporary);
}

ScriptValue newNumberValue(ScriptContext context, bool temporary, double number)
{
    return handOut(Value{context, number}, temporary);
}

ScriptValue newStringValue(ScriptContext context, bool temporary, const char* text)
{
    return handOut(Value{context, fromUTF8(text)}, temporary);
}

ScriptValue newObjectValue(ScriptContext context, bool temporary, ScriptObject object)
{
    ScriptValue value = newUndefinedValue(context, temporary);
    // A null object makes the value null and not undefined.
    setObjectResult(value, object);
    return value;
}

ScriptValue newTextValue(ScriptContext context, bool temporary, HostText text)
{
    return handOut(Value{context, std::u16string{pellumo::unitsOf(text)}}, temporary);
}

ScriptValue copyValue(ScriptContext context, bool temporary, ScriptValue value)
{
    // Only the content is taken over. The copy belongs to the given context and has its own owner,
    // whatever those of the original are.
    return handOut(Value{context, value->content}, temporary);
}

void releaseValue(ScriptValue value)
{
    // Null and lent values are left alone, so a caller may pass either.
    if (value && value->isCallers)
        delete value;
}

ScriptContext getValueContext(ScriptValue value)
{
    return value->context;
}

ScriptType getValueType(ScriptValue value)
{
    // The alternatives of the content must stay in the order of ScriptType, since the index is
    // used as the type. Null counts as undefined.
    return value ? static_cast<ScriptType>(value->content.index()) : ScriptType::undefined;
}

std::int32_t toInt(ScriptValue value)
{
    using Limits = std::numeric_limits<std::int32_t>;
    const double number = toNumber(value);
    // A double outside the range of the integer must not be cast, so it is clamped first: 3e9
    // gives 2147483647. Fractions are cut, -1.9 to -1, and a text such as "abc", which is no
    // number, gives 0.
    return std::isnan(number)
        ? 0
        : static_cast<std::int32_t>(std::clamp<double>(number, Limits::min(), Limits::max()));
}

bool toBool(ScriptValue value)
{
    return js().JSValueToBoolean(value->context->engine, toEngine(*value));
}

double toNumber(ScriptValue value)
{
    if (const auto* number = std::get_if<double>(&value->content))
        return *number;
    double number = 0;
    // An object may run its own valueOf here; if that throws, an error is raised and no number
    // returned.
    convert(*value, [&](JSContextRef engine, JSValueRef* exception) {
        number = js().JSValueToNumber(engine, toEngine(*value), exception);
    });
    return number;
}

const char* toCString(ScriptValue value, bool temporary)
{
    return handOut(toUTF8(textFor(*value)), temporary);
}

const char* toUCSString(ScriptValue value, bool temporary)
{
    return handOut(toMarkedUTF16(textFor(*value)), temporary);
}

void freeString(const char* text)
{
    delete[] text;
}

HostText toText(ScriptValue value)
{
    return newTextOf(textFor(*value));
}

void setIntResult(ScriptValue result, std::int32_t number)
{
    setNumberResult(result, number);
}

void setBoolResult(ScriptValue result, bool truth)
{
    // Like the other setters, this changes the content alone and leaves the value's context and
    // owner as they were.
    result->content = truth;
}

void setNumberResult(ScriptValue result, double number)
{
    result->content = number;
}

void setStringResult(ScriptValue result, const char* pdfText)
{
    // Unmarked bytes are read as PDF text here, whereas newStringValue reads them as UTF-8.
    result->content = fromPDFText(pdfText);
}

void setObjectResult(ScriptValue result, ScriptObject object)
{
    if (object)
        result->content = HeldObject{object};
    else
        result->content = nullptr;
}

void clearValue(ScriptValue value)
{
    value->content = Value::Undefined{};
}

void setResultValue(ScriptValue result, ScriptValue value)
{
    // No value gives null, while clearValue gives undefined.
    result->content = value ? value->content : Value::Content{nullptr};
}

void setValueResult(ScriptValue result, HostText text)
{
    result->content = std::u16string{pellumo::unitsOf(text)};
}

}
