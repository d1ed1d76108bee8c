/*
 * Follows associations between records by comparing key values. ResolveAssociation looks up the
 * association in the node's description and either goes from the node's keys to the records that
 * own them, or, with mappedBy, collects the records whose keys name this node. Both ways ask the
 * DataKeyIndex of the model, which builds a table for a definition on its first use. The tables
 * hold plain pointers to nodes, so the index has to be told of changes through noteChange or
 * clear, while a node that goes is still in its place.
 */
#include "forms/xfa/data/description/associations.h"

#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/tree/lists.h"

namespace {

using Definition = DataKeyIndex::Definition;

xqAtom attributeOf(const XFANodeImpl& description, xqAtom name)
{
    return GetDescriptionAttribute(description.getXMLNode(), name);
}

bool isAssociation(const XFANodeImpl& node, xqAtom name)
{
    return IsDescriptionElement(node.getXMLNode(), "association"_xa)
        && attributeOf(node, "name"_xa) == name;
}

XFANodeImpl* findAssociation(XFANodeImpl& description, xqAtom name)
{
    if (isAssociation(description, name))
        return &description;
    for (XFANodeImpl* child : description.children())
        if (XFANodeImpl* found = findAssociation(*child, name))
            return found;
    return nullptr;
}

// The list is split at its commas, so "a,b" gives a key of two columns. An element can yield
// several keys, or none. The declaration is the element whose namespace prefixes the expressions
// use.
std::vector<DataKeyIndex::Key> selectKeys(
    xqElementImpl& element, xqAtom expressions, const xqNodeImpl& declaration)
{
    std::vector<xqAtom> each;
    const xqString all = expressions;
    for (std::size_t position = 0; const auto one = all.nextToken(","_xq, position);)
        each.push_back(InternAtom(*one));
    return SelectValueTable(element, each, declaration);
}

bool isOfType(const XFANodeImpl& node, const Definition& type)
{
    const xqElementImpl* element = node.getXMLElement();
    return element && element->getLocalName() == type.localName
        && element->getNamespaceURI() == type.namespaceURI;
}

bool holdsType(const XFANodeImpl& node, const Definition& type)
{
    return isOfType(node, type) || std::ranges::any_of(node.children(), [&](XFANodeImpl* child) {
        return holdsType(*child, type);
    });
}

template <class Visit>
void forEachOfType(XFANodeImpl& node, const Definition& type, const Visit& visit)
{
    if (isOfType(node, type)) {
        visit(node);
        // With looksInside off, the search ends at an element that was found, and one of the same
        // type inside it gets no entry.
        if (!type.looksInside)
            return;
    }
    // Signatures and encrypted data are no records, and leave without telling the index.
    for (XFANodeImpl* child : node.children())
        if (XFADataNodeImpl::of(child))
            forEachOfType(*child, type, visit);
}

// Of an element type, the first declaration counts.
void collectPrimaryKeys(XFANodeImpl& description, std::vector<Definition>& keys)
{
    const xqAtom expressions = attributeOf(description, "primaryKey"_xa);
    // A description without a primary key adds nothing itself, but its children are still
    // searched.
    if (!expressions.isEmpty() && std::ranges::none_of(keys, [&](const Definition& key) {
            return isOfType(description, key);
        }))
        keys.push_back({description.getNS(), description.getXMLNode()->getLocalName(),
            description.getXMLElement(), expressions});
    for (XFANodeImpl* child : description.children())
        collectPrimaryKeys(*child, keys);
}

// With no expressions yet; no local name when it names no target.
Definition targetOf(const XFANodeImpl& association)
{
    // For "p:item" the prefix p is looked up where the association stands, and the local name is
    // item. Without a colon the name xmlns is looked up, which stands for the default namespace.
    const std::string_view name = attributeOf(association, "target"_xa).view();
    const std::size_t colon = name.find(':');
    const xqAtom prefix = colon == name.npos ? "xmlns"_xa : InternAtom(name.substr(0, colon));
    return {association.getXMLNode()->lookupNamespaceURI(prefix),
        InternAtom(name.substr(colon == name.npos ? 0 : colon + 1))};
}

xqObjRef followKeys(XFADataNodeImpl& node, XFADataModelImpl& model, XFANodeImpl& association)
{
    const Definition target = targetOf(association);
    DataKeyIndex& index = model.getKeyIndex();
    std::vector<XFATreeImpl*> found;
    // Each key contributes at most one node: the first one of the first type that has it. Three
    // keys of which two are found give a list of two, a single hit gives the node itself, and no
    // hit gives null.
    for (const DataKeyIndex::Key& key : selectKeys(
             *node.getXMLElement(), attributeOf(association, "key"_xa), *association.getXMLNode()))
        for (const Definition& type : index.getPrimaryKeys(model)) {
            if (!target.localName.isEmpty()
                && (type.localName != target.localName || type.namespaceURI != target.namespaceURI))
                continue;
            if (const auto nodes = index.find(*model.getAliasNode(), type, key); !nodes.empty()) {
                found.push_back(nodes.front());
                break;
            }
        }
    if (found.size() > 1)
        return XFATreeListImpl::of(found);
    return found.empty() ? nullptr : found.front();
}

xqObjRef findReferrers(XFADataNodeImpl& node, XFADataModelImpl& model, XFANodeImpl& association)
{
    XFADataNodeImpl& description = *node.getDescription();
    XFADataNodeImpl* root = FindDataDescriptionRoot(description);
    // The opposite association may stand anywhere in the description, so the whole tree is
    // searched from its root.
    const XFANodeImpl* other
        = root ? findAssociation(*root, attributeOf(association, "mappedBy"_xa)) : nullptr;
    const auto keys = selectKeys(*node.getXMLElement(), attributeOf(description, "primaryKey"_xa),
        *association.getXMLNode());
    if (!other || keys.empty())
        return XFATreeListImpl::of({});
    // The table holds elements of the target type under the keys of the opposite association. If
    // orders have the primary key "id" and items point to them with the key "order", an order with
    // the id 7 gets the items whose order is 7. Only the first key of the node is used.
    Definition type = targetOf(association);
    type.looksInside = false;
    type.declaration = other->getXMLElement();
    type.expressions = attributeOf(*other, "key"_xa);
    return XFATreeListImpl::of(model.getKeyIndex().find(*model.getAliasNode(), type, keys.front()));
}

}

XFANodeImpl* FindOwnAssociation(XFANodeImpl& description, xqAtom name)
{
    for (XFANodeImpl* child : description.children())
        if (isAssociation(*child, name))
            return child;
    return nullptr;
}

std::optional<xqObjRef> ResolveAssociation(XFADataNodeImpl& node, xqAtom name)
{
    XFADataModelImpl* model = node.getDataModel();
    XFANodeImpl* association
        = node.getDescription() ? FindOwnAssociation(*node.getDescription(), name) : nullptr;
    if (!model || !association || !node.getXMLElement())
        return std::nullopt;
    return attributeOf(*association, "mappedBy"_xa).isEmpty()
        ? followKeys(node, *model, *association)
        : findReferrers(node, *model, *association);
}

std::vector<XFATreeImpl*> DataKeyIndex::find(
    XFANodeImpl& root, const Definition& definition, const Key& key)
{
    // The whole definition is compared, so the same type has separate tables for different
    // expressions or a different looksInside.
    auto table = std::ranges::find(tables_, definition, &Table::definition);
    if (table == tables_.end()) {
        const std::string_view text = definition.expressions.view();
        // Expressions such as "../id", "/r/id" or "a,/b" can read values outside the element. This
        // is judged from the text alone; a needless match only means that the table is dropped
        // more often.
        Table made{definition,
            text.find("..") != text.npos || text.find("::") != text.npos
                || text.find("//") != text.npos || text.find('(') != text.npos
                || text.starts_with('/') || text.find(",/") != text.npos};
        forEachOfType(root, definition, [&](XFANodeImpl& node) {
            // An element can yield the same key more than once. As the elements are visited one
            // after another, a look at the last entry is enough to enter it just once.
            for (Key& own :
                selectKeys(*node.getXMLElement(), definition.expressions, *definition.declaration))
                if (auto& nodes = made.nodes[std::move(own)];
                    nodes.empty() || nodes.back() != &node)
                    nodes.push_back(&node);
        });
        table = tables_.insert(tables_.end(), std::move(made));
    }
    // The nodes are returned as a copy, so the result does not depend on the table, which a later
    // change may drop.
    const auto found = table->nodes.find(key);
    return found != table->nodes.end() ? found->second : std::vector<XFATreeImpl*>();
}

const std::vector<Definition>& DataKeyIndex::getPrimaryKeys(XFANodeImpl& model)
{
    if (!primaryKeys_) {
        // Kept until clear(). As find() adds to the tables only, followKeys can go through this
        // list while it calls find().
        primaryKeys_.emplace();
        for (XFANodeImpl* child : model.children())
            if (IsDataDescriptionRoot(*child))
                collectPrimaryKeys(*child, *primaryKeys_);
    }
    return *primaryKeys_;
}

void DataKeyIndex::noteChange(XFANodeImpl& node)
{
    // Descriptions stand directly below the model, so a change at that level can affect the
    // primary keys too, and everything is dropped.
    if (node.getParent() == node.getModel())
        return clear();
    // A table goes if the change lies inside one of its elements, if the node is or contains such
    // an element, or if its keys may come from elsewhere. The others stay valid.
    std::erase_if(tables_, [&](const Table& table) {
        for (const XFANodeImpl* above = node.getParent(); above; above = above->getParent())
            if (isOfType(*above, table.definition))
                return true;
        return table.looksOutside || holdsType(node, table.definition);
    });
}

void DataKeyIndex::clear()
{
    tables_.clear();
    primaryKeys_.reset();
}
