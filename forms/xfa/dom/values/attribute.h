#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/base/objects.h"
#include "forms/xfa/dom/names/codes.h"
#include "forms/xfa/dom/names/enums.h"

#include <span>
#include <type_traits>

// Gives a class of XFA its id, and the ids of its bases.
#define XFA_CLASS_ID(id, Base)                                                                     \
    static constexpr xqClassId classId = id;                                                       \
    bool isKindOf(xqClassId other) const override                                                  \
    {                                                                                              \
        return other == classId || Base::isKindOf(other);                                          \
    }                                                                                              \
    xqClassId getClassId() const override                                                          \
    {                                                                                              \
        return classId;                                                                            \
    }

// The value of an attribute. It never changes, so nodes and documents share it.
class XFAAttributeImpl : public xqObjImpl {
public:
    XFA_CLASS_ID(29293, xqObjImpl)

    // Made of an empty text.
    bool isEmpty() const { return isEmpty_; }
    // A value of this one's kind, read from the text. Raises XFAError::malformedValue,
    // wrongArgumentType or invalidValue for a text that is none. An empty text gives strings and
    // enumerations this one's value.
    virtual xqRef<XFAAttributeImpl> newValue(const xqString& text) const = 0;

protected:
    explicit XFAAttributeImpl(bool isEmpty)
        : isEmpty_(isEmpty)
    {
    }

private:
    bool isEmpty_;
};

using XFAAttribute = xqRef<XFAAttributeImpl>;

// What the object says of itself; empty for none.
xqString GetXFAObjectString(const xqObjImpl* object);

class XFAStringImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(29294, XFAAttributeImpl)

    explicit XFAStringImpl(const xqString& value);
    static XFAAttribute fromText(const xqString& text);
    xqString toString() const override { return value_; }
    XFAAttribute newValue(const xqString& text) const override;

private:
    xqString value_;
};

class XFAIntImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(29296, XFAAttributeImpl)

    explicit XFAIntImpl(std::int32_t value, bool isEmpty = false);
    static XFAAttribute fromText(const xqString& text);
    std::int32_t getValue() const { return value_; }
    xqString toString() const override;
    XFAAttribute newValue(const xqString& text) const override;

private:
    std::int32_t value_;
};

class XFADoubleImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(29299, XFAAttributeImpl)

    // Written with at most `precision` digits behind the point.
    XFADoubleImpl(std::int32_t precision, double value, bool isEmpty = false);
    static XFAAttribute fromText(const xqString& text); // with a precision of 8
    double getValue() const { return value_; }
    xqString toString() const override;
    XFAAttribute newValue(const xqString& text) const override;

private:
    std::int32_t precision_;
    double value_;
};

class XFAMeasurementImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(29286, XFAAttributeImpl)

    explicit XFAMeasurementImpl(const xqMeasurement& measurement, bool isEmpty = false);
    static XFAAttribute fromText(const xqString& text);
    const xqMeasurement& getMeasurement() const { return measurement_; }
    XFAUnit getUnit() const;
    double getValue() const; // in its own unit
    double getValueIn(XFAUnit unit) const;
    xqString toString() const override;
    XFAAttribute newValue(const xqString& text) const override;

private:
    xqMeasurement measurement_;
};

// A value of any of the enumerations in enums.h, where its type is not known.
using XFAEnumValue = std::uint32_t;

template <class Enum>
concept XFAEnumeration
    = std::is_enum_v<Enum> && std::is_same_v<std::underlying_type_t<Enum>, XFAEnumValue>;

constexpr XFAEnumValue valueOf(XFAEnumeration auto value)
{
    return static_cast<XFAEnumValue>(value);
}
// A type goes by its first value.
constexpr XFAEnumValue enumTypeOf(XFAEnumValue value)
{
    return value & 0xFFFF0000;
}

struct XFAEnumKeyword {
    const char* text;
    XFAVersion version;
};
struct XFAEnumType {
    XFAEnumValue first;
    XFAAvailability availability;
    std::span<const XFAEnumKeyword> keywords; // in the order of their values
};
// The type of the value. Raises EngineError::internal for what is no value.
const XFAEnumType& XFAEnumTable(XFAEnumValue value);

class XFAEnumImpl final : public XFAAttributeImpl {
public:
    XFA_CLASS_ID(29303, XFAAttributeImpl)

    // There is one object for each value.
    static xqRef<XFAEnumImpl> of(XFAEnumValue value);
    static xqRef<XFAEnumImpl> of(XFAEnumeration auto value) { return of(valueOf(value)); }
    // Raises XFAError::invalidValue for a word that is none.
    static xqRef<XFAEnumImpl> fromName(XFAEnumValue type, const xqString& keyword);
    static xqRef<XFAEnumImpl> fromBoolean(bool isTrue);
    // Of "0", "1" or empty; raises XFAError::malformedValue for any other.
    static xqRef<XFAEnumImpl> fromBooleanText(const xqString& text);
    static xqString getValueName(XFAEnumValue value); // empty for one without a keyword

    XFAEnumValue getValue() const { return value_; }
    XFAEnumValue getType() const { return enumTypeOf(value_); }
    bool isValue(XFAEnumeration auto value) const { return value_ == valueOf(value); }
    bool isTrue() const { return isValue(XFAFlag::on); }
    XFASince getSince() const; // of this value
    xqString toString() const override { return getValueName(value_); }
    XFAAttribute newValue(const xqString& text) const override;

private:
    XFAEnumImpl(XFAEnumValue value, bool isEmpty);

    XFAEnumValue value_;
};

using XFAString = xqRef<XFAStringImpl>;
using XFAInt = xqRef<XFAIntImpl>;
using XFADouble = xqRef<XFADoubleImpl>;
using XFAMeasurement = xqRef<XFAMeasurementImpl>;
using XFAEnum = xqRef<XFAEnumImpl>;
