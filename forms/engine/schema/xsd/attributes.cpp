/*
 * Reads attribute declarations and attribute groups of an XML Schema into an element's list of
 * attributes. readAttributeUse is the entry for one child: groups go to readAttributeGroup, which
 * calls back for its own children, and attributes go to readAttributeDeclaration. References are
 * followed by recursion, with a Visit on each level that can refuse to go on. When a type
 * restricts another, an attribute that the element already has is passed in and updated in place.
 */
#include "forms/engine/schema/xsd/xsd_reader.h"
#include "forms/engine/xml/vocabularies.h"

namespace {

using Use = xqASAttributeDeclarationImpl::Use;

Use readUse(xqAtom text)
{
    return text == "optional"_xa  ? Use::optional
        : text == "prohibited"_xa ? Use::prohibited
        : text == "required"_xa   ? Use::required
                                  : Use::unset;
}

}

xqASAttributeDeclaration XSDReader::readAttributeDeclaration(
    const xqElementImpl& source, xqASAttributeDeclaration attribute)
{
    // Following "ref" leads back into this function, so the guard must stand before any other
    // work. A refusal gives null and leaves a passed-in attribute untouched.
    const Visit visit(*this, source, Visit::declaration);
    if (!visit)
        return nullptr;
    // Null means a fresh declaration. Otherwise it is an inherited attribute, or the one whose
    // "ref" led here; what it has already is kept below, and only gaps are filled. A
    // use="required" next to a "ref" thus survives the reading of the global attribute.
    if (!attribute) {
        attribute = create<xqASAttributeDeclarationImpl>(source);
        attribute->targetNamespace = GetTargetNamespace(source);
    }
    if (attribute->name.isEmpty())
        attribute->name = GetSchemaAttribute(source, "name"_xa);
    if (attribute->valueConstraint.text.isEmpty())
        readValueConstraint(source, attribute->valueConstraint);
    if (attribute->use == Use::unset)
        attribute->use = readUse(GetSchemaAttribute(source, "use"_xa));
    // Unlike the values above, this is overwritten on each level of a reference.
    attribute->isQualified = readForm(source, qualifiesAttributes_);

    // The type is sought in order: a nested simpleType, then "type", then "ref". The first that is
    // found ends the search.
    for (const xqElement& child : childrenOf(source)) {
        if (child->getLocalName() == "annotation"_xa)
            readAnnotation(attribute->annotation, *child);
        if (child->getLocalName() == "simpleType"_xa) {
            attribute->dataType = readSimpleType(*child);
            return attribute;
        }
    }
    if (const xqASPrimitiveType type = readNamedSimpleType(source, "type"_xa)) {
        attribute->dataType = type;
        return attribute;
    }
    // The global declaration is read into the same object, so the name and type come from there.
    if (const xqElementImpl* global = follow(source, "ref"_xa, "attribute"_xa);
        global && readAttributeDeclaration(*global, attribute)) {
        // Set after the recursion, which has just stored the form of the global declaration.
        attribute->isQualified = true;
        return attribute;
    }
    // Reached when the reference couldn't be followed. If its prefix stands for a namespace that
    // contains XFA's base, in any case of letters, the local name serves as the attribute's name
    // and no type is sought.
    if (const auto [prefix, localName] = SplitQName(GetSchemaAttribute(source, "ref"_xa)); prefix
        && !localName.isEmpty()
        && xqString(composition_.lookupPrefix(prefix)).findNoCase(xfaSchemaNamespaceBase)) {
        attribute->name = localName;
        attribute->isXFAReference = true;
    }
    // Without a type in the schema a new attribute is still returned, with a null dataType.
    return attribute;
}

void XSDReader::readAttributeGroup(const xqElementImpl& source, Element& element, bool restricts)
{
    const Visit visit(*this, source, Visit::typeOrGroup);
    if (!visit || isLimitPassed())
        return;
    // A reference is replaced by the global group, and its own children are not read.
    if (const xqElementImpl* global = follow(source, "ref"_xa, "attributeGroup"_xa))
        return readAttributeGroup(*global, element, restricts);
    for (const xqElement& child : childrenOf(source))
        readAttributeUse(*child, element, restricts);
}

void XSDReader::readAttributeUse(const xqElementImpl& source, Element& element, bool restricts)
{
    if (source.getLocalName() == "attributeGroup"_xa)
        readAttributeGroup(source, element, restricts);
    // Other children, such as annotations, are ignored; a group has been dealt with above.
    if (source.getLocalName() != "attribute"_xa)
        return;
    const xqASAttributeDeclaration inherited
        = restricts ? findInheritedAttribute(element, source) : nullptr;
    // An inherited attribute is in the list already, and pushing it again would duplicate it.
    if (const auto attribute = readAttributeDeclaration(source, inherited); attribute && !inherited)
        element.attributeDeclarations.push_back(attribute);
}

xqASAttributeDeclaration XSDReader::findInheritedAttribute(
    Element& element, const xqElementImpl& source)
{
    const xqAtom name = GetSchemaAttribute(source, "name"_xa), uri = GetTargetNamespace(source).uri;
    // The search is linear, so its cost is charged beforehand by the length of the list. An
    // attribute given by "ref" has no name here and counts as not found, as does any once the
    // steps are used up.
    if (!name.isEmpty() && takeSteps(element.attributeDeclarations.size()))
        for (const xqASAttributeDeclaration& attribute : element.attributeDeclarations)
            if (attribute->name == name && attribute->targetNamespace.uri == uri)
                return attribute;
    return nullptr;
}
