#include "forms/security/base/elements.h"

#include "forms/engine/xml/document.h"
#include "forms/engine/xml/query/document_order.h"

namespace {

// From that node on.
xqElementImpl* findNamed(xqNodeImpl* node, xqAtom localName, xqAtom namespaceURI)
{
    for (; node; node = node->getNextSibling()) {
        if (node->isElement() && (!localName || node->getLocalName() == localName)
            && (!namespaceURI || node->getNamespaceURI() == namespaceURI))
            break;
    }
    return asElement(node);
}

}

bool IsElementNamed(const xqNodeImpl* node, xqAtom namespaceURI, xqAtom localName)
{
    return asElement(node) && node->getLocalName() == localName
        && node->getNamespaceURI() == namespaceURI;
}

xqElementImpl* FirstChildElementNamed(
    const xqNodeImpl* parent, xqAtom localName, xqAtom namespaceURI)
{
    return parent ? findNamed(parent->getFirstChild(), localName, namespaceURI) : nullptr;
}

xqElementImpl* NextSiblingElementNamed(
    const xqNodeImpl& node, xqAtom localName, xqAtom namespaceURI)
{
    return findNamed(node.getNextSibling(), localName, namespaceURI);
}

std::vector<xqElement> GetChildElements(
    const xqNodeImpl* parent, xqAtom localName, xqAtom namespaceURI)
{
    std::vector<xqElement> children;
    for (xqElementImpl* child = FirstChildElementNamed(parent, localName, namespaceURI); child;
         child = NextSiblingElementNamed(*child, localName, namespaceURI))
        children.emplace_back(child);
    return children;
}

void FindElementsNamed(std::vector<xqNode>& found, const xqNodeImpl& root, xqAtom namespaceURI,
    xqAtom localName, std::size_t depth)
{
    std::vector<const xqNodeImpl*> ancestors{&root};
    for (xqNodeImpl* node = root.getFirstChild(); node;) {
        while (ancestors.back() != node->getParentNode())
            ancestors.pop_back();
        if (IsElementNamed(node, namespaceURI, localName))
            found.emplace_back(node);
        const bool descends = ancestors.size() != depth;
        ancestors.push_back(node);
        node = node->getNextInTree(&root, descends);
    }
}

std::string GetChildText(const xqNodeImpl* parent)
{
    std::string text;
    for (const xqNodeImpl* child = parent ? parent->getFirstChild() : nullptr; child;
         child = child->getNextSibling()) {
        if (child->isText())
            text += child->getNodeValue().view();
    }
    return text;
}

xqElementImpl& AppendElement(xqNodeImpl& parent, xqAtom namespaceURI, xqAtom name)
{
    const xqElement element = GetDocumentOf(parent)->createElementNS(namespaceURI, name);
    parent.appendChild(element);
    return *element;
}

xqElementImpl& AppendMethod(xqNodeImpl& parent, xqAtom namespaceURI, xqAtom name, xqAtom algorithm)
{
    xqElementImpl& element = AppendElement(parent, namespaceURI, name);
    element.setAttribute("Algorithm"_xa, algorithm);
    return element;
}

void AppendText(xqElementImpl& parent, const xqString& text)
{
    parent.appendChild(parent.getOwnerDocument()->createTextNode(text));
}

xqElementImpl& DeclareOwnNamespace(xqElementImpl& element)
{
    element.setAttribute("xmlns"_xa, element.getNamespaceURI());
    return element;
}
