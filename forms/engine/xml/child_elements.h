#pragma once

#include "forms/engine/xml/element.h"

bool IsElementNamed(const xqNodeImpl* node, xqAtom namespaceURI, xqAtom localName);
// Null when there is none, and below no node. Without a namespace, any will do.
xqElementImpl* FirstChildElementNamed(
    const xqNodeImpl* parent, xqAtom localName, xqAtom namespaceURI = {});
xqElementImpl* NextSiblingElementNamed(
    const xqNodeImpl& node, xqAtom localName, xqAtom namespaceURI = {});
// Without a name, all that are elements.
std::vector<xqElement> GetChildElements(
    const xqNodeImpl* parent, xqAtom localName = {}, xqAtom namespaceURI = {});
