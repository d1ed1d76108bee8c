/*
 * Gives a node its prototype from "use" or "usehref", either by inheriting from a node found
 * locally or by copying an external fragment. New attribute values come in through setAttribute,
 * which puts off following them while the model loads and otherwise does it at once.
 * resolveReference takes the node off the model's list, stops circles and picks the local or the
 * external way. Both ways end in setProto, and a missing or refused target sets isUnresolvable_.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/protos/fragment_context.h"
#include "forms/xfa/dom/protos/protoable_node.h"

namespace {

std::size_t nesting = 0;

// A fragment may refer only to what is copied with it.
bool checkFragmentReferences(const FragmentContext& context, const xqString& reference,
    XFANodeImpl& node, XFANodeImpl& target)
{
    // Each id must lead to the target or to a node below it. One found elsewhere in the model
    // fails like a missing one, and the first failure ends the check.
    for (const xqAtom id : context.referencedIds) {
        const XFANodeImpl* found = target.getModel() ? target.getModel()->getNodeById(id) : nullptr;
        if (!found || (found != &target && !target.isAncestorOf(*found))) {
            context.model->addError(MakeXFAError(XFAError::idOutsideFragment,
                {id.view(), reference, node.getSOMExpression()}, xfaWarning));
            return false;
        }
    }
    return true;
}

}

XFAProtoableNodeImpl::NestingLevel::NestingLevel(XFANodeImpl& node)
{
    // The check comes before the count is raised: when a constructor throws, no destructor runs to
    // lower it again.
    if (nesting >= maxXFADepth)
        ThrowXFAError(XFAError::cannotBePlaced, {node.getName().view()});
    ++nesting;
}

XFAProtoableNodeImpl::NestingLevel::~NestingLevel()
{
    --nesting;
}

void XFAProtoableNodeImpl::setAttribute(const XFAAttribute& value, XFATag tag)
{
    const XFANode held(this);
    const bool isReference = tag == XFATag::use || tag == XFATag::usehref;
    const xqAttr before = isReference ? getXMLAttributeNode(getTagName(tag)) : nullptr;
    const xqAtom referenceBefore = before ? before->getValueAtom() : xqAtom();
    XFANodeImpl::setAttribute(value, tag);
    if (tag == XFATag::name)
        forgetInheritedName();
    if (!isReference)
        return;

    XFAModelImpl& model = requireModel();
    if (value && model.isLoading()) {
        if (tag == XFATag::use)
            model.addUseNode(*this);
    } else if (value) {
        // A reference that throws mustn't stay. The old text, or no attribute if there was none,
        // is put back through the base class and followed again before the error goes on.
        try {
            followReferences();
        } catch (...) {
            XFANodeImpl::setAttribute(
                before ? XFAStringImpl::fromText(referenceBefore) : XFAAttribute(), tag);
            followReferences();
            throw;
        }
    } else if (tag == XFATag::usehref) {
        detachProto();
        clearFragment();
        isExternal_ = false;
        // With "usehref" gone, a "use" beside it counts again; without one this does nothing.
        resolveReference(Reference::use);
    } else if (proto_)
        detachProto();
}

void XFAProtoableNodeImpl::followReferences()
{
    XFAModelImpl& model = requireModel();
    detachProto();
    clearFragment();
    if (getXMLAttributeNode("use"_xa))
        model.addUseNode(*this);
    if (getXMLAttributeNode("usehref"_xa))
        model.addUseHrefNode(*this);
    model.resolveProtos();
}

// A prototype is complete before anybody inherits from it. One whose reference has failed says so
// once.
void XFAProtoableNodeImpl::resolveOwnReference()
{
    if (proto_ || isFragmentApplied_ || isUnresolvable_ || !getAppModel())
        return;
    // The result is true for a reference that isn't empty, even if its target is missing, so "use"
    // gets its turn only when "usehref" is absent or empty.
    if (getXMLAttributeNode("usehref"_xa) && resolveReference(Reference::usehref))
        return;
    if (getXMLAttributeNode("use"_xa) && !getAppModel()->settings.holdsUseBack)
        resolveReference(Reference::use);
}

bool XFAProtoableNodeImpl::resolveReference(Reference which)
{
    // The flag is still set when an outer call for the same node hasn't ended, as when A uses B
    // and B uses A.
    if (isResolving_)
        ThrowXFAError(XFAError::basedOnItself, {getSOMExpression()});
    const xqAttrImpl* attribute
        = getXMLAttributeNode(which == Reference::use ? "use"_xa : "usehref"_xa);
    if (!attribute || attribute->getValueAtom().isEmpty())
        return false;

    const XFANode held(this);
    const xqString reference = attribute->getValueAtom();
    requireModel().removeUseNode(*this);
    if (which == Reference::use && getAppModel() && getAppModel()->settings.holdsUseBack)
        return true;

    isExternal_ = isFragmentApplied_ = isUnresolvable_ = false;
    isResolving_ = true;
    try {
        // In a "usehref", ".#f1" is looked up as "#f1" and ".#som(a.b)" as "som(a.b)"; without
        // ".#" in front it is external.
        if (which == Reference::use)
            followLocalReference(XFATag::use, reference, reference);
        else if (reference.view().starts_with(".#"))
            followLocalReference(XFATag::usehref, reference,
                reference.substring(reference.view().starts_with(".#som(") ? 2 : 1));
        else
            followExternalReference(reference);
    } catch (...) {
        // Left set, the flag would make the next attempt look like a circle.
        isResolving_ = false;
        throw;
    }
    isResolving_ = false;
    return true;
}

void XFAProtoableNodeImpl::reportUnresolved(XFATag attribute, const xqString& reference)
{
    isUnresolvable_ = true;
    logInvalidValueByTag(attribute, reference);
}

void XFAProtoableNodeImpl::followLocalReference(
    XFATag attribute, const xqString& whole, const xqString& reference)
{
    const XFAProtoableNode target = resolveNodeReference(getTag(), getTag(), *this, reference);
    if (!target || !setProto(*target))
        reportUnresolved(attribute, whole);
}

void XFAProtoableNodeImpl::followExternalReference(const xqString& reference)
{
    isExternal_ = true;
    XFAAppModelImpl* appModel = getAppModel();
    if (!appModel)
        ThrowEngineError(EngineError::internal);
    const XFAProtoableNode target = resolveExternalProto(getTag(), getTag(), reference);
    const bool keepsReference = appModel->settings.keepsReferences;
    // The copy stands in the document in its place.
    if (!keepsReference && appModel->settings.fragmentResolver)
        removeXMLAttribute("usehref"_xa);

    // The context has to span both the copying and the check, which reads the ids from it. A copy
    // that refers outside itself is cleared again, but isn't marked as unresolvable.
    FragmentContext context(requireModel());
    if (!target
        || !setProto(*target, XFAProtoMode::copying, {.leftOut = keepsReference, .fragment = true}))
        reportUnresolved(XFATag::usehref, reference);
    else if (!checkFragmentReferences(context, reference, *this, *target))
        clearFragment();
}
