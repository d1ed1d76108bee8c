/*
 * Turns the XML of a configuration packet into nodes, going down from element to element. What the
 * schema doesn't know becomes a generic key or value, a value that can't be read is replaced by
 * its default, and passwords are taken out of the XML. An element that fails is logged and left
 * without a node while its siblings go on loading. Locks are applied after the children are
 * loaded, and they pass from parent to child.
 */
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/schema/schema.h"

namespace {

// The prefix of the attribute doesn't matter, but the value must be exactly "1"; "true" does not
// lock.
bool asksForLock(const xqElementImpl& element)
{
    return std::ranges::any_of(element.getAttributes(), [](const xqAttr& attribute) {
        return attribute->getLocalName() == "lock"_xa && attribute->getValueAtom() == "1"_xa;
    });
}

// Turns the general agent element into one that is named after the viewer itself. A prefix is
// kept, so "c:agent" stays in the namespace of "c". This has to happen before the tag is looked
// up, which goes by the element's name.
void renameViewerAgent(xqElementImpl& element)
{
    if (element.getLocalName() != "agent"_xa || element.getAttribute("name"_xa) != "pellumo"_xa)
        return;
    const std::string prefix(element.getPrefix().view());
    element.setNodeName(InternAtom(prefix.empty() ? "pellumo" : prefix + ":pellumo"));
    element.removeAttributeNS(""_xa, "name"_xa);
}

XFATag genericTagOf(const xqNodeImpl& xml)
{
    // An element that is empty or has one text and nothing else is a value. With an element inside
    // it is a key, and so is a text with a comment beside it.
    const xqNodeImpl* child = xml.getFirstChild();
    return !child || (!child->getNextSibling() && child->getNodeType() == XMLNodeType::text)
        ? XFATag::configurationValue
        : XFATag::configurationKey;
}

bool isPassword(const xqNodeImpl& xml)
{
    return xml.getLocalName() == "userPassword"_xa || xml.getLocalName() == "masterPassword"_xa;
}

// Passwords must not be saved with the document that they protect.
void removePasswordsIn(xqNodeImpl& root)
{
    for (xqNode next = &root; next;) {
        // The successor is taken before the node is removed, as a removed node no longer leads on
        // through the tree. The children of a password are skipped, since they go with it.
        const xqNode xml = std::exchange(next, next->getNextInTree(&root, !isPassword(*next)));
        if (isPassword(*xml))
            xml->getParentNode()->removeChild(xml.get());
    }
}

}

void XFAConfigurationModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    XFAModelImpl::loadPacket(packet, creator);
    // The packet is locked when all its children are in place.
    if (asksForLock(packet))
        lock(false);
}

// Null for what is left out.
XFANode XFAConfigurationModelImpl::makeNodeFor(XFANodeImpl& parent, xqNodeImpl& xml)
{
    // This comes before the look at the schema, so a password is removed wherever it stands.
    if (isPassword(xml)) {
        removePasswordsIn(xml);
        return nullptr;
    }
    std::optional<XFATag> tag = getSchema()->getTagForXMLNode(xml);
    // A tag that is known but not allowed below this parent is treated like an unknown one. Only
    // if the parent doesn't take the generic tag either is the element given up, and loadNode logs
    // that.
    if (!tag || !parent.checkChildAllowed(*tag)) {
        tag = genericTagOf(xml);
        if (!parent.checkChildAllowed(*tag))
            ThrowXFAError(XFAError::unknownElement, {xml.getNodeName().view()});
    }
    // The XML is already there, so the new node must not make another element; it is tied to the
    // existing one instead.
    const XFANode node = getSchema()->createNode(*tag, this, &parent, {.makesXMLNode = false});
    node->setXMLNode(&xml);
    return node;
}

void XFAConfigurationModelImpl::repairValue(XFAConfigurationValueImpl& value, xqNodeImpl& text)
{
    try {
        // Reading the value is the test: it throws when the text doesn't fit the type.
        value.getValue();
    } catch (const xqExFull&) {
        // The rejected text is read first because it is overwritten below and the message needs
        // it.
        const xqString rejected = text.getNodeValue();
        // Without a parent there is no default to ask for. The text is then left as it is, and the
        // message names an empty replacement.
        const xqString standard
            = value.getParent() ? value.getDefaultValue()->toString() : xqString::getEmpty();
        if (value.getParent())
            text.setNodeValue(standard);
        addError(MakeXFAError(
            XFAError::valueReplaced, {rejected, value.getName().view(), standard}, xfaWarning));
    }
}

void XFAConfigurationModelImpl::checkAttributes(XFANodeImpl& node, xqElementImpl& element)
{
    // The list is copied because handling an event attribute may change the element's own.
    for (const xqAttr& attribute : std::vector(element.getAttributes())) {
        const xqAtom name = attribute->getLocalName();
        // Generic nodes accept any attribute, so only nodes that the schema knows have their names
        // checked.
        if (handleEventAttribute(*attribute, name, node, false)
            || attribute->isNamespaceDeclaration() || IsGenericConfigurationTag(node.getTag()))
            continue;
        checkAttributeName(node, *attribute);
    }
}

void XFAConfigurationModelImpl::loadNode(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    // Removing passwords can take this very node out of the tree, and the reference keeps it alive
    // until the end.
    const xqNode held(&xml);
    xqElementImpl* element = asElement(&xml);
    if (element && handleScriptElement(parent, *element, false))
        return;
    try {
        if (element && doFixups)
            renameViewerAgent(*element);
        const XFANode node = makeNodeFor(parent, xml);
        if (!node)
            return;
        // Here the node just made is the content of a value. It must be in place before the check,
        // which reads the value through its parent.
        if (auto* value = castObject<XFAConfigurationValueImpl>(&parent))
            repairValue(*value, xml);
        if (element) {
            checkAttributes(*node, *element);
            forEachChildToLoad(
                *node, xml, creator, [&](xqNodeImpl& child) { loadNode(*node, child, creator); });
        }
        // A child takes over the lock of its parent, so one lock on an element covers all that is
        // loaded below it.
        if (parent.isReadOnly() || (element && asksForLock(*element)))
            node->lock();
    } catch (const xqExFull& error) {
        // The failed element stays in the XML even though it has no node, and passwords in it
        // would be saved with the document.
        removePasswordsIn(xml);
        addError(error);
    }
}
