/*
 * Implements copying of attribute, content model and element declarations, and the rules for an
 * element's name and content. Copies share the types and items that they refer to, since only
 * references are copied. An element's contentType has to be set before content is added, because
 * it decides whether content is accepted.
 */
#include "forms/engine/schema/declarations.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/schema/schema_error_ids.h"

// The type object is shared with the original. Qualification, target namespace, use and annotation
// are not carried over, and start at their defaults.
xqASNode xqASAttributeDeclarationImpl::clone(bool) const
{
    const auto copy = makeRef<xqASAttributeDeclarationImpl>(getOwner());
    copy->copyNodeNames(*this);
    copy->name = name;
    copy->dataType = dataType;
    copy->valueConstraint = valueConstraint;
    return copy;
}

xqASNode xqASChildrenImpl::clone(bool deep) const
{
    // The copy constructor brings the items along as shared references, so even a deep copy has
    // its own list but not its own items.
    const auto copy = makeRef<xqASChildrenImpl>(*this);
    if (!deep)
        copy->items.clear();
    return copy;
}

xqASNode xqASElementDeclarationImpl::clone(bool deep) const
{
    const auto copy = makeRef<xqASElementDeclarationImpl>(getOwner());
    copy->copyNodeNames(*this);
    copy->name_ = name_;
    copy->contentType = contentType;
    copy->minOccurs = minOccurs;
    copy->maxOccurs = maxOccurs;
    copy->valueConstraint = valueConstraint;
    copy->dataType = dataType;
    // A shallow copy keeps the contentType but has no content model, so a caller must not infer
    // one from the other. In a deep copy the lists are new, and their entries are still those of
    // the original.
    if (deep) {
        copy->contentModel_ = contentModel_ ? makeRef<xqASChildrenImpl>(*contentModel_) : nullptr;
        copy->attributeDeclarations = attributeDeclarations;
    }
    return copy;
}

void xqASElementDeclarationImpl::setName(xqAtom name)
{
    // Checked before the assignment, so that a refused name leaves the old one in place.
    if (name.isEmpty() || !IsValidXMLName(name, false))
        ThrowEngineMessage(xqMessage(SchemaError::invalidElementName, name));
    name_ = name;
}

bool xqASElementDeclarationImpl::setContentModel(xqASChildren content)
{
    // Empty is also what a new declaration starts with, so contentType must be changed before the
    // first content is offered.
    if (contentType == ContentType::empty)
        return false;
    contentModel_ = std::move(content);
    return true;
}

bool xqASElementDeclarationImpl::addContentItem(xqASNode item)
{
    if (contentType == ContentType::empty)
        return false;
    if (!contentModel_)
        contentModel_ = makeRef<xqASChildrenImpl>(getOwner());
    contentModel_->items.push_back(std::move(item));
    return true;
}

xqASElementDeclarationImpl::ContentType xqASElementDeclarationImpl::computeContentType() const
{
    // Works from the direct items alone and leaves the contentType field as it is. A model that
    // holds just a nested sequence gives otherItems, even if that sequence has elements.
    if (!contentModel_ || contentModel_->items.empty())
        return ContentType::empty;
    return std::ranges::any_of(contentModel_->items,
               [](const xqASNode& item) { return item->getKind() == Kind::elementDeclaration; })
        ? ContentType::elements
        : ContentType::otherItems;
}
