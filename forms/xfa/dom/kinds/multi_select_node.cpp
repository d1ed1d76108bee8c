/*
 * Stores a multiple selection as XML, one element per selected value, and converts it to and from
 * a single text with one value per line. Reading collects text from the whole subtree, while
 * writing replaces the children of the element and then marks the node as changed and notifies.
 */
#include "forms/xfa/dom/kinds/multi_select_node.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/xml/document.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

void appendLines(const xqString& text, std::vector<xqString>& lines)
{
    std::size_t position = 0;
    while (const auto line = text.nextToken("\n"_xq, position))
        lines.push_back(*line);
}

}

std::vector<xqString> XFAXMLMultiSelectNodeImpl::getValues() const
{
    std::vector<xqString> values;
    const xqNodeImpl* root = getXMLNode();
    // Visits text at any depth and skips the whitespace between elements. A text that has line
    // breaks itself counts as several values: "a\nb" gives "a" and "b". Without an XML node the
    // result is empty.
    for (const xqNodeImpl* xml = root; xml; xml = xml->getNextInTree(root))
        if (xml->getNodeType() == XMLNodeType::text && !xml->isWhitespaceText())
            appendLines(xml->getNodeValue(), values);
    return values;
}

void XFAXMLMultiSelectNodeImpl::writeValues(
    xqElementImpl& element, std::span<const xqString> values)
{
    xqDocumentImpl* document = element.getOwnerDocument();
    // Checked before anything is removed, so a failure leaves the old values in place.
    if (!document)
        ThrowEngineError(EngineError::internal);
    const xqNodeImpl* first = element.getFirstChild();
    while (first && !first->isElement())
        first = first->getNextSibling();
    // Name and namespace are taken now because the loop below removes the element they come from.
    // If the first child element is an "item", the new ones are "item" as well; with no child
    // element they are called "value".
    const xqAtom name = first ? first->getNodeName() : "value"_xa;
    const xqAtom namespaceURI = first ? first->getNamespaceURI() : ""_xa;
    while (element.hasChildNodes())
        element.removeChild(element.getLastChild());
    for (const xqString& value : values)
        element.appendChild(document->createElementNS(namespaceURI, name))
            ->appendChild(document->createTextNode(value));
}

void XFAXMLMultiSelectNodeImpl::setValues(std::span<const xqString> values)
{
    if (!getXMLElement())
        ThrowEngineError(EngineError::internal);
    // The values are written before the notification, so whoever is notified already reads the new
    // ones.
    writeValues(*getXMLElement(), values);
    makeNonDefault();
    if (getParent())
        getParent()->notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

xqString XFAXMLMultiSelectNodeImpl::getValueText() const
{
    xqString text = xqString::getEmpty();
    for (const xqString& value : getValues())
        text.append(text.isEmpty() ? "" : "\n").append(value);
    return text;
}

void XFAXMLMultiSelectNodeImpl::setValueText(const xqString& text)
{
    std::vector<xqString> values;
    appendLines(text, values);
    setValues(values);
}

xqString XFAXMLMultiSelectNodeImpl::getXMLText(bool omitsDeclaration) const
{
    return GetCompactXMLText(getXMLNode(), omitsDeclaration);
}

const XFAScriptClass& XFAXMLMultiSelectNodeImpl::scriptClass()
{
    static const XFAScriptClass xmlClass{"#xml", &XFANodeImpl::scriptClass(),
        {XFAScript::property<&XFAXMLMultiSelectNodeImpl::getValueText,
            &XFAXMLMultiSelectNodeImpl::setValueText>("value", {10, 9})}};
    return xmlClass;
}
