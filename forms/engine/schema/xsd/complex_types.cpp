/*
 * Turns a complexType into the data type, content and attributes of the element that uses it.
 * readComplexType handles plain content itself and hands simpleContent or complexContent to
 * readDerivedContent, which comes back to readComplexType for a complex base before it adds the
 * derivation's own parts. That order matters, as a restriction can only cut down or override what
 * the element already holds. A false result means that the derivation could not be used.
 */
#include "forms/engine/schema/xsd/xsd_reader.h"

// A derived type is its base, read into the same element, with its own content on top.

void XSDReader::readComplexType(const xqElementImpl& source, Element& element)
{
    // Set ahead of the guard, so that an element whose type Visit refuses still counts as complex.
    element.dataType = makeRef<xqASPrimitiveTypeImpl>(xqASTypeCode::complex);
    const Visit visit(*this, source, Visit::typeOrGroup);
    if (!visit)
        return;
    element.isMixed = GetSchemaAttribute(source, "mixed"_xa) == "true"_xa;
    if (xqElementImpl* first = findAnnotationElement(source))
        readAnnotation(element.annotation, *first);
    for (const xqElement& child : childrenOf(source)) {
        const xqAtom kind = child->getLocalName();
        if ((kind == "simpleContent"_xa || kind == "complexContent"_xa)
            && readDerivedContent(*child, element))
            return;
        readAttributeUse(*child, element, false);
        readParticle(*child, element, false);
    }
}

bool XSDReader::readDerivedContent(const xqElementImpl& source, Element& element)
{
    const xqElementImpl* restriction = findChild(source, "restriction"_xa);
    const xqElementImpl* derivation = restriction ? restriction : findChild(source, "extension"_xa);
    const xqAtom baseName = derivation ? GetSchemaAttribute(*derivation, "base"_xa) : xqAtom();
    if (isLimitPassed() || !baseName)
        return false;

    if (source.getLocalName() == "complexContent"_xa) {
        const bool hasBase = baseName != "anyType"_xa;
        // A base that is still being read would lead back here without end, so it is left out and
        // only the derivation's own content is added.
        if (const xqElementImpl* base = follow(*derivation, "base"_xa, "complexType"_xa);
            hasBase && base && !isBeingRead(*base))
            readComplexType(*base, element);
        for (const xqElement& child : childrenOf(*derivation)) {
            readParticle(*child, element, restriction && hasBase);
            readAttributeUse(*child, element, restriction && hasBase);
        }
        return true;
    }
    if (const xqASPrimitiveType builtin = readBuiltinType(*derivation, "base"_xa)) {
        // readFacets does nothing for an extension, so both kinds of derivation can pass through
        // here.
        readFacets(*derivation, *builtin);
        element.dataType = builtin;
        for (const xqElement& child : childrenOf(*derivation))
            readAttributeUse(*child, element, true);
        return true;
    }
    return restriction ? readSimpleContentRestriction(*derivation, element)
                       : readSimpleContentExtension(*derivation, element);
}

bool XSDReader::readSimpleContentRestriction(const xqElementImpl& restriction, Element& element)
{
    if (const xqElementImpl* base = follow(restriction, "base"_xa, "complexType"_xa)) {
        if (isBeingRead(*base))
            return false;
        readComplexType(*base, element);
        if (findChild(*base, "simpleContent"_xa)) {
            // An inline simpleType takes the place of the base's data type. It must do so before
            // the facets are read, as they are written into whichever type the element then holds.
            if (const xqElementImpl* own = findChild(restriction, "simpleType"_xa))
                element.dataType = readSimpleType(*own);
            readFacets(restriction, *element.dataType);
        }
    } else if (const xqASPrimitiveType type = readNamedSimpleType(restriction, "base"_xa)) {
        element.dataType = type;
    } else {
        return false;
    }
    // A restriction can't add attributes: one that the base has not brought into the element is
    // passed over. Other children are not held to this test.
    for (const xqElement& child : childrenOf(restriction))
        if (child->getLocalName() != "attribute"_xa || findInheritedAttribute(element, *child))
            readAttributeUse(*child, element, true);
    return true;
}

bool XSDReader::readSimpleContentExtension(const xqElementImpl& extension, Element& element)
{
    if (const xqElementImpl* base = follow(extension, "base"_xa, "complexType"_xa)) {
        // Tested before the base is read, so that a refusal leaves the element as it was.
        if (!findChild(*base, "simpleContent"_xa) || isBeingRead(*base))
            return false;
        readComplexType(*base, element);
    } else if (const xqASPrimitiveType type = readNamedSimpleType(extension, "base"_xa)) {
        element.dataType = type;
    } else {
        return false;
    }
    for (const xqElement& child : childrenOf(extension))
        readAttributeUse(*child, element, false);
    return true;
}
