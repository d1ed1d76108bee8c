#pragma once

#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/element.h"

#include <string>
#include <vector>

// Reading and building the elements of XML Signature and XML Encryption.

inline xqAtom GetDSigNamespace()
{
    return "http://www.w3.org/2000/09/xmldsig#"_xa;
}
inline xqAtom GetXEncNamespace()
{
    return "http://www.w3.org/2001/04/xmlenc#"_xa;
}

// Appends those below the root in document order, down to that many levels; 0 is no limit.
void FindElementsNamed(std::vector<xqNode>& found, const xqNodeImpl& root, xqAtom namespaceURI,
    xqAtom localName, std::size_t depth = 0);
// All its texts in one. A comment between them must not hide a part: digests don't see comments.
std::string GetChildText(const xqNodeImpl* parent);

xqElementImpl& AppendElement(xqNodeImpl& parent, xqAtom namespaceURI, xqAtom name);
// With the attribute "Algorithm".
xqElementImpl& AppendMethod(xqNodeImpl& parent, xqAtom namespaceURI, xqAtom name, xqAtom algorithm);
void AppendText(xqElementImpl& parent, const xqString& text);
// Makes the element's own namespace the default one.
xqElementImpl& DeclareOwnNamespace(xqElementImpl& element);
