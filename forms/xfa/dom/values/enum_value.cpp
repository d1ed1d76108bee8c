/*
 * Turns the keywords of XFA attributes into numbers and shared value objects, and back. The bits
 * of a value above the lower 16 hold the number of its type, counted from 1, and its distance from
 * the type's first value is the index of its keyword. The lookups by name and by flag end in of(),
 * which hands out the shared objects.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/values/attribute.h"

#include <vector>

namespace {

constexpr XFAEnumValue indexOf(XFAEnumValue value)
{
    return value - enumTypeOf(value);
}

template <XFAEnumValue first> struct Keywords;
#define TYPE(first, availability, ...)                                                             \
    template <> struct Keywords<valueOf(first)> {                                                  \
        static constexpr XFAEnumKeyword list[] = {__VA_ARGS__};                                    \
    };
#include "forms/xfa/dom/names/enum_table.inc"
#undef TYPE

constexpr XFAEnumType types[] = {
#define TYPE(first, availability, ...)                                                             \
    {valueOf(first), availability, Keywords<valueOf(first)>::list},
#include "forms/xfa/dom/names/enum_table.inc"
#undef TYPE
};

// 0x00030002 >> 16 is 3, so its type stands at place 2. A value below 0x10000 wraps around to a
// huge number and fails the check as well.
std::size_t typeNumberOf(XFAEnumValue value)
{
    const std::size_t number = (value >> 16) - 1;
    if (number >= std::size(types))
        ThrowEngineError(EngineError::internal);
    return number;
}

}

const XFAEnumType& XFAEnumTable(XFAEnumValue value)
{
    return types[typeNumberOf(value)];
}

XFAEnumImpl::XFAEnumImpl(XFAEnumValue value, bool isEmpty)
    : XFAAttributeImpl(isEmpty)
    , value_(value)
{
}

// Fills a type's list when the type is first asked for, in the order of the table, so that a
// value's index is also its place.
XFAEnum XFAEnumImpl::of(XFAEnumValue value)
{
    static std::vector<XFAEnum> shared[std::size(types)];
    const XFAEnumType& type = XFAEnumTable(value);
    std::vector<XFAEnum>& values = shared[typeNumberOf(value)];
    while (values.size() < type.keywords.size())
        values.emplace_back(
            new XFAEnumImpl(type.first + static_cast<XFAEnumValue>(values.size()), false));
    if (indexOf(value) >= values.size())
        ThrowEngineError(EngineError::internal);
    return values[indexOf(value)];
}

// Counts up from the type's first value, so the third keyword gives first + 2.
XFAEnum XFAEnumImpl::fromName(XFAEnumValue type, const xqString& keyword)
{
    XFAEnumValue value = enumTypeOf(type);
    for (const XFAEnumKeyword& known : XFAEnumTable(type).keywords) {
        if (keyword.view() == known.text)
            return of(value);
        ++value;
    }
    ThrowXFAError(XFAError::invalidValue, {keyword});
}

XFAEnum XFAEnumImpl::fromBoolean(bool isTrue)
{
    return of(isTrue ? XFAFlag::on : XFAFlag::off);
}

XFAEnum XFAEnumImpl::fromBooleanText(const xqString& text)
{
    if (!text.isEmpty() && text.view() != "0" && text.view() != "1")
        ThrowXFAError(XFAError::malformedValue, {text, "boolean"});
    return fromBoolean(text.view() == "1");
}

// An index past the keywords gives an empty name, but an unknown type raises.
xqString XFAEnumImpl::getValueName(XFAEnumValue value)
{
    const auto keywords = XFAEnumTable(value).keywords;
    return xqString::borrow(indexOf(value) < keywords.size() ? keywords[indexOf(value)].text : "");
}

XFASince XFAEnumImpl::getSince() const
{
    const XFAEnumType& type = XFAEnumTable(value_);
    return {type.keywords[indexOf(value_)].version, type.availability};
}

XFAAttribute XFAEnumImpl::newValue(const xqString& text) const
{
    // The empty one keeps value_ in an object of its own, since the shared one may be held by
    // other attributes.
    return text.isEmpty() ? XFAEnum(new XFAEnumImpl(value_, true)) : fromName(value_, text);
}
