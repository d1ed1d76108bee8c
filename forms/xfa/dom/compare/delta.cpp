/*
 * Finds how a form's nodes differ from their saved counterparts and puts saved values back.
 * collectDeltas walks two trees side by side and appends a delta for an attribute that the saved
 * node has, or for a child that it can't descend into. A delta made from an expression looks up
 * both sides itself. On restore it collects the deltas beneath its node and restores those, while
 * a collected delta sets one attribute, or replaces or appends one node.
 */
#include "forms/xfa/dom/compare/delta.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/schema/schema.h"
#include "forms/xfa/dom/script/script_class.h"
#include "forms/xfa/dom/som/resolver.h"
#include "forms/xfa/dom/tree/occurrences.h"

namespace {

// An ambiguous expression counts as one that finds nothing: two results give nullopt just as none
// do.
std::optional<SOMResult> resolveOne(XFANodeImpl& start, const xqString& expression)
{
    std::vector<SOMResult> found = SOMResolver().resolveExpression(start, expression);
    return found.size() == 1 ? std::optional(std::move(found.front())) : std::nullopt;
}

// An error becomes null, which restore() takes to mean that nothing was saved.
xqObjRef valueOf(const XFAScriptValue& value)
{
    if (value.getKind() == XFAScriptValue::Kind::object)
        return castObject<XFANodeImpl>(value.getObject());
    return value.isError() ? nullptr : XFAStringImpl::fromText(value.getString());
}

}

XFADeltaImpl::XFADeltaImpl(XFANodeImpl* parent, XFANodeImpl* savedParent, xqObjRef currentValue,
    xqObjRef savedValue, const xqString& propertyName)
    : XFAObjectImpl("delta"_xa)
    , parent_(parent)
    , savedParent_(savedParent)
    , currentValue_(std::move(currentValue))
    , savedValue_(std::move(savedValue))
    , propertyName_(propertyName)
{
}

XFADeltaImpl::XFADeltaImpl(
    XFANodeImpl& parent, XFANodeImpl* savedParent, const xqString& expression)
    : XFAObjectImpl("delta"_xa)
    , isResolved_(true)
{
    if (const auto current = resolveOne(parent, expression)) {
        parent_ = castObject<XFANodeImpl>(current->node.get());
        if (parent_)
            propertyName_ = current->propertyName;
        // The index is written only when it isn't 0: a property "item" stays "item" at index 0 and
        // becomes "item[2]" at index 2.
        if (parent_ && current->index != 0)
            propertyName_.appendChar('[')
                .append(xqString().assignUnsignedLong(current->index))
                .appendChar(']');
        currentValue_ = valueOf(current->value);
    }
    // The expression is tried only from a saved node of the same class. Otherwise savedValue_
    // stays null, so restore() does nothing and getSavedValue() answers with the current value.
    if (!savedParent || savedParent->getClassName() != parent.getClassName())
        return;
    if (const auto saved = resolveOne(*savedParent, expression)) {
        savedParent_ = castObject<XFANodeImpl>(saved->node.get());
        savedValue_ = valueOf(saved->value);
    }
}

const xqString& XFADeltaImpl::getTarget()
{
    // For a node, the expression relative to parent_ is worked out on the first call and kept in
    // propertyName_, so later calls give the same text even if the node has moved.
    if (auto* node = castObject<XFANodeImpl>(currentValue_.get()); node && propertyName_.isEmpty())
        propertyName_ = node->getSOMExpression(parent_.get());
    return propertyName_;
}

xqString XFADeltaImpl::getValueText(xqObjImpl* value)
{
    auto* node = castObject<XFANodeImpl>(value);
    if (!node)
        return GetXFAObjectString(value);
    // A text node gives its bare value, but only within an app model and without the v32Scripting
    // flag. Other nodes, and text nodes that fail this test, are written out as XML.
    if (auto* text = castObject<XFATextNodeImpl>(node); text && node->getAppModel()
        && !node->hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting))
        return text->getValue();
    xqMemoryStreamFile stream;
    node->saveXML(stream);
    return stream.getText();
}

void XFADeltaImpl::restore()
{
    if (isRestored_ || !savedValue_)
        return;
    // What isn't an attribute is cast to a node unchecked, so a saved value must be one or the
    // other. If both sides are the same object, there is nothing to replace.
    if (auto* attribute = castObject<XFAAttributeImpl>(savedValue_.get()))
        restoreAttribute(attribute);
    else if (savedValue_ != currentValue_)
        restoreNode(static_cast<XFANodeImpl&>(*savedValue_));
    // Set last, so a restore that raises can be tried again.
    isRestored_ = true;
}

void XFADeltaImpl::restoreAttribute(const XFAAttribute& saved)
{
    // The name must be that of a known attribute; with another name, or without a parent, the form
    // stays as it is.
    const auto tag = LookupXFATagByText(propertyName_, XFANameKind::attribute);
    if (!parent_ || !tag)
        return;
    // Both may stand in one XML document, where an id is there once.
    if (savedParent_ && savedParent_ != parent_ && savedParent_->isPropertySpecified(XFATag::id))
        savedParent_->setAttribute(nullptr, XFATag::id);
    // The delta holds the saved value itself, so it outlasts the clearing of the saved node's id
    // above, which happens whichever attribute is restored.
    if (tag == XFATag::id)
        parent_->replaceID(saved->toString());
    else
        parent_->setAttribute(saved, *tag);
}

void XFADeltaImpl::restoreNode(XFANodeImpl& saved)
{
    auto* current = castObject<XFANodeImpl>(currentValue_.get());
    // Deltas from collectDeltas have isResolved_ unset, so restoring them here replaces or appends
    // nodes and doesn't collect again. If class or name differ, the list stays empty and nothing
    // is restored.
    if (current && isResolved_) {
        const auto deltas = makeRef<XFAListImpl>();
        current->collectDeltas(saved, deltas.get());
        for (std::size_t i = 0; i < deltas->getLength(); ++i)
            static_cast<XFADeltaImpl*>(deltas->getItem(i))->restore();
    } else if (current)
        current->replaceWith(saved);
    else if (parent_)
        parent_->appendChild(saved);
}

const XFAScriptClass& XFADeltaImpl::scriptClass()
{
    using namespace XFAScript;
    constexpr XFASince since{25, 9};
    static const XFAScriptClass deltaClass{"delta", &XFAObjectImpl::scriptClass(),
        {
            property<&XFADeltaImpl::getParent>("parent", since),
            property<&XFADeltaImpl::getTarget>("target", since),
            property<&XFADeltaImpl::getSavedValue>("savedValue", since),
            property<&XFADeltaImpl::getCurrentValue>("currentValue", since),
        },
        {method<&XFADeltaImpl::restore>("restore", since)}};
    return deltaClass;
}

// The delta takes the parents of both nodes and leaves isResolved_ unset, so its restore replaces
// the whole current node.
void AppendWholeNodeDelta(
    XFANodeImpl& current, XFANodeImpl& saved, XFAListImpl* deltas, const xqString& propertyName)
{
    if (deltas && current.getClassName() == saved.getClassName())
        deltas->append(makeRef<XFADeltaImpl>(
            current.getParent(), saved.getParent(), &current, &saved, propertyName)
                           .get());
}

// The list may be null: the walk then records nothing but still copies the locale of each matching
// node.
void XFANodeImpl::collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas)
{
    if (getClassName() != saved.getClassName() || getName() != saved.getName())
        return;
    const auto append = [&](xqObjRef currentValue, xqObjRef savedValue, const xqString& name) {
        if (deltas)
            deltas->append(
                makeRef<XFADeltaImpl>(this, &saved, currentValue, savedValue, name).get());
    };

    // The name needs no delta, being equal by the check above, and the locale is set directly
    // below.
    if (deltas)
        for (const XFAAttributeInfo& attribute : getNodeSchema().attributes())
            if (attribute.tag != XFATag::name && attribute.tag != XFATag::locale)
                if (const XFAAttribute value = saved.peekAttribute(attribute.tag))
                    append(getAttribute(attribute.tag), value, getTagName(attribute.tag));
    // Values are read by it, so it can't wait for a restore.
    if (const XFAAttribute locale = getNodeSchema().findAttribute(XFATag::locale)
            ? saved.peekAttribute(XFATag::locale)
            : nullptr)
        setAttribute(locale, XFATag::locale);

    if (!saved.hasChildren())
        return;
    XFAOccurrences matches(children());
    for (const XFANode& child : saved.children().snapshot()) {
        const auto [occurrence, partner] = matches.next(*child);
        const XFAChildReln* relation = getChildRelation(child->getTag());
        if (!relation)
            continue;
        const XFAPropertyType type = relation->getPropertyType();
        XFANode current = static_cast<XFANodeImpl*>(partner);
        // For oneOf, the current choice is taken whatever its tag. For an element, the occurrence
        // must be below the maximum: with a maximum of 1, occurrence 0 is looked up, while
        // occurrence 1 gives null and adds no delta.
        if (type == XFAPropertyType::oneOf)
            current = getOneOfChild();
        else if (type == XFAPropertyType::element)
            current
                = occurrence < relation->max ? getElement(child->getTag(), occurrence) : nullptr;

        // Only nodes of one tag are compared further. A different or absent choice of a oneOf is
        // recorded whole, as is a saved child without a partner unless it is a container; a null
        // current value makes restoreNode append the saved node.
        if (current && current->getTag() == child->getTag())
            current->collectDeltas(*child, deltas);
        else if (type == XFAPropertyType::oneOf
            || (type == XFAPropertyType::child && !child->isContainer()))
            append(current, child, {});
    }
}
