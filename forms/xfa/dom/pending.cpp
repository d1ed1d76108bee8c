#include "forms/xfa/dom/enum_values.h"
#include "forms/xfa/dom/node.h"
#include "forms/xfa/dom/tags.h"

// No document has an XFA form yet, so every handle is empty.

bool XFANode::isKindOf(std::uint32_t) const
{
    return false;
}
bool XFANode::hasModel() const
{
    return false;
}
XFANode XFANode::getParent() const
{
    return {};
}
std::vector<XFANode> XFANode::getNodes() const
{
    return {};
}
xqString XFANode::getName() const
{
    return {};
}
XFATag XFANode::getTag() const
{
    return 0;
}
XFANode XFANode::peekElement(XFATag, int, bool) const
{
    return {};
}
XFANode XFANode::getElement(XFATag, bool)
{
    return {};
}
XFANode XFANode::getOneOfChild(bool)
{
    return {};
}
bool XFANode::isPropertySpecified(XFATag) const
{
    return false;
}
xqString XFANode::getAttribute(XFATag) const
{
    return {};
}
bool XFANode::hasAttribute(XFATag) const
{
    return false;
}
void XFANode::setAttribute(XFATag, const xqString&) { }
XFAEnumValue XFANode::getEnum(XFATag) const
{
    return 0;
}
xqLocaleFallbackList XFANode::resolveLocale() const
{
    return {};
}
XFAEnumValue XFANode::getEffectiveAccess() const
{
    return XFAAccess::open;
}
XFANode XFANode::createNode(XFATag) const
{
    return {};
}
void XFANode::setOneOfChild(const XFANode&) { }
xqString XFANode::getText() const
{
    return {};
}
CPDField* XFANode::getBoundField() const
{
    return nullptr;
}
void XFANode::setBoundField(CPDField*) { }
Fixed XFANode::getMeasurement(XFATag) const
{
    return 0;
}
std::vector<XFATag> XFANode::getAllowedAttributes() const
{
    return {};
}
xqString GetXFATagString(XFATag)
{
    return {};
}
XFAEnumValue XFANode::getEffectivePresence() const
{
    return 0;
}
xqString GetXFANodeSOMExpression(const XFANode&)
{
    return {};
}
