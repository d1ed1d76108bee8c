/*
 * Collects the element and attribute declarations of a document type, in whichever order they
 * come, and tells the document which attributes hold identifiers.
 */
#include "forms/engine/xml/dtd.h"

xqDTDElementImpl& xqDTDElementImpl::addParticle(
    xqAtom name, DTDContentType contentType, DTDQuantifier quantifier)
{
    return *particles.emplace_back(new xqDTDElementImpl(name, contentType, quantifier));
}

xqDTDElementImpl& xqDTDSchemaImpl::declareElement(
    xqAtom name, DTDContentType contentType, DTDQuantifier quantifier)
{
    const auto known = byName_.find(name);
    // An element that its attributes brought in early is completed in place, so it keeps its
    // address, its attributes and its position in the list.
    if (known != byName_.end() && known->second.isPending) {
        known->second.isPending = false;
        known->second.element->contentType = contentType;
        known->second.element->quantifier = quantifier;
        return *known->second.element;
    }
    xqDTDElementImpl& element
        = *elements_.emplace_back(new xqDTDElementImpl(name, contentType, quantifier));
    // Has no effect for a name already there: a second declaration is listed, but later attributes
    // still go to the first.
    byName_.emplace(name, Declared{&element, false});
    return element;
}

void xqDTDSchemaImpl::declareAttribute(
    xqAtom elementName, xqAtom attributeName, xqAtom type, xqAtom defaultValue, bool isRequired)
{
    if (!byName_.contains(elementName)) {
        declareElement(elementName, DTDContentType::empty, DTDQuantifier::none);
        // Lets the later declaration fill this element instead of listing another.
        byName_[elementName].isPending = true;
    }
    byName_[elementName].element->attributes.emplace_back(
        new xqDTDAttlistImpl(attributeName, type, defaultValue, isRequired));
    if (type == "ID"_xa)
        document_.setIdAttributeForElement(""_xa, elementName, attributeName);
}

void xqDTDSchemaImpl::setExternalIds(const xqString& systemId, const xqString& publicId)
{
    systemId_ = systemId;
    publicId_ = publicId;
}
