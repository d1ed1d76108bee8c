#pragma once

#include "forms/engine/xml/element.h"

// What the XML of data says, whether or not it has nodes.

xqAtom GetXFADataNamespace();
xqAtom GetDataDescriptionNamespace();
// Any version of that of data, and that of descriptions.
bool IsDataNamespace(xqAtom namespaceURI);
bool IsDataElement(const xqNodeImpl& xml, xqAtom localName); // in such a namespace
// In such a namespace; null when there is none, and for what is no element.
xqAttrImpl* FindDataAttribute(const xqNodeImpl* xml, xqAtom localName);
// The empty atom when there is none, and for what is no element.
xqAtom GetDescriptionAttribute(const xqNodeImpl* xml, xqAtom localName);
bool IsDescriptionElement(const xqNodeImpl* xml, xqAtom localName);

bool IsXHTML(const xqNodeImpl* xml);
bool IsEventScriptElement(const xqNodeImpl& xml);
// The node or the first sibling behind it that is an element or a text; null when there is none.
xqNodeImpl* SkipToContent(xqNodeImpl* xml);
bool HasTextChild(const xqNodeImpl& xml);
// The document's element has the depth 1.
std::size_t GetXMLDepth(const xqNodeImpl& xml);
