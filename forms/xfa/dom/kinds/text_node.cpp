/*
 * Handles nodes whose content lives in their XML alone. XFAOpaqueNodeImpl copies, compares and
 * replaces that content as a whole, and asks two virtual methods what text to compare and when two
 * texts are the same. XFATextNodeImpl overrides both, to compare plain characters and to let
 * numbers match despite different spelling.
 */
#include "forms/xfa/dom/kinds/text_node.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/compare/delta.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

void setValue(XFATextNodeImpl& node, const xqString& text)
{
    node.setValue(text);
}

}

XFANodeImpl* XFAOpaqueNodeImpl::instantiate(XFANodeImpl& parent, XFAProtoMode mode)
{
    const XFANode copy = clone(&parent, XFADepth::deep);
    static_cast<XFAOpaqueNodeImpl&>(*copy).markAs(mode);
    return copy.get();
}

xqString XFAOpaqueNodeImpl::getComparedText()
{
    return GetCanonicalXMLText(*this);
}

bool XFAOpaqueNodeImpl::isSameText(const xqString& own, const xqString& other)
{
    return own.view() == other.view();
}

bool XFAOpaqueNodeImpl::compareWith(
    XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener, std::uint32_t flags)
{
    const bool isEqual = XFANodeImpl::compareWith(other, container, listener, flags);
    // Without a listener one difference settles the matter; with one, the text is still compared
    // so that it is reported too. The class test must come before the cast below.
    if ((!isEqual && !listener) || other.getClassId() != getClassId())
        return isEqual;
    const xqString text = getComparedText();
    // Not simply true: the base class may have found a difference already.
    if (isSameText(text, static_cast<XFAOpaqueNodeImpl&>(other).getComparedText()))
        return isEqual;
    if (listener)
        reportTextDifference(container, text, *listener, flags);
    return false;
}

void XFAOpaqueNodeImpl::collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas)
{
    AppendWholeNodeDelta(*this, saved, deltas);
}

void XFAOpaqueNodeImpl::replaceContentByText(const xqString& text)
{
    xqNodeImpl* xml = getXMLNode();
    // The owner document is needed to make the new text node.
    if (!xml || !xml->getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    // A node that is not an element holds its text as its own value.
    if (!xml->isElement())
        return xml->setNodeValue(text);
    while (xml->hasChildNodes())
        xml->removeChild(xml->getLastChild());
    xml->appendChild(xml->getOwnerDocument()->createTextNode(text));
}

xqString XFATextNodeImpl::getValue() const
{
    return CollectXMLValues(getXMLNode());
}

void XFATextNodeImpl::setValue(const xqString& text, Setting how)
{
    // Peers are told last, when the text and the default mark are already final.
    replaceContentByText(text);
    if (!how.keepsDefault)
        makeNonDefault();
    if (how.notifies)
        notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

bool XFATextNodeImpl::isSameText(const xqString& own, const xqString& other)
{
    // Under a float or decimal parent "1.50" equals "1.5", and "1E3" equals "1e3". Elsewhere the
    // characters must match exactly.
    const bool isNumber = getParent()
        && (getParent()->getTag() == XFATag::float_ || getParent()->getTag() == XFATag::decimal);
    return own.view() == other.view()
        || (isNumber && NormalizeDecimalText(own).compareNoCase(NormalizeDecimalText(other)) == 0);
}

void XFATextNodeImpl::collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas)
{
    // The delta is named "value" only if the saved node has an app model and lacks the
    // v32Scripting flag.
    const bool isNamed
        = saved.getAppModel() && !saved.hasCompatibilityFlag(XFACompatibilityFlag::v32Scripting);
    AppendWholeNodeDelta(*this, saved, deltas, isNamed ? "value"_xq : xqString::getEmpty());
}

const XFAScriptClass& XFATextNodeImpl::scriptClass()
{
    static const XFAScriptClass textClass{"#text", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XFATextNodeImpl::getValue, ::setValue>("value", {10, 9})}};
    return textClass;
}

xqString CollectXMLValues(const xqNodeImpl* xml)
{
    xqString text = xqString::getEmpty();
    for (const xqNodeImpl* node = xml; node; node = node->getNextInTree(xml))
        text.append(node->getNodeValue());
    return text;
}

xqString NormalizeDecimalText(const xqString& text)
{
    const std::string_view whole = text.view();
    const std::size_t exponent = std::min(whole.find_first_of("eE"), whole.size());
    const std::size_t point = whole.find('.');
    // Without a point before the exponent there is no fraction, so the zeros of "100" stay.
    if (point >= exponent)
        return text;
    // The search stops at the point at the latest. In "1.50e10" it finds the 5, keeps "1.5" and
    // appends "e10"; in "2.00" it finds the point itself, which is dropped too.
    const std::size_t last = whole.substr(0, exponent).find_last_of(".123456789");
    return xqString(whole.substr(0, last == point ? point : last + 1))
        .append(whole.substr(exponent));
}
