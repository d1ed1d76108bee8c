/*
 * Reads, checks and writes content whose text stands for a decimal, a float or an integer. The
 * value stays text: getters parse it when asked, and setters parse the new text, then store it,
 * store a normalized form, or log it. NaN and infinity are sent to setValueChecked() by name, and
 * so are treated like bad text. GetXFALongNumber() singles out numbers with more digits than a
 * double holds, which are rounded and compared as text so that the extra digits count.
 * Compatibility flags choose what becomes of bad text.
 */
#include "forms/xfa/template/content/numbers.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/content/content_members.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/ascii.h"

#include <cmath>
#include <limits>

namespace {

using enum XFACompatibilityFlag;

constexpr std::int32_t anyDigits = -1;
constexpr std::int32_t floatDecimals = 8;

bool fitsInteger(std::int64_t value)
{
    // The cast must give the value back: 2147483648 turns into -2147483648 and so doesn't fit.
    return value == static_cast<std::int32_t>(value);
}

std::optional<std::int32_t> readInteger(const xqString& text)
{
    std::int64_t value = 0;
    // Empty text skips the parsing and reads as 0; text that is no number or is out of range gives
    // nothing.
    if (!text.isEmpty() && (!text.toLong(value) || !fitsInteger(value)))
        return std::nullopt;
    return static_cast<std::int32_t>(value);
}

// People know the field by its caption.
void logRefused(XFANodeImpl& node, const xqString& text)
{
    if (node.hasCompatibilityFlag(v30Scripting))
        return;
    // The content sits below its field, so the way leads up to the nearest container. Without one,
    // or without a name for it, the path of the node is logged.
    XFANodeImpl* field = node.getParent();
    while (field && !field->isContainer())
        field = field->getParent();
    const xqString name = field ? GetXFAKnownName(field) : xqString();
    node.requireModel().addError(MakeXFAError(XFAError::invalidNumber,
        {name.isEmpty() ? node.getSOMExpression() : name, text}, xfaWarning));
}

// Plain digits, and more of them than a double keeps.
bool isLongNumber(std::string_view text)
{
    // Sign, leading zeros and a leading point go first, as they take none of a double's 15 digits:
    // "-0.00123" counts three. The count of digits and points must then equal the length, which
    // rules out exponents and other characters.
    text.remove_prefix(text.starts_with('-'));
    text.remove_prefix(std::min(text.find_first_not_of("0."), text.size()));
    const auto digits = std::ranges::count_if(text, isASCIIDigit);
    const auto points = std::ranges::count(text, '.');
    return digits > std::numeric_limits<double>::digits10 && points <= 1
        && static_cast<std::size_t>(digits + points) == text.size();
}

template <class Number> bool isSameNumber(Number& number, Number& other)
{
    // The doubles alone don't tell long numbers apart: 12345678901234567 and 12345678901234568
    // parse to the same one.
    return number.getNumber() == other.getNumber()
        && GetXFALongNumber(number) == GetXFALongNumber(other);
}

// The name of a number that has no digits.
xqString nameOf(double value)
{
    return std::isnan(value) ? "NaN"_xq : "Infinity"_xq;
}

bool replacesBadText(const XFANodeImpl& node)
{
    return node.hasCompatibilityFlag(v29Scripting) && !node.hasCompatibilityFlag(patchW2447677);
}

template <class Number> double getNumber(Number& node)
{
    return node.getNumber();
}

template <class Number> void setNumber(Number& node, const XFAScriptValue& value)
{
    node.setNumber(value.getNumber(!node.hasCompatibilityFlag(v30Scripting)));
}

std::int32_t getInteger(XFAIntegerImpl& node)
{
    return node.getInteger();
}

void setInteger(XFAIntegerImpl& node, std::int32_t value)
{
    node.setInteger(value);
}

template <class Number> const XFAScriptClass& numberClass(const char* name)
{
    const auto value = [](const char* property) {
        return XFAScript::ofKind(XFAScriptValue::Kind::number,
            XFAScript::property<getNumber<Number>, setNumber<Number>>(property, {10, 9}));
    };
    // There is one such object for each Number type, made on the first call. The number is reached
    // by "value" and by the empty name.
    static const XFAScriptClass made{
        name, &XFAContentImpl::scriptClass(), {value("value"), value("")}};
    return made;
}

}

bool HoldsXFATextsAlike(const XFANodeImpl* content, const xqString& a, const xqString& b)
{
    if (a == b)
        return true;
    const XFATag tag = content ? content->getTag() : XFATag::none;
    if (tag == XFATag::boolean) {
        const auto isTrue = [](const xqString& text) { return text == "1" || text == "True"; };
        const auto isFalse = [](const xqString& text) { return text == "0" || text == "False"; };
        return (isTrue(a) && isTrue(b)) || (isFalse(a) && isFalse(b));
    }
    // A sign makes WithoutOuterZeros() give nothing, so negative numbers are alike only when their
    // texts are equal.
    const auto number = IsXFANumeric(content) ? WithoutOuterZeros(a.view()) : std::nullopt;
    return number && number == WithoutOuterZeros(b.view());
}

bool IsXFANumeric(const XFANodeImpl* content)
{
    const XFATag tag = content ? content->getTag() : XFATag::none;
    return tag == XFATag::decimal || tag == XFATag::float_ || tag == XFATag::integer;
}

bool IsXFANumber(const XFANodeImpl& content, const xqString& text)
{
    if (content.getTag() != XFATag::integer)
        return std::isfinite(ParseEngineNumber(text, true));
    // An integer may have a fraction of zeros only: "12.00" and "12." pass, "12.5" and ".0" don't.
    // Without a point the search starts past the end and finds nothing, which passes too. What
    // stands before the point must fit 32 bits.
    const std::string_view digits = text.view();
    const std::size_t point = std::min(digits.find('.'), digits.size());
    return digits.find_first_not_of("0", point + 1) == digits.npos && point > 0
        && readInteger(xqString(digits.substr(0, point)));
}

bool RefusesXFANumber(XFAContentImpl& content, const xqString& text)
{
    if (!IsXFANumeric(&content))
        return false;
    if (!IsXFANumber(content, text))
        return !content.hasCompatibilityFlag(v29Scripting); // which makes something of it
    auto* decimal = castObject<XFADecimalImpl>(&content);
    // Anything but a decimal gets anyDigits here, which ends the test below before the null
    // pointer is used. Room is measured on the number as formatted for storing, not on the text as
    // given.
    const std::int32_t fracDigits = decimal ? decimal->getInteger(XFATag::fracDigits) : anyDigits;
    return fracDigits != anyDigits
        && !decimal->hasRoomFor(FormatEngineNumber(fracDigits, false, ParseEngineNumber(text)));
}

std::optional<std::string_view> WithoutOuterZeros(std::string_view number)
{
    if (number.empty() || number.find_first_not_of("0123456789.") != number.npos)
        return std::nullopt;
    number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
    // Zeros at the end go only behind a point, so "0100" becomes "100" but "5.00" becomes "5." and
    // then "5".
    if (number.find('.') != number.npos)
        number = number.substr(0, number.find_last_not_of('0') + 1);
    number.remove_suffix(number.ends_with('.'));
    return number;
}

std::optional<xqString> GetXFALongNumber(XFAContentImpl& number)
{
    auto* decimal = castObject<XFADecimalImpl>(&number);
    const xqString text = decimal ? decimal->getCanonicalText() : number.getValue();
    if (!isLongNumber(text.view()))
        return std::nullopt;
    const std::size_t point = text.findChar('.').value_or(text.length());
    // "123.45" has length 6 and its point at 3, which gives 2 decimals. Without a point the result
    // is -1, which is raised to 0 below.
    const auto decimals = static_cast<std::int32_t>(text.length() - point) - 1;
    // Written from a double, the last digits are none of the number's own.
    if (text == FormatEngineNumber(std::max(decimals, 0), false, ParseEngineNumber(text)))
        return std::nullopt;
    std::string_view digits = text.view();
    // Only zeros of a fraction may go; those at the end of a whole number are part of its value.
    if (point < text.length())
        digits = digits.substr(0, digits.find_last_not_of('0') + 1);
    digits.remove_suffix(digits.ends_with('.'));
    return xqString(digits);
}

xqString XFADecimalImpl::getCanonicalText()
{
    xqString text = getValue();
    const std::int32_t fracDigits = getInteger(XFATag::fracDigits);
    const std::int32_t leadDigits = getInteger(XFATag::leadDigits);
    if (text.isEmpty() || fracDigits < anyDigits)
        return {};
    const std::size_t point = text.findChar('.').value_or(text.length());
    // The sign is no lead digit: in "-123.45" the point is at 4 and lead is 3, so a "leadDigits"
    // of 2 gives empty text.
    const std::size_t lead = point - text.view().starts_with('-');
    if (leadDigits >= 0 && lead > static_cast<std::size_t>(leadDigits))
        return {};
    const bool hasOnlyDigits = point + 1 >= text.length() || text.isAllDigits(point + 1);
    if (fracDigits != anyDigits) {
        const auto decimals = static_cast<std::size_t>(fracDigits);
        // Shorter fractions are not filled up: with two decimals "12.5" stays as it is, while
        // "12.348" goes on to be rounded to "12.35". If other characters follow the point, the
        // text is cut there instead of rounded.
        if (text.length() <= point + 1 + decimals)
            return text;
        // Scripts read the amount that the page shows.
        return hasOnlyDigits ? xqString(RoundDecimals(text.view(), decimals))
                             : text.truncate(point + 1 + decimals);
    }
    // Without a limit a plain fraction stays whole, but one with other characters is dropped
    // altogether: "12.5x" gives "12".
    return hasOnlyDigits ? text : text.truncate(point);
}

double XFADecimalImpl::getNumber(XFABadText bad)
{
    return ParseEngineNumber(getCanonicalText(), bad == XFABadText::notANumber);
}

bool XFADecimalImpl::exceedsDigitLimits()
{
    if (!std::isfinite(getNumber(XFABadText::notANumber)))
        return true;
    const auto exceeds = [&](std::string_view digits, XFATag tag) {
        const std::int32_t limit = getInteger(tag);
        const auto count = std::ranges::count_if(digits, isASCIIDigit);
        return limit != anyDigits && count > 0 && count > limit;
    };
    // The digits are counted in the stored text, since the canonical one is already rounded to
    // "fracDigits" and would hide the excess. Sign and point aren't counted, and a side without
    // digits never exceeds its limit.
    const xqString text = getValue();
    const std::size_t point = text.findChar('.').value_or(text.length());
    return exceeds(text.view().substr(0, point), XFATag::leadDigits)
        || exceeds(text.view().substr(point), XFATag::fracDigits);
}

void XFADecimalImpl::setNumber(double value, XFARaw raw, XFAStoring how)
{
    // Raw is not passed on, so that the name of such a number is logged and not stored as text.
    if (!std::isfinite(value))
        return setValueChecked(nameOf(value), XFARaw::no, how);
    const std::int32_t fracDigits = getInteger(XFATag::fracDigits);
    storeNumber(fracDigits == anyDigits ? FormatEngineNumber(floatDecimals, true, value)
                                        : FormatEngineNumber(fracDigits, false, value),
        raw, how);
}

bool XFADecimalImpl::hasRoomFor(const xqString& number)
{
    const std::int32_t leadDigits = getInteger(XFATag::leadDigits);
    const std::size_t lead
        = number.findChar('.').value_or(number.length()) - number.view().starts_with('-');
    // A negative limit means that there is none. For "-123.4" lead is 3, which needs a
    // "leadDigits" of 3 or more.
    return leadDigits < 0 || lead <= static_cast<std::size_t>(leadDigits);
}

void XFADecimalImpl::storeNumber(const xqString& text, XFARaw raw, XFAStoring how)
{
    // Raw text goes in whatever its length. Otherwise a number that is too long is only logged,
    // and the present value stays.
    if (raw == XFARaw::no && !hasRoomFor(text))
        logRefused(*this, text);
    else
        setValue(text, how);
}

void XFADecimalImpl::setValueChecked(const xqString& text, XFARaw raw, XFAStoring how)
{
    if (text.isEmpty())
        return setNull(true, how);
    const double value = ParseEngineNumber(text, true);
    if (std::isfinite(value)) {
        const std::int32_t fracDigits = getInteger(XFATag::fracDigits);
        // Raw text, or a decimal without a limit of digits, keeps the text exactly as given, zeros
        // included.
        if (raw == XFARaw::yes || fracDigits == anyDigits)
            return setValue(text, how);
        // A long number is rounded as text, because setNumber() would take it through a double and
        // lose digits. The test for 0 or more also guards the cast to an unsigned count.
        if (fracDigits >= 0 && isLongNumber(text.view()))
            return storeNumber(
                xqString(RoundDecimals(text.view(), static_cast<std::size_t>(fracDigits))),
                XFARaw::no, how);
        return setNumber(value, XFARaw::no, how);
    }
    if (raw == XFARaw::no)
        logRefused(*this, text);
    // This comes before the test for raw, so forms that replace bad text get null even for a raw
    // call.
    if (replacesBadText(*this))
        setNull(true, how);
    else if (raw == XFARaw::yes)
        setValue(text, how);
}

bool XFADecimalImpl::hasSameValue(XFAContentImpl& other)
{
    return isSameNumber(*this, static_cast<XFADecimalImpl&>(other));
}

const XFAScriptClass& XFADecimalImpl::scriptClass()
{
    return numberClass<XFADecimalImpl>("decimal");
}

double XFAFloatImpl::getNumber(XFABadText bad)
{
    const xqString text = getValue();
    // Empty text is 0 even when bad text is to give NaN, so isInvalid() doesn't object to a float
    // without a value.
    return text.isEmpty() ? 0 : ParseEngineNumber(text, bad == XFABadText::notANumber);
}

bool XFAFloatImpl::isInvalid()
{
    return !std::isfinite(getNumber(XFABadText::notANumber));
}

void XFAFloatImpl::setNumber(double value, XFAStoring how)
{
    if (!std::isfinite(value))
        return setValueChecked(nameOf(value), XFARaw::no, how);
    setValue(FormatEngineNumber(floatDecimals, false, value), how);
}

void XFAFloatImpl::setValueChecked(const xqString& text, XFARaw raw, XFAStoring how)
{
    if (text.isEmpty())
        return setNull(true, how);
    // Both ways keep at most eight decimals. The long number is rounded as text, the other one is
    // formatted from its double.
    if (const double value = ParseEngineNumber(text, true); std::isfinite(value))
        return isLongNumber(text.view())
            ? setValue(xqString(RoundDecimals(text.view(), floatDecimals)), how)
            : setNumber(value, how);
    if (raw == XFARaw::no)
        logRefused(*this, text);
    // A float gets 0 here where a decimal gets null.
    if (replacesBadText(*this))
        setNumber(0, how);
    else if (raw == XFARaw::yes)
        setValue(text, how);
}

xqString XFAFloatImpl::getShownText()
{
    // Formatting from the double would change the last digits of a long number, so its own digits
    // come first.
    if (const auto digits = GetXFALongNumber(*this))
        return *digits;
    return FormatEngineNumber(floatDecimals, false, getNumber());
}

bool XFAFloatImpl::hasSameValue(XFAContentImpl& other)
{
    return isSameNumber(*this, static_cast<XFAFloatImpl&>(other));
}

const XFAScriptClass& XFAFloatImpl::scriptClass()
{
    return numberClass<XFAFloatImpl>("float");
}

std::int32_t XFAIntegerImpl::getInteger()
{
    const xqString text = getValue();
    const auto value = readInteger(text);
    if (!value)
        logUnreadable(text);
    return value.value_or(0);
}

bool XFAIntegerImpl::isInvalid()
{
    // The text is read directly, since getInteger() would log an unreadable one. Empty text counts
    // as valid.
    return !readInteger(getValue());
}

void XFAIntegerImpl::setInteger(std::int32_t value)
{
    setValue(xqString().assignLong(value), {});
}

void XFAIntegerImpl::setValueText(const xqString& text, XFARaw raw)
{
    if (text.isEmpty())
        return setNull(true);
    // A fraction of zeros is cut off before reading, so "12.00" is stored as "12". Other text is
    // read whole.
    const std::size_t point = text.findChar('.').value_or(text.length());
    if (const auto value
        = readInteger(IsXFANumber(*this, text) ? xqString(text.view().substr(0, point)) : text))
        return setInteger(*value);
    // Unlike for decimals and floats, this is logged for raw text too.
    logRefused(*this, text);
    std::int64_t front = 0;
    text.toLong(front);
    // With this flag whatever toLong() left in front is stored, which is 0 if it set nothing. A
    // number beyond 32 bits is stored only as raw text.
    if (hasCompatibilityFlag(v29Scripting) && fitsInteger(front))
        setInteger(static_cast<std::int32_t>(front));
    else if (raw == XFARaw::yes)
        setValue(text, {});
}

xqString XFAIntegerImpl::getShownText()
{
    return xqString().assignLong(getInteger());
}

bool XFAIntegerImpl::hasSameValue(XFAContentImpl& other)
{
    // Unreadable text reads as 0 on both sides, so it equals a stored 0.
    return getInteger() == static_cast<XFAIntegerImpl&>(other).getInteger();
}

const XFAScriptClass& XFAIntegerImpl::scriptClass()
{
    return GetContentScriptClass<::getInteger, ::setInteger>("integer");
}
