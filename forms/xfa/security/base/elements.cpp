/*
 * Searches trees for named elements, reads their text and builds new ones. The builders create
 * nodes in the parent's own document and attach them at once, so the returned reference is good
 * only while the tree holds the element.
 */
#include "forms/xfa/security/base/elements.h"

#include "forms/engine/xml/document.h"
#include "forms/engine/xml/query/document_order.h"

void FindElementsNamed(std::vector<xqNode>& found, const xqNodeImpl& root, xqAtom namespaceURI,
    xqAtom localName, std::size_t depth)
{
    std::vector<const xqNodeImpl*> ancestors{&root};
    for (xqNodeImpl* node = root.getFirstChild(); node;) {
        while (ancestors.back() != node->getParentNode())
            ancestors.pop_back();
        if (IsElementNamed(node, namespaceURI, localName))
            found.emplace_back(node);
        // The ancestors run from the root to the node's parent, so their number is the node's
        // level. With depth 1 the root's children are matched but not entered; with 0 the two
        // never agree and the walk goes all the way down.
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
        // Text inside child elements isn't collected, and a null parent gives an empty string.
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
