/*
 * Resolves the references of "setProperty" and "bindItems" elements against the data and writes
 * what they find into the form. ApplyConnectionBindings walks a container's elements; a
 * "setProperty" takes the first node that its reference names and hands the value to setTarget,
 * which SetPropertyByPath shares. They differ when nothing can be set: the elements pass over
 * that, while SetPropertyByPath throws.
 */
#include "forms/xfa/form/merge/property_bindings.h"

#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/bound_items.h"
#include "forms/xfa/template/content/content.h"

namespace {

struct Target {
    XFANode node;
    xqString property; // empty for the node's text
};

Target resolveFirst(XFANodeImpl& container, const xqString& expression)
{
    // Only the first result counts, even when the expression names several nodes.
    const std::vector<SOMResult> found = SOMResolver().resolveExpression(container, expression);
    if (found.empty())
        return {};
    return {castObject<XFANodeImpl>(found.front().node.get()), found.front().propertyName};
}

// A message of "validate" is made where it is missing.
Target resolvePropertyTarget(XFANodeImpl& container, const xqString& expression)
{
    const Target target = resolveFirst(container, expression);
    // In "validate.message.nullTest" the last dot is at 16, so "validate.message" is looked up and
    // a text named "nullTest" is made in it. Without a dot, or with the last one at the start or
    // end, there is nothing to split.
    const std::size_t dot = expression.view().rfind('.');
    if (target.node || dot == 0 || dot == std::string_view::npos || dot + 1 == expression.length())
        return target;
    const XFANode message = resolveFirst(container, expression.substring(0, dot)).node;
    if (!message || message->getTag() != XFATag::message || !container.isAncestorOf(*message)
        || message->getParent()->getTag() != XFATag::validate)
        return {};
    // The property stays empty, so that setTarget writes the value as the text of the new node.
    return {message->requireModel().createNode(
        XFATag::text, message.get(), InternAtom(expression.substring(dot + 1)), ""_xa, true)};
}

bool setTarget(XFANodeImpl& container, const xqString& expression, const xqString& value)
{
    const auto [node, property] = resolvePropertyTarget(container, expression);
    if (!node || (node != &container && !container.isAncestorOf(*node)))
        return false;
    // A named property goes first. Otherwise the kind of node decides how its text is set, and one
    // that can't hold text gives false with nothing written.
    if (!property.isEmpty())
        node->setScriptProperty(property, value);
    else if (auto* content = castObject<XFAContentImpl>(node.get()))
        content->setFromText(value);
    else if (auto* text = castObject<XFATextNodeImpl>(node.get()))
        text->setValue(value);
    else if (node->getChildRelation(XFATag::hashText))
        SetXFANodeText(*node, value);
    else
        return false;
    return true;
}

void applySetProperty(XFAFormModelImpl& form, XFANodeImpl& element, XFANodeImpl& container)
{
    const xqString reference = element.getText(XFATag::ref),
                   target = element.getText(XFATag::target);
    const bool isOfConnection = !element.getText(XFATag::connection).isEmpty();
    // An element of a connection starts at the record in scope, any other at the container's own
    // data. Without either, both start at the data model.
    XFANodeImpl* base
        = isOfConnection ? form.merge().findScopeRecord(container) : GetXFABoundData(&container);
    if (!base)
        base = form.getDataModel();
    if (reference.isEmpty() || target.isEmpty() || !base)
        return;
    const std::vector<XFANode> found = isOfConnection
        ? ResolveBindingData(*base, reference)
        : ResolveAtContainer(container, *base, reference);
    // A reference that finds nothing, or a group first, leaves the target as it was.
    auto* value = found.empty() ? nullptr : castObject<XFADataValueImpl>(found.front().get());
    try {
        if (value)
            setTarget(container, target, value->getValue());
    } catch (xqExFull& error) {
        // Data that the property can't hold mustn't keep the form from opening.
        error.severity = xfaWarning;
        form.addError(error);
    }
}

}

XFANodeImpl* FindXFADataAround(XFANodeImpl* node)
{
    // The nearest node with a binding ends the search, the starting node included. Its encrypted
    // binding counts where it has no bound data.
    for (; node; node = node->getParent())
        if (const XFADataBinding* binding = XFADataBinding::of(node);
            binding && binding->hasBinding())
            return binding->getBoundData() ? binding->getBoundData()
                                           : binding->getEncryptedBinding();
    return nullptr;
}

std::vector<XFANode> ResolveAtContainer(
    XFANodeImpl& container, XFANodeImpl& base, const xqString& reference)
{
    // The base goes first, and the data around the container's parent are asked only when it
    // yields nothing.
    std::vector<XFANode> found = ResolveBindingData(base, reference);
    // A parent that the container's data have lacks what is named, and those further out don't
    // count.
    if (found.empty() && !(GetXFABoundData(&container) && reference.view().starts_with("$.parent")))
        if (XFANodeImpl* around = FindXFADataAround(container.getParent()))
            found = ResolveBindingData(*around, reference);
    return found;
}

void SetPropertyByPath(XFANodeImpl& container, const xqString& target, const xqString& value)
{
    if (!setTarget(container, target, value))
        ThrowXFAError(XFAError::propertyNotSettable, {container.getName().view(), target});
}

void ApplyConnectionBindings(XFANodeImpl& container, const xqString& connection, XFADepth depth)
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(&container);
    // A draw has no children of its own.
    XFANodeImpl* holder
        = container.getTag() == XFATag::draw ? GetXFATemplateNode(container) : &container;
    if (!form || !holder)
        return;
    // For a draw the elements come from its template node, but they are applied to the draw
    // itself. The copy of the list keeps the walk steady while properties are set.
    for (const XFANode& child : holder->children().snapshot()) {
        const XFATag tag = child->getTag();
        if (child->isContainer() && depth == XFADepth::deep)
            ApplyConnectionBindings(*child, connection, depth);
        else if (tag == XFATag::setProperty
            && child->getText(XFATag::connection).view() == connection.view())
            applySetProperty(*form, *child, container);
        else if (auto* field = castObject<XFAFormFieldImpl>(&container);
                 field && tag == XFATag::bindItems)
            ApplyBindItems(*field, *child, connection);
    }
}
