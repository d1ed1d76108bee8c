/*
 * Answers questions about data XML from names and namespaces alone, so it works before any nodes
 * exist. The namespace names are interned once and then compared as atoms, while data namespaces
 * are matched by their beginning to accept any version. The functions that take a pointer accept
 * null and pass it on as "none" or false.
 */
#include "forms/xfa/data/nodes/data_xml.h"

#include "forms/xfa/dom/names/namespaces.h"

xqAtom GetXFADataNamespace()
{
    static const xqAtom name = InternAtom(XFANamespace::data);
    return name;
}

xqAtom GetDataDescriptionNamespace()
{
    static const xqAtom name = InternAtom(XFANamespace::dataDescription);
    return name;
}

bool IsDataNamespace(xqAtom namespaceURI)
{
    const std::string_view name = namespaceURI.view();
    // An empty namespace is ruled out first: plain elements and attributes of the user's data
    // belong to no such namespace.
    return !name.empty()
        && (name.starts_with(XFANamespace::dataBase) || name == XFANamespace::legacyData
            || namespaceURI == GetDataDescriptionNamespace());
}

bool IsDataElement(const xqNodeImpl& xml, xqAtom localName)
{
    return xml.getLocalName() == localName && xml.isElement()
        && IsDataNamespace(xml.getNamespaceURI());
}

xqAttrImpl* FindDataAttribute(const xqNodeImpl* xml, xqAtom localName)
{
    // If attributes of two versions have the same local name, the first in the element's order
    // wins.
    if (const xqElementImpl* element = asElement(xml))
        for (const xqAttr& attribute : element->getAttributes())
            if (attribute->getLocalName() == localName
                && IsDataNamespace(attribute->getNamespaceURI()))
                return attribute.get();
    return nullptr;
}

xqAtom GetDescriptionAttribute(const xqNodeImpl* xml, xqAtom localName)
{
    const xqElementImpl* element = asElement(xml);
    const xqAttrImpl* attribute
        = element ? element->getAttributeNodeNS(GetDataDescriptionNamespace(), localName) : nullptr;
    return attribute ? attribute->getValueAtom() : ""_xa;
}

bool IsDescriptionElement(const xqNodeImpl* xml, xqAtom localName)
{
    return xml && xml->isElement() && xml->getLocalName() == localName
        && xml->getNamespaceURI() == GetDataDescriptionNamespace();
}

bool IsXHTML(const xqNodeImpl* xml)
{
    return xml && xml->getNamespaceURI().view() == XFANamespace::xhtml;
}

bool IsEventScriptElement(const xqNodeImpl& xml)
{
    return xml.getLocalName() == "script"_xa && xml.isElement()
        && xml.getNamespaceURI().view().starts_with(XFANamespace::eventsBase);
}

xqNodeImpl* SkipToContent(xqNodeImpl* xml)
{
    // The given node itself is tested too, so a loop has to step to the next sibling before it
    // calls again.
    while (xml && !xml->isElement() && !xml->isText())
        xml = xml->getNextSibling();
    return xml;
}

bool HasTextChild(const xqNodeImpl& xml)
{
    // Only direct children count, and a text of nothing but spaces counts as well.
    for (const xqNodeImpl* child = xml.getFirstChild(); child; child = child->getNextSibling())
        if (child->isText())
            return true;
    return false;
}

std::size_t GetXMLDepth(const xqNodeImpl& xml)
{
    std::size_t depth = 1;
    // Stops at the document, which is no element. For c inside b inside the root a, two elements
    // are above, so the depth is 3.
    for (const xqNodeImpl* above = xml.getParentNode(); above && above->isElement();
         above = above->getParentNode())
        ++depth;
    return depth;
}
