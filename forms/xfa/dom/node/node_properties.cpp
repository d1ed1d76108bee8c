#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

// Up to here, looking at each child is quicker than anything else.
constexpr std::size_t fewChildren = 16;

bool isOneOf(const XFAChildReln* relation)
{
    return relation && relation->getPropertyType() == XFAPropertyType::oneOf;
}

const XFAChildRelnInfo* findFirstOneOf(const XFANodeSchema& schema)
{
    for (const XFAChildRelnInfo& child : schema.children())
        if (isOneOf(&child.relation))
            return &child;
    return nullptr;
}

}

XFANodeImpl* XFANodeImpl::getChildByTag(XFATag tag, std::size_t occurrence)
{
    if (getChildCount() > fewChildren)
        return asNode(getChildByClassName(getTagName(tag), occurrence));
    for (XFANodeImpl* child : children())
        if (child->getTag() == tag && occurrence-- == 0)
            return child;
    return nullptr;
}

XFANodeImpl* XFANodeImpl::readElement(
    XFATag tag, std::size_t occurrence, XFARead read, XFACheck check)
{
    const XFAChildReln* relation = getChildRelation(tag);
    const bool isElement = relation && relation->getPropertyType() == XFAPropertyType::element;
    if (check == XFACheck::no)
        requireModel();
    else if (!isElement)
        ThrowXFAError(XFAError::noSuchProperty, {getClassName().view(), getTagName(tag).view()});
    else if (occurrence >= relation->max)
        ThrowEngineError(EngineError::indexOutOfRange);

    XFANodeImpl* child = getChildByTag(tag, occurrence);
    if (child || read == XFARead::peek)
        return child;
    if (isElement && occurrence > 0) {
        if (occurrence >= relation->max)
            ThrowEngineError(EngineError::indexOutOfRange);
        // Else the new one would not be that occurrence.
        getElement(tag, occurrence - 1);
    }
    return createDefaultChild(tag, occurrence);
}

XFANodeImpl* XFANodeImpl::createDefaultChild(XFATag tag, std::size_t occurrence)
{
    const DocumentChangeGuard guard(*this);
    const XFANode child = createChildNode(tag, occurrence, Attach::yes);
    if (!child)
        return nullptr;
    if (xml_ && child->xml_) {
        if (xml_->isMarked())
            child->xml_->setMarked(true, true);
        if (xml_->isKeepMark())
            child->xml_->setKeepMark(true, true);
    }
    child->makeDefault();
    return child.get();
}

XFANode XFANodeImpl::createDetachedDefault(XFATag tag, std::size_t occurrence)
{
    const XFANode child = createChildNode(tag, occurrence, Attach::no);
    if (child)
        child->makeDefault();
    return child;
}

XFANode XFANodeImpl::createChildNode(XFATag tag, std::size_t, Attach attach)
{
    if (tag == XFATag::none)
        tag = getDefaultChildTag();
    if (tag == XFATag::none)
        return nullptr;
    return requireModel().createNode(
        tag, attach == Attach::yes ? this : nullptr, ""_xa, ""_xa, false);
}

XFANodeImpl* XFANodeImpl::setElement(XFANodeImpl* node, XFATag tag, std::size_t occurrence)
{
    if (node)
        tag = node->getTag();
    const XFAChildReln* relation = getChildRelation(tag);
    if (!relation || relation->max == XFAChildReln::unbounded)
        ThrowXFAError(
            XFAError::propertyNotSettable, {getClassName().view(), getTagName(tag).view()});
    if (isOneOf(relation))
        ThrowXFAError(XFAError::singlePropertySet, {getTagName(tag).view()});
    if (occurrence >= relation->max)
        ThrowEngineError(EngineError::indexOutOfRange);

    const XFANode current = getChildByTag(tag, occurrence);
    if (node && current == node)
        return nullptr;
    XFANode placed = node;
    if (node) {
        if (node->getParent())
            placed = node->clone(XFADepth::deep);
        if (!current && occurrence > 0)
            getElement(tag, occurrence - 1);
        if (current)
            insertChildImpl(*placed, *current, XFAValidate::no);
        else
            appendChildImpl(*placed, XFAValidate::no);
    }
    if (current && current->getParent() == this)
        current->remove();
    if (placed)
        placed->makeNonDefault();
    makeNonDefault();
    return placed && placed->getParent() == this ? placed.get() : nullptr;
}

XFANodeImpl* XFANodeImpl::findOwnOneOfChild()
{
    if (getChildCount() > fewChildren && !findFirstOneOf(getNodeSchema()))
        return nullptr;
    for (XFANodeImpl* child : children())
        if (isOneOf(getChildRelation(child->getTag())))
            return child;
    return nullptr;
}

XFANodeImpl* XFANodeImpl::readOneOfChild(XFARead read)
{
    XFANodeImpl* child = findOwnOneOfChild();
    if (child || read == XFARead::peek)
        return child;
    const XFATag tag = getDefaultOneOfTag();
    if (tag == XFATag::none)
        return nullptr;
    // An element without a choice answers with its text, which is no one-of child.
    child = getChildByTag(tag, 0);
    return child ? child : createDefaultChild(tag, 0);
}

XFATag XFANodeImpl::getDefaultOneOfTag()
{
    if (getNodeSchema().children().empty())
        return XFATag::none;
    const XFATag preferred = getDefaultChildTag();
    const XFAChildRelnInfo* first = findFirstOneOf(getNodeSchema());
    return !first || isOneOf(getChildRelation(preferred)) ? preferred : first->tag;
}

XFATag XFANodeImpl::getDefaultChildTag()
{
    return isValidElement(XFATag::hashText) ? XFATag::hashText : XFATag::none;
}

XFANodeImpl* XFANodeImpl::setOneOfChild(XFANodeImpl* node)
{
    XFANode placed = node;
    if (node) {
        if (!isOneOf(getChildRelation(node->getTag())))
            ThrowXFAError(XFAError::singlePropertySet, {node->getClassName().view()});
        // What may fail comes before the old child goes.
        if (node->getParent() == this)
            placed = nullptr;
        else if (node->getParent())
            placed = node->clone(XFADepth::deep);
        if (placed) {
            checkPlace(*placed);
            checkChildVersion(placed->getTag(), XFAError::cannotContain);
        }
    }
    for (XFANodeImpl* child = getLastChild(); child; child = child->getPreviousSibling()) {
        if (child != node && isOneOf(getChildRelation(child->getTag()))) {
            child->remove();
            break;
        }
    }
    if (placed) {
        appendChildImpl(*placed, XFAValidate::no);
        placed->makeNonDefault();
    }
    makeNonDefault();
    return placed && placed->getParent() == this ? placed.get() : nullptr;
}

bool XFANodeImpl::isValidElement(XFATag tag, XFAReport report)
{
    XFAModelImpl* model = getModel();
    if (!model)
        return false;
    const XFAChildRelnInfo* child = getNodeSchema().findChild(tag);
    if (!child)
        return getTag() == XFATag::xfa
            && (tag == XFATag::dSigData || tag == XFATag::EncryptedData || tag == XFATag::packet);
    if (report == XFAReport::no)
        return model->judgeVersion(child->since, report) != XFAVersionVerdict::fatal;
    CheckChildRelationVersion(*model, *this, *child);
    return true;
}

bool XFANodeImpl::isPropertyTypeSpecified(
    XFATag tag, XFAPropertyType type, XFAInherit, std::size_t occurrence)
{
    if (type == XFAPropertyType::invalid)
        return false;
    if (type == XFAPropertyType::attribute)
        return getXMLAttributeNode(getTagName(tag));
    if (const XFAChildReln* relation = getChildRelation(tag);
        relation && occurrence >= relation->max)
        return false;
    if (type == XFAPropertyType::oneOf) {
        const XFANodeImpl* child = findOwnOneOfChild();
        return occurrence == 0 && child && child->getTag() == tag;
    }
    XFANodeImpl* child = getChildByTag(tag, occurrence);
    return child && !child->isDefault();
}

bool XFANodeImpl::isSpecified(XFATag tag, XFAInherit inherit, std::size_t occurrence)
{
    return isPropertyTypeSpecified(tag, getPropertyType(tag), inherit, occurrence);
}

bool XFANodeImpl::isPropertySpecified(XFATag tag, XFAInherit inherit, std::size_t occurrence)
{
    const XFAPropertyType type = getPropertyType(tag);
    return (type == XFAPropertyType::attribute || type == XFAPropertyType::element)
        && isPropertyTypeSpecified(tag, type, inherit, occurrence);
}

bool XFANodeImpl::isPropertySpecifiedByName(
    const xqString& name, XFAInherit inherit, std::size_t occurrence)
{
    const auto tag = LookupXFATagByText(name);
    return tag && isPropertySpecified(*tag, inherit, occurrence);
}

XFATag XFANodeImpl::requireTag(const xqString& name, std::uint16_t messageId) const
{
    const auto tag = LookupXFATagByText(name);
    if (!tag)
        ThrowXFAError(messageId, {getClassName().view(), name});
    return *tag;
}

xqObjRef XFANodeImpl::readProperty(XFATag tag, std::size_t occurrence, XFARead read)
{
    switch (getPropertyType(tag)) {
    case XFAPropertyType::attribute:
        return readAttribute(tag, read, XFACheck::yes);
    case XFAPropertyType::element:
        return readElement(tag, occurrence, read, XFACheck::yes);
    case XFAPropertyType::oneOf:
        ThrowXFAError(XFAError::singlePropertyRead, {getTagName(tag).view()});
    default:
        if (read != XFARead::peek)
            ThrowXFAError(
                XFAError::noSuchProperty, {getClassName().view(), getTagName(tag).view()});
        return nullptr;
    }
}

xqObjRef XFANodeImpl::getProperty(XFATag tag, std::size_t occurrence)
{
    return readProperty(tag, occurrence, XFARead::get);
}

xqObjRef XFANodeImpl::peekProperty(XFATag tag, std::size_t occurrence)
{
    return readProperty(tag, occurrence, XFARead::peek);
}

xqObjRef XFANodeImpl::getPropertyByName(const xqString& name, std::size_t occurrence)
{
    return getProperty(requireTag(name, XFAError::noSuchProperty), occurrence);
}

void XFANodeImpl::setProperty(xqObjImpl* value, XFATag tag)
{
    if (auto* node = castObject<XFANodeImpl>(value))
        setElement(node, tag);
    else if (auto* attribute = castObject<XFAAttributeImpl>(value))
        setAttribute(attribute, tag);
    else if (!value && isValidAttribute(tag))
        setAttribute(nullptr, tag);
    else if (!value && isValidElement(tag))
        setElement(nullptr, tag);
}

void XFANodeImpl::setPropertyByName(xqObjImpl* value, const xqString& name)
{
    setProperty(value, requireTag(name, XFAError::propertyNotSettable));
}

XFANodeImpl::Members XFANodeImpl::getPropertiesAndChildren()
{
    Members members;
    for (XFANodeImpl* child : children()) {
        const XFAPropertyType type = getPropertyType(child->getTag());
        if (type == XFAPropertyType::element)
            members.properties.emplace_back(child);
        else if (type == XFAPropertyType::child)
            members.children.emplace_back(child);
    }
    return members;
}

XFANodeImpl::Members XFANodeImpl::collectProperties(WithDefaults defaults)
{
    Members members = XFANodeImpl::getPropertiesAndChildren();
    members.properties.clear();
    for (const XFAChildRelnInfo& child : getNodeSchema().children()) {
        if (child.relation.getPropertyType() != XFAPropertyType::element)
            continue;
        for (std::size_t occurrence = 0; occurrence < child.relation.max; ++occurrence) {
            XFANode property = peekElement(child.tag, occurrence);
            if (!property && defaults.all && !(defaults.firstOnly && occurrence > 0))
                property = createDetachedDefault(child.tag, occurrence);
            if (!property)
                break;
            members.properties.push_back(std::move(property));
        }
    }
    return members;
}

std::vector<XFANode> XFANodeImpl::getPropertyList(WithDefaults defaults)
{
    auto [list, unlimited] = collectProperties(defaults);
    list.insert(list.end(), unlimited.begin(), unlimited.end());
    if (XFANodeImpl* oneOf = peekOneOfChild())
        list.emplace_back(oneOf);
    else if (const XFATag tag = defaults.all ? getDefaultOneOfTag() : XFATag::none;
             tag != XFATag::none)
        list.push_back(requireModel().createNode(tag));
    return list;
}
