/*
 * Gives the nodes of a device description their behaviour, above all the expansion of sequences
 * into output text. XDCSeqImpl::getValue runs the sequence's script and then lets an Expansion
 * walk through its children, which collects texts, control characters and the contents of
 * variables and follows prototypes to other sequences. Variables and scripts are reached through
 * the device model that owns the node, so a node in another kind of model raises an error there.
 * Options and sequences share one way to replace their content by a single text.
 */
#include "forms/xfa/config/device/device_nodes.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/words.h"
#include "forms/xfa/config/device/device_model.h"
#include "forms/xfa/config/device/variables.h"
#include "forms/xfa/dom/kinds/generic_node.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

// Sequences that each use the one before twice double at every level.
constexpr std::size_t mostExpandedNodes = 2'000'000;

// A script may have moved the node into another model.
XDCModelImpl& deviceOf(const XFANodeImpl& node)
{
    auto* model = castObject<XDCModelImpl>(node.getModel());
    if (!model)
        ThrowEngineError(EngineError::internal);
    return *model;
}

void replaceContent(XFANodeImpl& node, const xqString& text)
{
    // Keeps the node alive while its children are taken out.
    const XFANode held(&node);
    // A lone text child is reused and just gets the new text. Any other content, such as a text
    // followed by a control code, is removed first, from the last child back.
    if (node.getChildCount() != 1 || node.getFirstChild()->getTag() != XFATag::hashText)
        while (node.hasChildren())
            node.getLastChild()->remove();
    const XFANode child = node.hasChildren()
        ? XFANode(node.getFirstChild())
        : node.requireModel().createNode(XFATag::hashText, &node, ""_xa, ""_xa, false);
    static_cast<XFATextNodeImpl&>(*child).setValue(text);
}

// Walks depth first through what a sequence is made of. `open_` is the path from the outermost
// sequence to the one being read, and `text` grows in the order of output.
class Expansion {
public:
    // Scripts may change the children meanwhile.
    void appendChildrenOf(XFANodeImpl& parent)
    {
        // Only the open path is searched, so a sequence may be used twice side by side, but not
        // within itself, be it directly or through others.
        if (std::ranges::count(open_, &parent, &XFANode::get) > 0)
            ThrowXFAError(XFAError::basedOnItself, {parent.getSOMExpression()});
        // Limits how deep the calls nest, as each level takes room on the stack.
        if (open_.size() == maxXFADepth)
            ThrowXFAError(XFAError::cannotBePlaced, {parent.getName().view()});
        open_.emplace_back(&parent);
        for (std::size_t i = 0; const XFANode child = parent.getChildAt(i); ++i)
            appendExpansion(*child);
        open_.pop_back();
    }

    xqString text = xqString::getEmpty();

private:
    void appendExpansion(XFANodeImpl& node)
    {
        // The depth limit alone doesn't bound the work: if each sequence uses the next one twice,
        // 20 levels already come to 2,097,150 nodes, which is over the limit.
        if (++nodesSeen_ > mostExpandedNodes)
            throw xqExMemory();
        // The script goes first, since it may change the children or the prototype that are read
        // below.
        if (auto* sequence = castObject<XDCSeqImpl>(&node))
            sequence->runRenderCalcIfScripted();

        // The order of the cases matters. Variables and control codes give their own text even if
        // they have a prototype. Another node with a prototype is replaced by the prototype's
        // children, and its own aren't read.
        if (node.getTag() == XFATag::var)
            text.append(deviceOf(node).getVar(node.getName()).getValue());
        else if (const auto* code = castObject<XDCControlCodeImpl>(&node))
            text.append(code->getCharacter());
        else if (const auto* literal = castObject<XFATextNodeImpl>(&node))
            text.append(literal->getValue());
        else if (const auto* user = castObject<XFAProtoableNodeImpl>(&node);
                 user && user->hasProto())
            appendChildrenOf(*user->getProto());
        else
            appendChildrenOf(node);
    }

    std::vector<XFANode> open_;
    std::size_t nodesSeen_ = 0;
};

}

// The tag is set here, whatever the given one was, so that the different element names share it;
// getCharacter tells them apart by the XML.
XDCControlCodeImpl::XDCControlCodeImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl({init.parent, init.model, init.xml, XFATag::controlCode})
{
}

xqString XDCControlCodeImpl::getCharacter() const
{
    // One that was inherited has an element of the common tag.
    const XFAProtoableNodeImpl* code = this;
    const auto nameOf = [](const XFANodeImpl& node) {
        return node.getXMLNode() ? node.getXMLNode()->getNodeName() : node.getClassName();
    };
    // Goes from prototype to prototype until an element has a name of its own, such as `LF`, or
    // the chain ends.
    while (code->hasProto() && nameOf(*code) == getClassName())
        code = code->getProto();
    const XFAEnum name = XFAEnumImpl::fromName(valueOf(XFAControlCodeName::ESC), nameOf(*code));
    // The string has to follow the order of the enumeration: offset 0 gives escape, 1 line feed, 2
    // carriage return and 3 form feed.
    return xqString().appendChar("\x1B\n\r\f"[name->getValue() - name->getType()]);
}

XFAAttribute XDCControlCodeImpl::createAttributeValue(XFATag tag, const xqString& text)
{
    return tag == XFATag::type ? getDefaultAttribute(tag)->newValue(text)
                               : XFAProtoableNodeImpl::createAttributeValue(tag, text);
}

XFAAttribute XDCControlCodeImpl::getDefaultAttribute(XFATag tag)
{
    if (tag == XFATag::type)
        return XFAEnumImpl::of(XFAControlCodeName::ESC);
    return XFAProtoableNodeImpl::getDefaultAttribute(tag);
}

XDCSectionImpl::XDCSectionImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    setIsContainer(true);
}

std::vector<std::int32_t> XDCLineStyleImpl::getPattern()
{
    std::vector<std::int32_t> pattern;
    // A text of "3 1" gives the lengths 3 and 1; one without words gives an empty pattern.
    for (const xqString& word : SplitIntoWords(GetXFANodeText(*this)))
        pattern.push_back(static_cast<XFAIntImpl&>(*XFAIntImpl::fromText(word)).getValue());
    return pattern;
}

xqString XDCOptionImpl::getValue() const
{
    // Joins the direct text children and skips other nodes between them.
    xqString value = xqString::getEmpty();
    for (XFANodeImpl* child : children())
        if (const auto* text = castObject<XFATextNodeImpl>(child))
            value.append(text->getValue());
    return value;
}

void XDCOptionImpl::setValue(const xqString& text)
{
    replaceContent(*this, text);
}

const XFAScriptClass& XDCOptionImpl::scriptClass()
{
    static const XFAScriptClass optionClass{"option", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XDCOptionImpl::getValue, &XDCOptionImpl::setValue>("value", {})}};
    return optionClass;
}

xqString XDCVarImpl::getValue()
{
    // The content is found by name, so two nodes of the same name in one model share it.
    return deviceOf(*this).getVarPseudoModel().getVarText(getName());
}

void XDCVarImpl::setValue(const xqString& text)
{
    deviceOf(*this).getVarPseudoModel().setVarText(getName(), text, true);
}

XDCSeqImpl::XDCSeqImpl(const XFANodeInit& init)
    : XFAProtoableNodeImpl(init)
{
    setIsContainer(true);
}

// The script may well read the sequence that it is about to change.
void XDCSeqImpl::runRenderCalcIfScripted()
{
    // A script that reads the value of its own sequence comes back here through getValue. The flag
    // then keeps it from starting again, and it gets the content as it is at that moment.
    if (isCalculating_ || getEventScript().isEmpty())
        return;
    // The script may remove the sequence or its model, and both are still needed when the flag is
    // reset.
    const XFANode held[] = {this, getModel()};
    isCalculating_ = true;
    // Resets the flag even when the script raises an error; otherwise the script would never run
    // again.
    const AtEnd finish([&] { isCalculating_ = false; });
    deviceOf(*this).runRenderCalc(*this);
}

xqString XDCSeqImpl::getValue()
{
    const XFANode held(this);
    // The expansion starts with the children, so it wouldn't run the script of this sequence
    // itself.
    runRenderCalcIfScripted();
    Expansion expansion;
    expansion.appendChildrenOf(*this);
    return expansion.text;
}

void XDCSeqImpl::setValue(const xqString& text)
{
    replaceContent(*this, text);
}

const XFAScriptClass& XDCSeqImpl::scriptClass()
{
    static const XFAScriptClass sequenceClass{"seq", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XDCSeqImpl::getValue, &XDCSeqImpl::setValue>("value", {})}};
    return sequenceClass;
}
