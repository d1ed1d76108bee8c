#pragma once

#include "forms/engine/xml/query/xpath.h"

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

// By what a document finds its elements.
struct XMLIdentifiers {
    struct Table {
        std::unordered_map<xqAtom, xqElementImpl*> elements;
        // For an identifier that many elements have: the copies up to this needn't be tried.
        std::unordered_map<xqAtom, std::uint32_t> takenCopies;

        xqElementImpl* find(xqAtom id) const;
        void remove(xqAtom id, const xqElementImpl& element);
    };
    // All versions of a namespace.
    struct Family {
        xqAtom namespaceFamily;
        xqAtom attributeName;
        Table table;
    };
    struct GlobalAttribute {
        xqAtom namespaceURI;
        xqAtom localName;

        friend bool operator==(const GlobalAttribute&, const GlobalAttribute&) = default;
    };
    // The tables that an attribute's value stands in; null in place of those it doesn't.
    using Tables = std::array<Table*, 2>;

    Tables tablesFor(const XMLName& element, const XMLName& attribute);
    // What makes the identifier one that no other element has: nothing, or "_copy1" and so on.
    std::string findSuffix(const Tables& tables, xqAtom id, const xqElementImpl& element);
    Family* findFamily(xqAtom namespaceFamily);
    void addAttributeName(xqAtom localName);

    // The values of the nodes that the expressions select at an element.
    using Key = std::vector<xqAtom>;
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };
    struct KeyDefinition {
        std::vector<xqString> expressions;
        xqXPathNSResolver resolver;
    };
    void addKey(xqElementImpl& element, Key key);
    void removeKey(const xqElementImpl& element);

    // The local names of all that hold identifiers somewhere: most attributes are none of them.
    std::vector<xqAtom> attributeNames;
    std::vector<GlobalAttribute> globalAttributes;
    // By the element's local name in its namespace's family; the empty one stands for any.
    std::unordered_map<const XMLName*, xqAtom> elementAttributes;
    std::vector<Family> families;
    Table table;

    std::unordered_map<const XMLName*, KeyDefinition> keyDefinitions; // by names as above
    std::unordered_map<Key, xqElementImpl*, KeyHash> elementsByKey;
    // What an element's key was made of may have changed since.
    std::unordered_map<const xqElementImpl*, Key> keys;
};
