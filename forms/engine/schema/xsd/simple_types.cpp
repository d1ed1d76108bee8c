/*
 * Reduces simple types to a primitive type code with facets. Names go through readNamedSimpleType,
 * which tries the built-in types and then the global ones, while readSimpleType follows a chain of
 * restrictions down to its base and applies the facets on the way back. A list becomes a plain
 * string, and a union is merged into one code by readUnion. Each built-in type is made anew on
 * request, so facets can be written into a result without changing another element's type.
 */
#include "forms/engine/base/words.h"
#include "forms/engine/schema/xsd/xsd_reader.h"

xqASPrimitiveType XSDReader::readBuiltinType(const xqElementImpl& source, xqAtom attribute) const
{
    const xqAtom name = GetSchemaAttribute(source, attribute);
    const xqASTypeCode code = composition_.getBuiltinTypeCode(source, name);
    if (code == xqASTypeCode::unknown)
        return nullptr;
    // A new object for each call, because readFacets will change it in place.
    const auto type = makeRef<xqASPrimitiveTypeImpl>(code);
    type->prefix = SplitQName(name).prefix;
    type->namespaceURI = source.getNamespaceURI();
    return type;
}

xqASPrimitiveType XSDReader::readNamedSimpleType(const xqElementImpl& source, xqAtom attribute)
{
    if (const xqASPrimitiveType type = readBuiltinType(source, attribute))
        return type;
    // Null when the name is neither kind of simple type; readElementType and the simpleContent
    // readers then try it as a complexType.
    const xqElementImpl* global = follow(source, attribute, "simpleType"_xa);
    return global ? readSimpleType(*global) : nullptr;
}

xqASPrimitiveType XSDReader::readSimpleType(const xqElementImpl& source)
{
    const Visit visit(*this, source, Visit::typeOrGroup);
    // The first list, union or restriction decides. When Visit refuses, the loop has nothing to go
    // through and the default type at the end is returned, so callers never get null.
    for (const xqElement& child : visit ? childrenOf(source) : std::vector<xqElement>()) {
        if (child->getLocalName() == "list"_xa)
            return makeRef<xqASPrimitiveTypeImpl>(xqASTypeCode::string);
        if (child->getLocalName() == "union"_xa)
            return readUnion(*child);
        if (child->getLocalName() != "restriction"_xa)
            continue;
        xqASPrimitiveType type;
        if (GetSchemaAttribute(*child, "base"_xa))
            type = readNamedSimpleType(*child, "base"_xa);
        else if (const xqElementImpl* base = findChild(*child, "simpleType"_xa))
            type = readSimpleType(*base);
        // A base that can't be found still gives a type, so that the facets have somewhere to go.
        if (!type)
            type = makeRef<xqASPrimitiveTypeImpl>();
        // The base's facets are in already and are overridden one by one. If the base is a string
        // with minLength 2 and maxLength 10, and this restriction sets maxLength 5, the result has
        // 2 and 5.
        readFacets(*child, *type);
        return type;
    }
    return makeRef<xqASPrimitiveTypeImpl>();
}

xqASPrimitiveType XSDReader::readUnion(const xqElementImpl& source)
{
    xqASTypeCode code = xqASTypeCode::unknown;
    std::vector<xqASPrimitiveType> members;
    bool isEnumerated = true;
    const xqString names = GetSchemaAttribute(source, "memberTypes"_xa);
    // The length is charged before the text is split; if that is refused, the named members are
    // left out and only inline ones count.
    for (const xqString& word : SplitIntoWords(takeSteps(names.length()) ? names : xqString())) {
        const xqAtom name = InternAtom(word);
        if (const xqASTypeCode builtin = composition_.getBuiltinTypeCode(source, name);
            builtin != xqASTypeCode::unknown) {
            code = CombineUnionTypeCodes(code, builtin);
            // A built-in member allows values outside any list, so the union can't be an
            // enumeration.
            isEnumerated = false;
        } else if (const auto* global
            = composition_.findGlobalComponent(source, "simpleType"_xa, name)) {
            members.push_back(readSimpleType(*global));
        }
    }
    for (const xqElement& child : childrenOf(source))
        if (child->getLocalName() == "simpleType"_xa)
            members.push_back(readSimpleType(*child));

    std::vector<xqAtom> values;
    // The union is enumerated only if each member is: "a", "b" and "c", "d" give all four, in
    // member order and with repeats kept. One member without a list, and no values are set, as
    // they would shut out what that member allows.
    for (const xqASPrimitiveType& member : members) {
        code = CombineUnionTypeCodes(code, member->getTypeCode());
        isEnumerated = isEnumerated && !member->enumeration.empty();
        values.insert(values.end(), member->enumeration.begin(), member->enumeration.end());
    }
    // String is the fallback only when no member was found. With members of unknown type, the code
    // is whatever combining them gave.
    const auto type = makeRef<xqASPrimitiveTypeImpl>(
        members.empty() && code == xqASTypeCode::unknown ? xqASTypeCode::string : code);
    if (takeSteps(values.size()) && isEnumerated)
        type->enumeration = std::move(values);
    return type;
}

void XSDReader::readFacets(const xqElementImpl& restriction, xqASPrimitiveTypeImpl& type)
{
    using WhiteSpace = xqASPrimitiveTypeImpl::WhiteSpace;
    // Lets callers pass an extension too, which has no facets to give.
    if (restriction.getLocalName() != "restriction"_xa)
        return;
    std::vector<xqAtom> enumeration;
    for (const xqElement& facet : childrenOf(restriction)) {
        const xqAtom name = facet->getLocalName(), value = GetSchemaAttribute(*facet, "value"_xa);
        // Only a missing value is skipped. An empty one goes on, so "" can be one of the
        // enumerated values.
        if (!value)
            continue;
        if (name == "enumeration"_xa)
            enumeration.push_back(value);
        else if (name == "length"_xa)
            type.length = readNumber(value, xqASUnbounded);
        else if (name == "minLength"_xa)
            type.minLength = readNumber(value, 0);
        else if (name == "maxLength"_xa)
            type.maxLength = readNumber(value, xqASUnbounded);
        else if (name == "totalDigits"_xa)
            type.totalDigits = std::max(readNumber(value, xqASUnbounded), 1U);
        else if (name == "fractionDigits"_xa)
            type.fractionDigits = readNumber(value, xqASUnbounded);
        else if (name == "pattern"_xa)
            type.pattern = value;
        else if (name == "minInclusive"_xa)
            type.minInclusive = value;
        else if (name == "minExclusive"_xa)
            type.minExclusive = value;
        else if (name == "maxInclusive"_xa)
            type.maxInclusive = value;
        else if (name == "maxExclusive"_xa)
            type.maxExclusive = value;
        else if (name == "whiteSpace"_xa)
            type.whiteSpace = value == "preserve"_xa ? WhiteSpace::preserve
                : value == "replace"_xa              ? WhiteSpace::replace
                : value == "collapse"_xa             ? WhiteSpace::collapse
                                                     : WhiteSpace::other;
    }
    // The list replaces the base's as a whole: "a", "b", "c" restricted to "a", "b" leaves two
    // values. Without any of its own, a restriction keeps the base's list.
    if (!enumeration.empty())
        type.enumeration = std::move(enumeration);
}
