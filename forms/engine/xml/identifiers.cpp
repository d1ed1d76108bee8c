/*
 * Keeps the maps by which a document finds an element from an identifier or a key, and adds
 * suffixes to repeated identifiers. Definitions come first: they say which attributes hold
 * identifiers and which expressions make up keys, and they don't go back over elements already
 * registered. Then connect and registerIds enter the elements of a subtree, while disconnect and
 * unregisterIds take them out. A value may stand in two tables, that of a namespace family and
 * that of the whole document, which tablesFor picks. Entries are plain pointers, so an element
 * must be unregistered before it goes.
 */
#include "forms/engine/xml/identifiers.h"

#include "forms/engine/xml/document.h"

#include <algorithm>

namespace {

// An attribute that a definition names without a namespace.
bool isPlainAttribute(const XMLName& attribute, xqAtom name)
{
    // An unprefixed attribute passes even when it carries a namespace; a prefixed one passes only
    // without a namespace.
    return attribute.localName == name && !attribute.isNamespaceDeclaration
        && (attribute.namespaceURI.isEmpty() || !attribute.isPrefixed());
}

// The name under which definitions for an element's type stand.
const XMLName* typeName(xqAtom namespaceURI, xqAtom localName)
{
    // Goes by the family and not by the namespace itself, so lookups must build the name the same
    // way or they miss the definition.
    return GetXMLName(GetNamespaceFamily(namespaceURI), localName);
}

// Nothing when one of the expressions selects nothing that has a value.
XMLIdentifiers::Key makeKey(xqElementImpl& element, const XMLIdentifiers::KeyDefinition& definition,
    xqXPathEvaluatorImpl& xpath)
{
    XMLIdentifiers::Key key;
    // The order of the expressions is the order of the values, and a lookup must give them
    // likewise. Of several selected nodes the first alone counts.
    for (const xqString& expression : definition.expressions) {
        const xqXPathResult result = xpath.evaluate(expression, element, definition.resolver.get());
        if (result->getNodes().empty())
            return {};
        const xqAtom value = GetSelectedValue(*result->getNodes().front());
        if (!value)
            return {};
        key.push_back(value);
    }
    return key;
}

}

xqElementImpl* XMLIdentifiers::Table::find(xqAtom id) const
{
    const auto found = elements.find(id);
    return found == elements.end() ? nullptr : found->second;
}

void XMLIdentifiers::Table::remove(xqAtom id, const xqElementImpl& element)
{
    const auto found = elements.find(id);
    // Callers also try tables where another element holds the identifier; that entry must stay.
    if (found == elements.end() || found->second != &element)
        return;
    elements.erase(found);
    // The freed identifier may be a copy of another one, say "a_copy1" of "a", whose count would
    // skip it. Without counts, findSuffix tries from 1 again.
    takenCopies.clear();
}

// Slot 0 is the family's table, slot 1 the document's, and one attribute can fill both. The
// pointer in slot 0 leads into families, so it holds only until another family is added.
XMLIdentifiers::Tables XMLIdentifiers::tablesFor(const XMLName& element, const XMLName& attribute)
{
    Tables tables{};
    if (std::ranges::find(attributeNames, attribute.localName) == attributeNames.end())
        return tables;
    if (Family* family = findFamily(element.namespaceFamily);
        family && isPlainAttribute(attribute, family->attributeName))
        tables[0] = &family->table;

    const auto isOfType = [&](xqAtom namespaceFamily) {
        const auto found = elementAttributes.find(GetXMLName(namespaceFamily, element.localName));
        return found != elementAttributes.end() && isPlainAttribute(attribute, found->second);
    };
    // Global attributes match by their exact namespace, whatever the element; those defined for an
    // element match by its family.
    const GlobalAttribute global{attribute.namespaceURI, attribute.localName};
    if (std::ranges::find(globalAttributes, global) != globalAttributes.end()
        || (!elementAttributes.empty() && (isOfType(element.namespaceFamily) || isOfType(""_xa))))
        tables[1] = &table;
    return tables;
}

std::string XMLIdentifiers::findSuffix(
    const Tables& tables, xqAtom id, const xqElementImpl& element)
{
    // Free means free in both tables at once. An element never stands in its own way, so
    // registering it again leaves its identifier alone.
    const auto isFree = [&](xqAtom candidate) {
        return std::ranges::none_of(tables, [&](const Table* table) {
            const xqElementImpl* holder = table && candidate ? table->find(candidate) : nullptr;
            return holder && holder != &element;
        });
    };
    std::string suffix;
    if (isFree(id))
        return suffix;
    std::uint32_t copy = 0;
    // Starts from the higher count of the two tables: with 2 and 5 for "a", the first try is
    // "a_copy6". That may still be some element's own identifier, hence the loop.
    for (Table* table : tables)
        copy = table ? std::max(copy, table->takenCopies[id]) : copy;
    do {
        suffix = "_copy" + std::to_string(++copy);
    } while (!isFree(FindAtom(std::string(id.view()) + suffix)));
    for (Table* table : tables) {
        if (table)
            table->takenCopies[id] = copy;
    }
    return suffix;
}

std::size_t XMLIdentifiers::KeyHash::operator()(const Key& key) const
{
    // The order of the values counts: hashes 5 and 7 give (2 * 31 + 5) * 31 + 7 = 2084, but 7 and
    // 5 give 2144.
    std::size_t hash = key.size();
    for (const xqAtom value : key)
        hash = hash * 31 + value.hash();
    return hash;
}

// The first element of a key keeps it.
void XMLIdentifiers::addKey(xqElementImpl& element, Key key)
{
    // An empty key is never entered. The second map takes the key only when the first did, so both
    // hold the same pairs.
    if (!key.empty() && elementsByKey.emplace(key, &element).second)
        keys.emplace(&element, std::move(key));
}

void XMLIdentifiers::removeKey(const xqElementImpl& element)
{
    // An element whose key another one holds has no entry in keys, so the holder's entry stays.
    if (const auto key = keys.extract(&element))
        elementsByKey.erase(key.mapped());
}

XMLIdentifiers::Family* XMLIdentifiers::findFamily(xqAtom namespaceFamily)
{
    const auto family = std::ranges::find(families, namespaceFamily, &Family::namespaceFamily);
    return family == families.end() ? nullptr : &*family;
}

void XMLIdentifiers::addAttributeName(xqAtom localName)
{
    // tablesFor and mayHoldId turn away names that aren't listed here, so a definition that
    // doesn't add its name has no effect.
    if (std::ranges::find(attributeNames, localName) == attributeNames.end())
        attributeNames.push_back(localName);
}

void xqDocumentImpl::setIdAttributeForElement(
    xqAtom namespaceURI, xqAtom localName, xqAtom attributeName)
{
    // emplace keeps the first definition for a type; a second one changes nothing but
    // attributeNames.
    identifiers_->elementAttributes.emplace(typeName(namespaceURI, localName), attributeName);
    identifiers_->addAttributeName(attributeName);
}

void xqDocumentImpl::setIdAttributeForNamespace(xqAtom namespaceURI, xqAtom attributeName)
{
    const xqAtom family = GetNamespaceFamily(namespaceURI);
    // A family has one attribute name, and the first definition stays.
    if (identifiers_->findFamily(family))
        return;
    identifiers_->families.push_back({family, attributeName});
    identifiers_->addAttributeName(attributeName);
}

void xqDocumentImpl::addGlobalIdAttribute(xqAtom namespaceURI, xqAtom localName)
{
    auto& attributes = identifiers_->globalAttributes;
    const XMLIdentifiers::GlobalAttribute attribute{namespaceURI, localName};
    if (std::ranges::find(attributes, attribute) == attributes.end())
        attributes.push_back(attribute);
    identifiers_->addAttributeName(localName);
}

void xqDocumentImpl::defineKey(
    xqAtom namespaceURI, xqAtom localName, const xqString& expressions, xqXPathNSResolver resolver)
{
    // "@a,@b" makes two expressions and so keys of two values. Here too the first definition for a
    // type stays.
    XMLIdentifiers::KeyDefinition definition{{}, std::move(resolver)};
    std::size_t position = 0;
    while (const auto expression = expressions.nextToken(",", position))
        definition.expressions.push_back(*expression);
    identifiers_->keyDefinitions.emplace(typeName(namespaceURI, localName), std::move(definition));
}

bool xqDocumentImpl::isIdAttribute(const XMLName& element, const XMLName& attribute) const
{
    const auto tables = identifiers_->tablesFor(element, attribute);
    return tables[0] || tables[1];
}

bool xqDocumentImpl::mayHoldId(xqAtom attributeName) const
{
    // A quick test by local name alone: true means that some definition uses the name, not that
    // this attribute holds an identifier.
    const auto& names = identifiers_->attributeNames;
    return std::ranges::find(names, attributeName) != names.end();
}

xqElementImpl* xqDocumentImpl::getElementById(xqAtom id) const
{
    return identifiers_->table.find(id);
}

xqElementImpl* xqDocumentImpl::getElementByIdNS(xqAtom namespaceURI, xqAtom id) const
{
    // An empty family leaves out no table. They are tried in the order of their definition, and
    // the first hit wins.
    const xqAtom wanted = GetNamespaceFamily(namespaceURI);
    for (const auto& family : identifiers_->families) {
        if (!wanted.isEmpty() && family.namespaceFamily != wanted)
            continue;
        if (xqElementImpl* element = family.table.find(id))
            return element;
    }
    return nullptr;
}

xqElementImpl* xqDocumentImpl::getElementByKey(const std::vector<xqAtom>& key) const
{
    const auto found = identifiers_->elementsByKey.find(key);
    return found == identifiers_->elementsByKey.end() ? nullptr : found->second;
}

bool xqDocumentImpl::isIdRegistered(xqAtom id) const
{
    return getElementById(id) || getElementByIdNS(""_xa, id);
}

void xqDocumentImpl::clearIdTables()
{
    // Definitions stay, and so do isConnected_ and the suffixes in the attributes, so registerIds
    // can fill the tables again.
    identifiers_->table = {};
    for (auto& family : identifiers_->families)
        family.table = {};
    identifiers_->elementsByKey.clear();
    identifiers_->keys.clear();
}

void xqDocumentImpl::connect(xqElementImpl& element)
{
    // The order of the walk decides who keeps an identifier: of two elements with a new "a", the
    // first visited stays "a" and the other becomes "a_copy1".
    for (xqNodeImpl* node = &element; node; node = node->getNextInTree(&element)) {
        if (!node->isElement())
            continue;
        node->isConnected_ = true;
        registerElement(static_cast<xqElementImpl&>(*node));
    }
}

void xqDocumentImpl::disconnect(xqElementImpl& element)
{
    for (xqNodeImpl* node = &element; node; node = node->getNextInTree(&element)) {
        if (!node->isElement())
            continue;
        unregisterElement(static_cast<xqElementImpl&>(*node));
        node->isConnected_ = false;
    }
}

void xqDocumentImpl::registerIds(xqElementImpl& element)
{
    // An element that isn't connected has no entries to renew; connect will register it.
    if (!element.isConnected_)
        return;
    for (xqNodeImpl* node = &element; node; node = node->getNextInTree(&element)) {
        if (node->isElement())
            registerElement(static_cast<xqElementImpl&>(*node));
    }
}

void xqDocumentImpl::unregisterIds(xqElementImpl& element)
{
    if (!element.isConnected_)
        return;
    for (xqNodeImpl* node = &element; node; node = node->getNextInTree(&element)) {
        if (node->isElement())
            unregisterElement(static_cast<xqElementImpl&>(*node));
    }
}

void xqDocumentImpl::registerElement(xqElementImpl& element)
{
    for (const xqAttr& attribute : element.getAttributes()) {
        const auto tables = identifiers_->tablesFor(*element.getName(), *attribute->getName());
        if (!tables[0] && !tables[1])
            continue;
        const xqAtom id = attribute->getValueAtom();
        // Must come before the entry is made: emplace keeps an existing holder, so with a taken
        // identifier this element would be left out of the table.
        const std::string suffix = identifiers_->findSuffix(tables, id, element);
        if (!suffix.empty()) {
            attribute->valueAtom_ = InternAtom(std::string(id.view()) + suffix);
            // Adds up when a suffixed value is taken again: "a_copy1_copy1" has 12. The length is
            // stored in one byte, so it stops at 255.
            attribute->idSuffixLength_ = static_cast<std::uint8_t>(
                std::min<std::size_t>(attribute->idSuffixLength_ + suffix.size(), 255));
            attribute->cachedValue_ = nullptr;
        }
        for (XMLIdentifiers::Table* table : tables) {
            if (table)
                table->elements.emplace(attribute->getValueAtom(), &element);
        }
    }
    if (identifiers_->keyDefinitions.empty())
        return;
    const auto definition = identifiers_->keyDefinitions.find(
        typeName(element.getNamespaceURI(), element.getLocalName()));
    if (definition == identifiers_->keyDefinitions.end())
        return;
    // The values may have changed since an earlier registration, and the old key would go on
    // finding this element.
    identifiers_->removeKey(element);
    identifiers_->addKey(element, makeKey(element, definition->second, getXPathEvaluator()));
}

void xqDocumentImpl::unregisterElement(xqElementImpl& element)
{
    identifiers_->removeKey(element);
    // Goes by the present values, so it must run before an attribute changes or goes; afterwards
    // the old entry is out of reach. It tries each table without asking tablesFor, as
    // Table::remove spares the entries of others.
    for (const xqAttr& attribute : element.getAttributes()) {
        if (!mayHoldId(attribute->getLocalName()))
            continue;
        identifiers_->table.remove(attribute->getValueAtom(), element);
        for (auto& family : identifiers_->families)
            family.table.remove(attribute->getValueAtom(), element);
    }
}
