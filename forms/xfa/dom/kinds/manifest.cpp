/*
 * Turns the "ref" children of a manifest into the nodes they name and offers this, along with the
 * exec methods, to scripts.
 */
#include "forms/xfa/dom/kinds/manifest.h"

#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

XFAManifestImpl* getItself(XFAManifestImpl& manifest)
{
    return &manifest;
}

}

XFATreeList XFAManifestImpl::resolveRef(std::size_t childIndex)
{
    XFANodeImpl* child = getChildAt(childIndex);
    // The expression is resolved from the manifest's parent, so without a parent there is nothing
    // to start from. The result is then an empty list and not null, which lets resolveAll use it
    // unchecked.
    if (!child || child->getTag() != XFATag::ref || !getParent())
        return makeRef<XFATreeListImpl>();
    return getParent()->resolveNodes(GetXFANodeText(*child));
}

XFATreeList XFAManifestImpl::resolveAll()
{
    const auto all = makeRef<XFATreeListImpl>();
    for (std::size_t i = 0; i < getChildCount(); ++i)
        for (const XFATree& found : resolveRef(i)->snapshot())
            all->append(castObject<XFANodeImpl>(found.get()));
    return all;
}

const XFAScriptClass& XFAManifestImpl::scriptClass()
{
    using namespace XFAScript;
    // The exec methods are bound as virtual members, so a subclass that overrides them is reached
    // through this class too.
    static const XFAScriptClass manifestClass{"manifest", &XFANodeImpl::scriptClass(),
        {property<getItself>("", {21, 9})},
        {
            method<&XFAManifestImpl::resolveAll>("evaluate", {21, 9}),
            method<&XFAManifestImpl::execValidate>("execValidate", {28, 9}),
            method<&XFAManifestImpl::execCalculate>("execCalculate", {28, 9}),
            method<&XFAManifestImpl::execInitialize>("execInitialize", {28, 9}),
        }};
    return manifestClass;
}
