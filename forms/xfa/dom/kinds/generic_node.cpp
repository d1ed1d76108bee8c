/*
 * Provides the node for elements that need no class of their own, plus a variant whose content is
 * text. The little special behaviour there is depends on the element's tag: which attributes refer
 * to other nodes, and where an edge takes its presence from. The text helpers at the end work on
 * any node, and the text variant's script value is built on them.
 */
#include "forms/xfa/dom/kinds/generic_node.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/protos/fragment_context.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

// The attributes of the element that name other nodes.
std::span<const XFATag> targetAttributesOf(XFATag element)
{
    using enum XFATag;
    // Static, because the returned span only points at the array and would otherwise outlive it.
    static constexpr XFATag ofBreak[] = {beforeTarget, afterTarget, bookendLeader, bookendTrailer,
        overflowTarget, overflowLeader, overflowTrailer};
    static constexpr XFATag ofOthers[] = {target, leader, trailer};
    if (element == break_)
        return ofBreak;
    if (element == breakBefore || element == breakAfter || element == overflow)
        return ofOthers;
    return {};
}

}

XFANodeImpl* CreateXFAGenericNode(const XFANodeInit& init)
{
    // Nothing here keeps a reference to the new node, so the caller has to take it over.
    return new XFAGenericNodeImpl(init);
}

XFANodeImpl* CreateXFAGenericText(const XFANodeInit& init)
{
    return new XFAGenericTextImpl(init);
}

XFAGenericNodeImpl::XFAGenericNodeImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
    , classId_(init.classId)
{
}

XFAAttribute XFAGenericNodeImpl::getDefaultAttribute(XFATag tag)
{
    // An edge that is still wholly default, inherited values included, takes the default presence
    // of the border around it. An edge with something set, or outside a border, falls through to
    // the usual default.
    if (tag == XFATag::presence && getTag() == XFATag::edge && isDefault(XFAInherit::yes)
        && getParent() && getParent()->getTag() == XFATag::border)
        return getParent()->getDefaultAttribute(tag);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

bool XFAGenericNodeImpl::isProtoRestricted(XFATag tag)
{
    return tag == XFATag::presence || XFAProtoableNodeImpl::isProtoRestricted(tag);
}

void XFAGenericNodeImpl::prefixReferences(const xqString& prefix, std::vector<xqAtom>* ids)
{
    for (const XFATag tag : targetAttributesOf(getTag())) {
        const XFAAttribute value = peekAttribute(tag);
        // An attribute that has no value is left alone, so the rewriting does not add one.
        if (!value)
            continue;
        // An attribute may name several nodes. Each word is prefixed by itself and the results are
        // joined with one blank, so "a b" stays two references.
        xqString rewritten;
        std::size_t position = 0;
        while (
            const auto word = value->toString().nextToken(xqString::getWhitespaceSet(), position))
            rewritten.append(rewritten.isEmpty() ? "" : " ")
                .append(PrefixIdReference(*word, prefix, ids));
        setText(rewritten, tag);
    }
}

xqString XFAGenericTextImpl::getValue()
{
    return GetXFANodeText(*this);
}

void XFAGenericTextImpl::setValue(const xqString& text)
{
    SetXFANodeText(*this, text);
}

const XFAScriptClass& XFAGenericTextImpl::scriptClass()
{
    // One accessor pair serves both entries below, so the two names read and write the same text.
    const auto value
        = XFAScript::property<&XFAGenericTextImpl::getValue, &XFAGenericTextImpl::setValue>;
    static const XFAScriptClass textClass{"textNode", &XFANodeImpl::scriptClass(),
        {value("value", {10, 9}, IsScriptAccessAllowed),
            value("", {10, 9}, IsScriptAccessAllowed)}};
    return textClass;
}

xqString GetXFANodeText(XFANodeImpl& node)
{
    const auto* text = castObject<XFATextNodeImpl>(node.peekElement(XFATag::hashText));
    // A missing child and one that is not a text node both read as the empty string; writing
    // raises an internal error instead.
    return text ? text->getValue() : xqString::getEmpty();
}

void SetXFANodeText(XFANodeImpl& node, const xqString& text)
{
    auto* child = castObject<XFATextNodeImpl>(node.getElement(XFATag::hashText));
    if (!child)
        ThrowEngineError(EngineError::internal);
    child->setValue(text);
}
