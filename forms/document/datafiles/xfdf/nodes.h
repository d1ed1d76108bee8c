#pragma once

#include "forms/engine/xml/document.h"
#include "forms/engine/xml/query/document_order.h"
#include "forms/xfa/security/base/elements.h"

// What both directions ask of the nodes of XFDF and of the XML form of PDF objects.

// In no namespace; empty when it is missing.
inline xqAtom GetXFDFAttributeAtom(const xqElementImpl& element, xqAtom name)
{
    return element.getAttribute(name);
}
inline xqString GetXFDFAttribute(const xqElementImpl& element, xqAtom name)
{
    return element.getAttribute(name);
}
inline xqAtom GetPDFKey(const xqElementImpl& element)
{
    return element.getAttribute("KEY"_xa);
}

xqString GetXFDFElementText(const xqNodeImpl& node); // its texts and CDATA sections, joined
bool HasPDFAncestor(const xqNodeImpl& node, xqAtom localName);
// The first entry of that kind and key; null when there is none, and below no node.
xqElementImpl* FindPDFChild(const xqNodeImpl* node, xqAtom kind, xqAtom key);

// Without a declaration or added white space; empty for no node.
xqString SerializeXFDFNode(const xqNodeImpl* node);
// The root element of the XML, for the document. Nothing that it refers to is read.
xqElement ParseXFDFElement(xqDocumentImpl& document, std::string_view xml);
// What follows the declaration, for a text that is UTF-8 whatever it claims.
std::string_view SkipXMLDeclaration(std::string_view text);

// An attribute whose name goes on with "_" and a number marks the object of an appearance that
// references of that number mean.
inline constexpr std::string_view indirectObjectMark = "XFDFINDIRECTREF";

// How deep the converters of one run are. A step too far raises an error of the engine.
class XFDFNesting {
public:
    template <class Convert> void enterFieldOrAnnotation(Convert convert)
    {
        enter(levels_, maxLevels, convert);
    }
    template <class Convert> void enterElement(Convert convert)
    {
        enter(elements_, maxElements, convert);
    }

private:
    static constexpr int maxLevels = 250;
    static constexpr int maxElements = 300;

    template <class Convert> static void enter(int& depth, int limit, Convert convert)
    {
        if (++depth > limit)
            fail();
        convert();
        --depth;
    }
    [[noreturn]] static void fail();

    int levels_ = 0;
    int elements_ = 0;
};
