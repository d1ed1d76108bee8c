#include "forms/engine/xml/child_elements.h"

namespace {

// The first element of that name, from the node on.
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
