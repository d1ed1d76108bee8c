#pragma once

#include "forms/engine/schema/node.h"

#include <optional>
#include <vector>

// XML Schema's built-in types. Those that have no name here are known by their number.
enum class xqASTypeCode : std::uint32_t {
    unknown = 0,
    string = 1,
    floatNumber = 3,
    decimal = 5,
    dateTime = 11,
    time = 13,
    integer = 32,
    intNumber = 36,
    positiveInteger = 44,
    complex = 45, // of an element with children or attributes
};

xqASTypeCode BuiltinTypeCodeOfName(xqAtom localName);
// The type that takes the values of both.
xqASTypeCode CombineUnionTypeCodes(xqASTypeCode soFar, xqASTypeCode member);

class xqASDataTypeImpl : public xqASClass<19459, xqObjImpl> {
public:
    // As the schema named the built-in type; either may be null.
    xqAtom namespaceURI, prefix;
};

// Any simple type: the built-in one that it comes from, and the facets that it got on the way.
class xqASPrimitiveTypeImpl final : public xqASClass<19470, xqASDataTypeImpl> {
public:
    enum class WhiteSpace : std::uint32_t { other, preserve, replace, collapse };

    explicit xqASPrimitiveTypeImpl(xqASTypeCode code = xqASTypeCode::unknown)
        : code_(code)
    {
    }
    xqASTypeCode getTypeCode() const { return code_; }

    std::optional<std::uint32_t> length, minLength, maxLength, totalDigits, fractionDigits;
    std::optional<xqString> pattern, maxInclusive, maxExclusive, minExclusive, minInclusive;
    std::optional<WhiteSpace> whiteSpace;
    std::vector<xqAtom> enumeration; // empty where any value will do

private:
    xqASTypeCode code_;
};

using xqASPrimitiveType = xqRef<xqASPrimitiveTypeImpl>;
