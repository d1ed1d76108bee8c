#pragma once

#include "forms/engine/xml/identifiers.h"
#include "forms/xfa/data/nodes/data_node.h"

// "dd:association": a record names others by their keys, or is named by them.

// Among the description's children; null when it has none of that name.
XFANodeImpl* FindOwnAssociation(XFANodeImpl& description, xqAtom name);
// Nothing when the node's description has no such association. One that is "mappedBy" another gives
// a list; any other a node, a list of several, or null.
std::optional<xqObjRef> ResolveAssociation(XFADataNodeImpl& node, xqAtom name);

// The elements of each type by their keys. A table is made when it is first asked, and is dropped
// when one of its elements changes.
class DataKeyIndex {
public:
    using Key = XMLIdentifiers::Key;
    struct Definition {
        xqAtom namespaceURI;
        xqAtom localName;
        xqElement declaration; // tells what the prefixes mean
        xqAtom expressions; // set apart by commas
        bool looksInside = true; // for more of the type, in one that was found

        bool operator==(const Definition&) const = default;
    };

    // In the order of the data.
    std::vector<XFATreeImpl*> find(XFANodeImpl& root, const Definition& definition, const Key& key);
    const std::vector<Definition>& getPrimaryKeys(XFANodeImpl& model);

    // With all below it, it has come or is about to go; or its value has changed.
    void noteChange(XFANodeImpl& node);
    void clear();

private:
    struct Table {
        Definition definition;
        bool looksOutside; // the expressions may leave the element
        std::unordered_map<Key, std::vector<XFATreeImpl*>, XMLIdentifiers::KeyHash> nodes;
    };
    std::vector<Table> tables_;
    std::optional<std::vector<Definition>> primaryKeys_;
};
