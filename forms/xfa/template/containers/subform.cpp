/*
 * Ties repeating containers to scripts: two static tables hold their fixed properties, and a
 * lookup at run time answers the names that depend on the children. Both tables take the instance
 * rows from the same helpers, which call virtual methods, so a class that has real instances only
 * overrides those. The lookup and the listing of dynamic names share one test for what repeats.
 */
#include "forms/xfa/template/containers/subform.h"

#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/template/containers/shortcuts.h"

namespace {

void assignInstanceIndex(XFARepeatableImpl& instance, const XFAScriptValue& index)
{
    // Assigning null leaves the instance where it is, rather than moving it to whatever null is as
    // an integer.
    if (!index.isNull())
        instance.setInstanceIndex(index.getInteger());
}

XFAScriptPropertyRecord instanceManagerRow()
{
    return XFAScript::property<&XFARepeatableImpl::getInstanceManager>("instanceManager", {21, 9});
}

XFAScriptPropertyRecord instanceIndexRow()
{
    return XFAScript::ofKind(XFAScriptValue::Kind::integer,
        XFAScript::property<&XFARepeatableImpl::getInstanceIndex, assignInstanceIndex>(
            "instanceIndex", {25, 9}));
}

XFATreeList getInvalidObjects(XFASubformImpl& subform)
{
    const auto list = makeRef<XFATreeListImpl>();
    subform.collectInvalidContainers(*list);
    return list;
}

}

XFARepeatableImpl* AsXFARepeatable(XFANodeImpl* node)
{
    // XFARepeatableImpl has no class id of its own to ask for, so its two subclasses are tested. A
    // further subclass must be added here, or it gets null.
    const bool repeats = node
        && (node->isKindOf(XFASubformImpl::classId) || node->isKindOf(XFASubformSetImpl::classId));
    return repeats ? static_cast<XFARepeatableImpl*>(node) : nullptr;
}

std::optional<XFADynamicProperty> XFARepeatableImpl::getDynamicProperty(
    xqAtom name, XFABy by, bool specifiedOnly)
{
    const xqAtom childName
        = name.view().starts_with('_') ? FindAtom(name.view().substr(1)) : xqAtom();
    // "_Row" looks for a child "Row". A name without the underscore, or a child that is missing or
    // doesn't repeat, is left to the base class.
    if (childName.isEmpty() || !AsXFARepeatable(getChildByName(childName)))
        return XFAContainerImpl::getDynamicProperty(name, by, specifiedOnly);
    return XFADynamicProperty{
        .get = [](XFAObjectImpl& object, xqAtom) -> std::optional<XFAScriptValue> {
            return static_cast<XFARepeatableImpl&>(object).getInstanceManager();
        },
        .since = {21},
    };
}

void XFARepeatableImpl::listDynamicProperties(std::vector<xqString>& names, DynamicNames which)
{
    XFAContainerImpl::listDynamicProperties(names, which);
    if (which == DynamicNames::children)
        for (XFANodeImpl* child : children())
            if (AsXFARepeatable(child))
                names.push_back(ConcatStrings("_"_xq, child->getName().view()));
}

const XFAScriptClass& XFASubformImpl::scriptClass()
{
    using namespace XFAScript;
    using namespace XFAShortcuts;
    // Made at the first call and then shared. The 9 replaces the default 63 as the availability of
    // the validation message.
    static const XFAScriptClass subformClass{"subform", &XFAContainerImpl::scriptClass(),
        withSharedProperties(
            {
                property<getMessage<XFATag::scriptTest>, setMessage<XFATag::scriptTest>>(
                    "message", {21, 0, 22}),
                instanceManagerRow(),
                instanceIndexRow(),
            },
            9),
        withSharedMethods({method<getInvalidObjects>("getInvalidObjects", {29})})};
    return subformClass;
}

XFASubformSetImpl::XFASubformSetImpl(const XFANodeInit& init)
    : XFARepeatableImpl(init)
{
    setTransparent(true);
}

const XFAScriptClass& XFASubformSetImpl::scriptClass()
{
    static const XFAScriptClass setClass{
        "subformSet", &XFAContainerImpl::scriptClass(), {instanceManagerRow(), instanceIndexRow()}};
    return setClass;
}
