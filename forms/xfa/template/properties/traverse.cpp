/*
 * Lets the operation of a traverse serve as its name, unless the flag v27Scripting asks for the
 * ordinary name. Since the name then depends on an attribute, setAttribute reports a changed name
 * whenever the operation is set.
 */
#include "forms/xfa/template/properties/traverse.h"

#include "forms/xfa/dom/model/app_model.h"

xqAtom XFATraverseImpl::getName()
{
    return hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting)
        ? XFAProtoableNodeImpl::getName()
        : getTreeName();
}

void XFATraverseImpl::setName(xqAtom name)
{
    if (getAppModel() && getAppModel()->findModel(XFATag::template_)
        && !hasCompatibilityFlag(XFACompatibilityFlag::v27Scripting))
        setTreeName(name);
    else
        XFAProtoableNodeImpl::setName(name);
}

xqAtom XFATraverseImpl::getTreeName()
{
    // The proto is asked before the element itself, so its operation decides where both have one.
    for (XFANodeImpl* node : {getProto(), static_cast<XFAProtoableNodeImpl*>(this)})
        if (const xqAttrImpl* operation
            = node ? node->getXMLAttributeNode("operation"_xa) : nullptr)
            return operation->getValueAtom();
    return "next"_xa;
}

void XFATraverseImpl::setAttribute(const XFAAttribute& value, XFATag tag)
{
    const XFANode held(this);
    XFAProtoableNodeImpl::setAttribute(value, tag);
    if (tag == XFATag::operation)
        nameChanged();
}
