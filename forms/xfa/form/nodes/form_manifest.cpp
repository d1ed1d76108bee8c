/*
 * Finds the fields and exclusion groups that a manifest covers and runs their validation,
 * calculation or initialization. Under "signature" its references lead to template nodes, which
 * the action keeps, inverts or ignores, and from there to the nodes made of them in a form; under
 * "signData" they lead to data and from there to the form nodes. The targets are collected first
 * and held by reference, so scripts may change the form while the list is worked through.
 */
#include "forms/xfa/form/nodes/form_manifest.h"

#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/model/template_model.h"

#include <unordered_set>

namespace {

// A group stands for its fields.
void expandTarget(XFANodeImpl& node, std::vector<XFANodeImpl*>& found)
{
    // The search ends at a field or an exclusion group, so the members of a group are not listed
    // beside it.
    if (node.getTag() == XFATag::field || node.getTag() == XFATag::exclGroup)
        found.push_back(&node);
    else
        for (XFANodeImpl* child : node.children())
            expandTarget(*child, found);
}

}

void RequireIncludingManifest(XFANodeImpl& manifest)
{
    if (manifest.getEnum<XFAManifestAction>(XFATag::action) != XFAManifestAction::include)
        ThrowXFAError(XFAError::notApplicable,
            {xqString("action=\"").append(manifest.getText(XFATag::action)).appendChar('"'),
                "manifest"});
}

std::vector<XFANodeImpl*> XFAFormManifestImpl::findTemplateNodes()
{
    const auto action = getEnum<XFAManifestAction>(XFATag::action);
    std::vector<XFANodeImpl*> named;
    // With "all" the references are not even resolved.
    if (action != XFAManifestAction::all)
        for (const XFATree& target : resolveAll()->snapshot())
            if (auto* node = castObject<XFANodeImpl>(target.get());
                XFANodeImpl* design = node ? GetXFATemplateNode(*node) : nullptr)
                expandTarget(*design, named);
    if (action == XFAManifestAction::include)
        return named;

    std::vector<XFANodeImpl*> all;
    if (XFATemplateModelImpl* design = GetXFATemplateModel(getAppModel()))
        expandTarget(*design, all);
    // If the template has the fields a, b and s and the reference names the row with a, "exclude"
    // leaves b and s. With "all" this set is empty and nothing is erased.
    const std::unordered_set excluded(named.begin(), named.end());
    std::erase_if(all, [&](XFANodeImpl* node) { return excluded.contains(node); });
    return all;
}

std::vector<XFAContainer> XFAFormManifestImpl::findTargets()
{
    std::vector<XFAContainer> targets;
    if (!getParent())
        return targets;
    if (getParent()->getTag() == XFATag::signData) {
        RequireIncludingManifest(*this);
        for (const XFATree& data : resolveAll()->snapshot())
            for (const XFATree& node :
                XFAFormModelImpl::getFormNodes(castObject<XFANodeImpl>(data.get()))->snapshot())
                targets.emplace_back(static_cast<XFAContainerImpl*>(node.get()));
        return targets;
    }
    if (getParent()->getTag() != XFATag::signature)
        ThrowEngineError(XFAError::invalidManifestAction);
    // One template field has a user for each row that repeats it. Users outside a form model are
    // passed over, and the first null ends the list.
    for (XFANodeImpl* node : findTemplateNodes())
        for (std::size_t i = 0;
             XFANodeImpl* user = static_cast<XFAContainerImpl*>(node)->getUser(i); ++i)
            if (XFAFormModelImpl::of(user))
                targets.emplace_back(static_cast<XFAContainerImpl*>(user));
    return targets;
}

bool XFAFormManifestImpl::execValidate()
{
    bool isValid = true;
    // The operator does not stop at the first failure, so each target is validated and can report
    // its own.
    for (const XFAContainer& target : findTargets())
        isValid &= target->validate();
    return isValid;
}

void XFAFormManifestImpl::execCalculate()
{
    for (const XFAContainer& target : findTargets())
        target->execEvent("calculate"_xq);
}

void XFAFormManifestImpl::execInitialize()
{
    for (const XFAContainer& target : findTargets())
        target->execEvent("initialize"_xq);
}
