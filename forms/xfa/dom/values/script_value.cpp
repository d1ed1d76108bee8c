/*
 * Reads a script value as the kind that its user asks for. The get methods lead to require(),
 * which raises when the stored kind doesn't fit, while toInteger() and toNumber() return an
 * optional, so that canConvertTo() can test without raising. Strings and expressions share
 * findText() and are parsed alike. isTrue() and toString() switch over the kind instead and have
 * an answer for each.
 */
#include "forms/xfa/dom/values/script_value.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <cmath>
#include <cstdlib>

namespace {

template <class Wanted, class Variant> const Wanted& require(const Variant& value)
{
    const Wanted* wanted = std::get_if<Wanted>(&value);
    if (!wanted)
        ThrowEngineError(XFAError::wrongArgumentType);
    return *wanted;
}

// Taken when the argument is an optional, as in getInteger(), where the type is deduced and
// needn't be named.
template <class Wanted> Wanted require(const std::optional<Wanted>& value)
{
    if (!value)
        ThrowEngineError(XFAError::wrongArgumentType);
    return *value;
}

// The first message follows "Error:" directly, the others start on new lines. With raises set, the
// joined text is thrown as a new exception instead of being returned.
xqString describe(const xqExFull& error, bool raises)
{
    xqString text("Error:");
    error.resolveMessageTexts();
    for (std::size_t i = 0; i < error.getMessageCount(); ++i)
        text.append(i ? "\n" : "").append(error.getMessage(i).text);
    if (raises)
        throw xqExFull(0, text);
    return text;
}

}

XFAScriptValue XFAScriptValue::ofPointer(void* pointer)
{
    XFAScriptValue value;
    value.value_.emplace<void*>(pointer);
    return value;
}

const xqString* XFAScriptValue::findText() const
{
    const auto* expression = std::get_if<Expression>(&value_);
    return expression ? &expression->text : std::get_if<xqString>(&value_);
}

// Text passes as a number or boolean whatever it says, because toNumber() is asked without
// requireFinite. A boolean gives neither a number, an integer nor a string.
bool XFAScriptValue::canConvertTo(Kind kind) const
{
    if (kind == getKind() || kind == Kind::any)
        return true;
    if (kind == Kind::boolean || kind == Kind::number)
        return toNumber().has_value();
    if (kind == Kind::integer)
        return toInteger().has_value();
    return kind == Kind::string && isEmpty();
}

bool XFAScriptValue::getBoolean() const
{
    if (const bool* value = std::get_if<bool>(&value_))
        return *value;
    // 0.5 is false, 1 and -1 are true. A kind without a number raises in getNumber().
    return !(std::abs(getNumber()) < 1); // so what is not a number is true
}

std::optional<std::int32_t> XFAScriptValue::toInteger() const
{
    if (const auto* value = std::get_if<std::int32_t>(&value_))
        return *value;
    // 3.0 becomes 3, while 3.5 gives no integer. The range has to be tested before the cast, which
    // is undefined outside it; NaN fails the comparisons.
    if (const auto* number = std::get_if<double>(&value_);
        number && *number >= INT32_MIN && *number <= INT32_MAX && *number == std::trunc(*number))
        return static_cast<std::int32_t>(*number);
    if (std::int64_t value = 0; findText() && !findText()->isEmpty() && findText()->toLong(value))
        return static_cast<std::int32_t>(value);
    return std::nullopt;
}

std::int32_t XFAScriptValue::getInteger() const
{
    return require(toInteger());
}

std::optional<double> XFAScriptValue::toNumber(bool requireFinite) const
{
    if (const auto* value = std::get_if<std::int32_t>(&value_))
        return *value;
    if (const auto* value = std::get_if<double>(&value_))
        return *value;
    if (const xqString* text = findText())
        if (const double value = ParseEngineNumber(*text); !requireFinite || std::isfinite(value))
            return value;
    return std::nullopt;
}

double XFAScriptValue::getNumber(bool requireFinite) const
{
    return require(toNumber(requireFinite));
}

// Converts nothing: a number, null or an expression raises here, and toString() is what makes text
// of them.
xqString XFAScriptValue::getString() const
{
    return isEmpty() ? xqString::getEmpty() : require<xqString>(value_);
}

xqObjImpl* XFAScriptValue::getObject() const
{
    return require<Object>(value_).object.get();
}

bool XFAScriptValue::hasDataLookupMark() const
{
    // The kind is tested first, as std::get throws for another one.
    return getKind() == Kind::object && std::get<Object>(value_).dataLookupMark;
}

bool XFAScriptValue::hasNodeListMark() const
{
    return getKind() == Kind::object && std::get<Object>(value_).nodeListMark;
}

const xqExFull& XFAScriptValue::getError() const
{
    return *require<std::shared_ptr<const xqExFull>>(value_);
}

void* XFAScriptValue::getPointer(bool raiseOnError) const
{
    // With raiseOnError off, another kind gives a null pointer and doesn't reach require().
    return raiseOnError || getKind() == Kind::pointer ? require<void*>(value_) : nullptr;
}

xqString XFAScriptValue::getExpression() const
{
    return require<Expression>(value_).text;
}

// Differs from getBoolean(): 0.5 is true here and false there.
bool XFAScriptValue::isTrue(bool raiseOnError) const
{
    switch (getKind()) {
    case Kind::boolean:
        return getBoolean();
    case Kind::integer:
    case Kind::number:
        return getNumber() != 0;
    case Kind::string:
    case Kind::expression:
        // Takes the leading digits alone, so "12 kg" is true, while "0.9" and "yes" are false.
        return std::strtoll(findText()->c_str(), nullptr, 10) != 0;
    case Kind::object:
        return getObject();
    case Kind::error:
        // The text is discarded; the call matters because describe() throws when raiseOnError is
        // set.
        describe(getError(), raiseOnError);
        return false;
    case Kind::pointer:
        return getPointer();
    default:
        return false;
    }
}

xqString XFAScriptValue::toString(bool raiseOnError) const
{
    switch (getKind()) {
    case Kind::null:
        return "Null"_xq;
    case Kind::boolean:
        return getBoolean() ? "True"_xq : "False"_xq;
    case Kind::integer:
        return xqString().assignLong(getInteger());
    case Kind::number:
        return FormatEngineNumber(8, true, getNumber());
    case Kind::string:
    case Kind::expression:
        return *findText();
    case Kind::object:
        return getObject() ? "[object XFAObject]"_xq : xqString::getEmpty();
    case Kind::error:
        return describe(getError(), raiseOnError);
    case Kind::pointer:
        return "[object Object]"_xq;
    default:
        return "Empty"_xq;
    }
}
