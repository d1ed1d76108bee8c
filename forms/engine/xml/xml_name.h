#pragma once

#include "forms/engine/base/atoms.h"

// A name in a namespace. Equal names share one record, so nodes hold one pointer and compare it.
struct XMLName {
    xqAtom namespaceURI; // the empty atom for none
    xqAtom qualifiedName; // as it is written
    xqAtom localName; // after the first colon
    xqAtom prefix; // before it; the empty atom for none
    xqAtom namespaceFamily; // the same for all versions of a namespace
    bool isNamespaceDeclaration; // "xmlns" and "xmlns:..."
    bool isValid; // as a name of XML

    bool isPrefixed() const { return localName != qualifiedName; }
};
const XMLName* GetXMLName(xqAtom namespaceURI, xqAtom qualifiedName);
// A name that is no element's or attribute's: it has no namespace and isn't split at a colon.
const XMLName* GetPlainXMLName(xqAtom name);
// XMLError::invalidName for what is no name, unboundPrefix for a prefix without a namespace;
// attributes may declare one.
const XMLName* GetValidXMLName(xqAtom namespaceURI, xqAtom qualifiedName, bool isAttribute);

// A namespace whose URI ends in a version like "2.8/" is of one family with its other versions: the
// URI without it.
xqAtom GetNamespaceFamily(xqAtom namespaceURI);

// False, or XMLError::invalidName when it may throw. The empty name always throws.
bool IsValidXMLName(xqAtom qualifiedName, bool throws);
// XMLError::unboundPrefix for a prefix without a namespace; attributes may declare one.
void CheckPrefixedName(const XMLName& name, bool isAttribute);
