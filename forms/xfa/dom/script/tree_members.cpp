/*
 * Gives scripts the members of a tree: fixed rows for its name, place and searches, and beyond
 * these its named descendants in scope as dynamic properties. The small functions in front adapt
 * overloaded or parameterised members to the single signature that a row needs. A dynamic property
 * is found once to prove that it exists, and again at each read.
 */
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/tree/child_index.h"
#include "forms/xfa/dom/tree/closings.h"
#include "forms/xfa/dom/tree/lists.h"

namespace {

XFAScriptValue getNodes(XFATreeImpl& tree)
{
    return XFAScriptValue::Object{.object = tree.getNodes(), .nodeListMark = true};
}
void renameTree(XFATreeImpl& tree, xqAtom name)
{
    // Must come before setName, which would otherwise carry out a rename that isn't permitted.
    if (!MayXFATreeBeRenamed(tree, name))
        ThrowXFAError(XFAError::noPermission, {"name"});
    tree.setName(name);
}
template <XFABy by> std::size_t getIndex(XFATreeImpl& tree)
{
    return tree.getIndex(by);
}
template <XFABy by> XFATreeList getAll(XFATreeImpl& tree)
{
    return tree.getAll(by);
}
xqString getSOMExpression(XFATreeImpl& tree)
{
    return tree.getSOMExpression();
}
XFATree findNode(XFATreeImpl& tree, const xqString& expression)
{
    return tree.resolveNode(expression);
}
XFATreeList findNodes(XFATreeImpl& tree, const xqString& expression)
{
    return tree.resolveNodes(expression);
}

// The cast is unchecked, so this getter may only be given out for objects that are trees, as
// getDynamicProperty does. A child that has gone since then gives nothing instead of a stale
// pointer.
template <XFABy by> std::optional<XFAScriptValue> getChild(XFAObjectImpl& object, xqAtom name)
{
    if (XFATreeImpl* child = static_cast<XFATreeImpl&>(object).findDescendant(name, by))
        return child;
    return std::nullopt;
}

}

const XFAScriptClass& XFATreeImpl::scriptClass()
{
    using namespace XFAScript;
    // The leading "::" picks the functions above, since within this member the plain names would
    // find the tree's own. The row for "nodes" needs ofKind because its getter returns an
    // XFAScriptValue, from which only the kind "any" could be deduced.
    static const XFAScriptClass treeClass{"tree", &XFAObjectImpl::scriptClass(),
        {
            ofKind(XFAScriptValue::Kind::object, property<::getNodes>("nodes", {10, 9})),
            property<&XFATreeImpl::getName, renameTree>("name", {10, 63}),
            property<&XFATreeImpl::getParent>("parent", {10, 9}),
            property<::getIndex<XFABy::name>>("index", {10, 9}),
            property<::getIndex<XFABy::className>>("classIndex", {10, 9}),
            property<::getAll<XFABy::name>>("all", {10, 9}),
            property<::getAll<XFABy::className>>("classAll", {10, 9}),
            property<::getSOMExpression>("somExpression", {10, 9}),
        },
        {
            method<::findNode>("resolveNode", {10, 63}),
            method<::findNodes>("resolveNodes", {10, 63}),
        }};
    return treeClass;
}

std::optional<XFADynamicProperty> XFATreeImpl::getDynamicProperty(xqAtom name, XFABy by, bool)
{
    if (name.isEmpty() || !findDescendant(name, by))
        return std::nullopt;
    // The getter is a plain function pointer and can't remember how the name was matched, so each
    // way has its own instance. Whether it is writable is settled now, not at the time of a write.
    return XFADynamicProperty{
        .get = by == XFABy::name ? getChild<XFABy::name> : getChild<XFABy::className>,
        .isWritable = !isReadOnly()};
}

void XFATreeImpl::listDynamicProperties(std::vector<xqString>& names, DynamicNames which)
{
    if (which != DynamicNames::children)
        return;
    // Starts from null and ends when nothing follows. Namesakes are listed once for each.
    for (XFATreeImpl* tree = nullptr; (tree = NextWithin(*this, XFAReach::scope, tree));)
        if (!tree->getName().isEmpty())
            names.emplace_back(tree->getName());
}
