/*
 * Reads global and local element declarations into model elements, along with notations and
 * identity constraints. At the centre is readElementDeclaration: it applies the attributes, then
 * takes the type from an inline child or, failing that, from readElementType, which for a "ref"
 * calls it again on the same element. Since several sources write to one element, the order of
 * these steps decides which value stays. A null result means that the element was refused, and
 * readGlobalElement then adds nothing.
 */
#include "forms/engine/base/xml_text.h"
#include "forms/engine/schema/xsd/xsd_reader.h"

void XSDReader::readGlobalDeclarations(const xqElementImpl& schema, xqASChildrenImpl& globals)
{
    for (const xqElement& child : childrenOf(schema)) {
        const xqAtom kind = child->getLocalName();
        if (kind == "notation"_xa) {
            globals.items.push_back(readNotation(*child));
        } else if (kind == "annotation"_xa) {
            xqASAnnotation annotation;
            readAnnotation(annotation, *child);
            globals.items.push_back(annotation);
        } else if (kind == "element"_xa) {
            // With a root chosen, only that element is read now. One that names a substitution
            // group is kept under the group's head in pendingMembers_, and the others are passed
            // over.
            if (options_.root.isEmpty() || GetSchemaAttribute(*child, "name"_xa) == options_.root)
                readGlobalElement(*child, globals);
            else if (xqElementImpl* head = follow(*child, "substitutionGroup"_xa, kind))
                pendingMembers_[head].push_back(child);
        }
    }
}

void XSDReader::readGlobalElement(xqElementImpl& source, xqASChildrenImpl& globals)
{
    if (const xqASElementDeclaration element = readElementDeclaration(source)) {
        // Both are set after the read because it writes to them too: readElementType may point
        // definingNode at the type, and readForm decides isQualified for local elements.
        element->definingNode = &source;
        element->isQualified = true;
        globals.items.push_back(element);
    }
}

void XSDReader::noteElementRead(xqElementImpl& source)
{
    // The set keeps repeats out of the list, which stays in the order of first reading.
    if (isElementRead_.insert(&source).second)
        elementsRead_.emplace_back(&source);
}

xqASElementDeclaration XSDReader::readElementDeclaration(
    xqElementImpl& source, xqASElementDeclaration given, bool restricts)
{
    const Visit visit(*this, source, Visit::declaration);
    if (!visit)
        return nullptr;
    const auto attribute = [&](xqAtom name) { return GetSchemaAttribute(source, name); };
    const xqASElementDeclaration element = given ? given : create<Element>(source);
    if (element->getName().isEmpty() && attribute("name"_xa))
        element->setName(attribute("name"_xa));
    element->targetNamespace = GetTargetNamespace(source);
    element->isAbstract = attribute("abstract"_xa) == "true"_xa;
    element->contentType = Element::ContentType::unknown;
    // A list of globals needs no types, so the children and references are not followed.
    if (options_.loadsGlobalsOnly) {
        element->dataType = makeRef<xqASPrimitiveTypeImpl>();
        return element;
    }

    element->isQualified = readForm(source, qualifiesElements_);
    // What a given element already has stays, unless a restriction overrides it. For ref="a" with
    // maxOccurs="5", the reference is read first and sets 5; the global is then read into the same
    // element and leaves the 5 alone.
    if (attribute("minOccurs"_xa) && (restricts || !element->minOccurs))
        element->minOccurs = readNumber(attribute("minOccurs"_xa), 0);
    if (attribute("maxOccurs"_xa) && (restricts || !element->maxOccurs))
        element->maxOccurs = readNumber(attribute("maxOccurs"_xa), xqASUnbounded);
    element->isNillable = attribute("nillable"_xa) == "true"_xa;
    if (restricts || element->valueConstraint.text.isEmpty())
        readValueConstraint(source, element->valueConstraint);

    if (!readElementChildren(source, *element) && !readElementType(source, *element))
        return nullptr;
    // Computed once the type and content are in place; until then it stands at unknown.
    element->contentType = element->computeContentType();
    return element;
}

bool XSDReader::readElementChildren(xqElementImpl& source, Element& element)
{
    bool hasType = false;
    for (const xqElement& child : childrenOf(source)) {
        const xqAtom kind = child->getLocalName();
        if (kind == "annotation"_xa) {
            // The exchange below runs only for a matching kind, so the first inline type sets the
            // flag and a later one is ignored.
            readAnnotation(element.annotation, *child);
        } else if (kind == "simpleType"_xa && !std::exchange(hasType, true)) {
            element.dataType = readSimpleType(*child);
        } else if (kind == "complexType"_xa && !std::exchange(hasType, true)) {
            readComplexType(*child, element);
        } else if ((kind == "unique"_xa || kind == "key"_xa || kind == "keyref"_xa)
            && options_.loadsIdentityConstraints && !GetSchemaAttribute(source, "ref"_xa)) {
            // Constraints beside a "ref" don't get here; the global's own are read when
            // readElementType follows the reference.
            element.identityConstraints.push_back(readIdentityConstraint(*child));
        }
    }
    return hasType;
}

// By "type" or "ref". False for an element that would hold itself.
bool XSDReader::readElementType(xqElementImpl& source, Element& element)
{
    if (const xqASPrimitiveType type = readNamedSimpleType(source, "type"_xa)) {
        element.dataType = type;
        return true;
    }
    if (xqElementImpl* type = follow(source, "type"_xa, "complexType"_xa)) {
        // The type is still open further up, so this element would contain itself without end.
        // False makes readElementDeclaration return null, and readModelGroup leaves the element
        // out.
        if (isBeingRead(*type))
            return false;
        readComplexType(*type, element);
        element.definingNode = type;
        return true;
    }
    if (xqElementImpl* global = follow(source, "ref"_xa, "element"_xa)) {
        if (isBeingRead(*global))
            return false;
        const bool isRead = static_cast<bool>(readElementDeclaration(*global, &element));
        noteElementRead(*global);
        if (isRead) {
            element.definingNode = global;
            element.isQualified = true;
            return true;
        }
    }
    // Reached when no type or global could be used. A "ref" to the XHTML body becomes a string
    // element, even without a schema for it. Anything else gets an unknown type but still has its
    // place in the content.
    const auto [prefix, localName] = SplitQName(GetSchemaAttribute(source, "ref"_xa));
    const xqAtom xhtml = InternAtom(xhtmlNamespace);
    const bool isRichText
        = localName == "body"_xa && composition_.resolvePrefix(prefix, source) == xhtml;
    if (isRichText) {
        element.targetNamespace.uri = xhtml;
        element.setName(localName);
    }
    element.dataType
        = makeRef<xqASPrimitiveTypeImpl>(isRichText ? xqASTypeCode::string : xqASTypeCode::unknown);
    return true;
}

xqASNode XSDReader::readNotation(const xqElementImpl& source)
{
    const auto notation = create<xqASNotationDeclarationImpl>(source);
    notation->name = GetSchemaAttribute(source, "name"_xa);
    notation->publicId = GetSchemaAttribute(source, "public"_xa);
    notation->systemId = GetSchemaAttribute(source, "system"_xa);
    return notation;
}

xqASIdentityConstraint XSDReader::readIdentityConstraint(const xqElementImpl& source)
{
    using Kind = xqASIdentityConstraintImpl::ConstraintKind;
    const auto constraint = create<xqASIdentityConstraintImpl>(source);
    // Charges the constraint by its size in atoms. The answer isn't used, so this one is read in
    // any case.
    takeSteps(sizeof *constraint / sizeof(xqAtom));
    constraint->targetNamespace = GetTargetNamespace(source);
    constraint->name = source.getAttribute("name"_xa);
    if (source.getLocalName() == "key"_xa) {
        constraint->constraintKind = Kind::key;
    } else if (source.getLocalName() == "keyref"_xa) {
        constraint->constraintKind = Kind::keyref;
        constraint->refer = GetSchemaAttribute(source, "refer"_xa);
    }
    // A later selector replaces an earlier one, while fields add up in document order, by which a
    // keyref's fields are paired with the key's.
    for (const xqElement& child : childrenOf(source)) {
        if (child->getLocalName() == "selector"_xa)
            constraint->selector = GetSchemaAttribute(*child, "xpath"_xa);
        else if (child->getLocalName() == "field"_xa)
            constraint->fields.emplace_back(GetSchemaAttribute(*child, "xpath"_xa));
    }
    return constraint;
}
