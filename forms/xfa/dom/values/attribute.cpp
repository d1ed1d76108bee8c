/*
 * Reads the texts of attributes into values that never change, and writes them back as text. For
 * strings, integers, doubles and measurements alike, fromText makes a value and notes whether the
 * text was empty, and newValue makes another of the same kind from an existing one. What an empty
 * text means in newValue differs between the kinds.
 */
#include "forms/xfa/dom/values/attribute.h"

#include "forms/engine/base/number_text.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::int32_t precisionOfText = 8;

// In the order of XFAUnit.
constexpr MeasureUnit units[] = {MeasureUnit::point, MeasureUnit::inch, MeasureUnit::centimetre,
    MeasureUnit::millimetre, MeasureUnit::millipoint, MeasureUnit::pica};

// An empty text gives 0 and no error. Other text that toLong refuses raises malformedValue.
std::int32_t parseInteger(const xqString& text)
{
    std::int64_t value = 0;
    if (!text.isEmpty() && !text.toLong(value))
        ThrowXFAError(XFAError::malformedValue, {text, "integer"});
    return static_cast<std::int32_t>(value);
}

}

xqString GetXFAObjectString(const xqObjImpl* object)
{
    return object ? object->toString() : xqString::getEmpty();
}

XFAStringImpl::XFAStringImpl(const xqString& value)
    : XFAAttributeImpl(value.isEmpty())
    , value_(value)
{
}

XFAAttribute XFAStringImpl::fromText(const xqString& text)
{
    return new XFAStringImpl(text);
}

XFAAttribute XFAStringImpl::newValue(const xqString& text) const
{
    // An empty text keeps the present string: "b" stays "b".
    return fromText(text.isEmpty() ? value_ : text);
}

XFAIntImpl::XFAIntImpl(std::int32_t value, bool isEmpty)
    : XFAAttributeImpl(isEmpty)
    , value_(value)
{
}

XFAAttribute XFAIntImpl::fromText(const xqString& text)
{
    // An empty text gives a 0 that is marked as empty, though toString still writes it as a
    // number.
    return new XFAIntImpl(parseInteger(text), text.isEmpty());
}

xqString XFAIntImpl::toString() const
{
    return xqString().assignLong(value_);
}

XFAAttribute XFAIntImpl::newValue(const xqString& text) const
{
    // Unlike fromText, this leaves the 0 of an empty text unmarked.
    return new XFAIntImpl(parseInteger(text));
}

XFADoubleImpl::XFADoubleImpl(std::int32_t precision, double value, bool isEmpty)
    : XFAAttributeImpl(isEmpty)
    , precision_(precision)
    , value_(value)
{
}

XFAAttribute XFADoubleImpl::fromText(const xqString& text)
{
    const double value = text.isEmpty() ? 0 : ParseEngineNumber(text, true);
    // Infinity and NaN can be no attribute value.
    if (!std::isfinite(value))
        ThrowEngineError(XFAError::wrongArgumentType);
    return new XFADoubleImpl(precisionOfText, value, text.isEmpty());
}

xqString XFADoubleImpl::toString() const
{
    return FormatEngineNumber(precision_, true, value_);
}

XFAAttribute XFADoubleImpl::newValue(const xqString& text) const
{
    // The new value has the precision of fromText, whatever this one's is.
    return fromText(text);
}

XFAMeasurementImpl::XFAMeasurementImpl(const xqMeasurement& measurement, bool isEmpty)
    : XFAAttributeImpl(isEmpty)
    , measurement_(measurement)
{
}

XFAAttribute XFAMeasurementImpl::fromText(const xqString& text)
{
    return new XFAMeasurementImpl(xqMeasurement(text), text.isEmpty());
}

// The place in units is the distance from XFAUnit::pt, so both must keep the same order:
// centimetres stand at place 2 and give pt + 2. A unit that is not in the table counts as inches,
// and getValue then converts to inches too.
XFAUnit XFAMeasurementImpl::getUnit() const
{
    const auto unit = std::ranges::find(units, measurement_.getUnit());
    if (unit == std::end(units))
        return XFAUnit::in;
    return XFAUnit{valueOf(XFAUnit::pt) + static_cast<XFAEnumValue>(unit - units)};
}

double XFAMeasurementImpl::getValue() const
{
    return getValueIn(getUnit());
}

double XFAMeasurementImpl::getValueIn(XFAUnit unit) const
{
    // The subtraction is unsigned, so a value below pt wraps to a huge index. The one comparison
    // thus catches units on either side of the table, which give 0.
    const XFAEnumValue index = valueOf(unit) - valueOf(XFAUnit::pt);
    return index < std::size(units) ? measurement_.toUnits(units[index]) : 0;
}

xqString XFAMeasurementImpl::toString() const
{
    return measurement_.format(6);
}

XFAAttribute XFAMeasurementImpl::newValue(const xqString& text) const
{
    return fromText(text);
}
