/*
 * Keeps an element's list of attributes and what hangs on it: namespace declarations, identifiers,
 * nil marks and moves between namespaces. The public setters and removers check that the node is
 * writable, mark it dirty and alter the list inside xqDocumentImpl::keepIds, so that the
 * document's identifiers follow the change. An attribute points back to its element without owning
 * it, so whatever alters the list also sets or clears that pointer. Copying and addAttribute skip
 * the search for a namesake and rely on names that are already distinct.
 */
#include "forms/engine/xml/element.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/document.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/engine/xml/xml_error_ids.h"

#include <algorithm>

namespace {

// An attribute without a prefix is found with the empty namespace as well.
bool isNamed(const XMLName& name, xqAtom namespaceURI, xqAtom localName)
{
    // An attribute k in the namespace "n" is found with "n" and with the empty namespace, but p:k
    // in "n" only with "n".
    return name.localName == localName
        && (name.namespaceURI == namespaceURI || (namespaceURI == ""_xa && !name.isPrefixed()));
}

}

xqAttrImpl::xqAttrImpl(Owner& owner, const XMLName* name, xqAtom value)
    : xqNodeImpl(XMLNodeType::attribute, owner, name)
    , valueAtom_(value ? value : ""_xa)
{
}

xqNode xqAttrImpl::copyAlone(Owner& owner) const
{
    return new xqAttrImpl(owner, getName(), valueAtom_);
}

xqElementImpl* xqAttrImpl::getOwnerElement() const
{
    return asElement(parent_);
}

void xqAttrImpl::setValueAtom(xqAtom value)
{
    checkWritable();
    // Taken out first, so that this reference to the cached object is dropped only when the
    // function returns and the new value stands.
    const xqObjRef outdated = std::move(cachedValue_);
    xqDocumentImpl::keepIds(getOwnerElement(), getLocalName(), [&] {
        // Another value no longer ends in the characters the document added; setting the same one
        // again keeps their count.
        if (valueAtom_ != value)
            idSuffixLength_ = 0;
        valueAtom_ = value ? value : ""_xa;
        markDirty();
    });
}

bool xqAttrImpl::isNil() const
{
    constexpr std::string_view start = "http://www.w3.org/";
    constexpr std::string_view end = "/XMLSchema-instance";
    if (getLocalName() != "nil"_xa && getLocalName() != "null"_xa)
        return false;
    const std::string_view uri = getNamespaceURI().view();
    // The parts have 18 and 19 characters, so more than 37 leave at least one between them, such
    // as a year. Without the test for length, a URI could pass in which both parts share one
    // slash.
    return uri.size() > start.size() + end.size() && uri.starts_with(start) && uri.ends_with(end);
}

xqElementImpl::xqElementImpl(Owner& owner, const XMLName* name)
    : xqNodeImpl(XMLNodeType::element, owner, name)
{
}

xqElementImpl::~xqElementImpl()
{
    // Others may still hold these attributes, whose parent pointers would be left dangling.
    for (const xqAttr& attribute : attributes_)
        attribute->parent_ = nullptr;
}

xqNode xqElementImpl::copyAlone(Owner& owner) const
{
    const xqElement copy(new xqElementImpl(owner, getName()));
    if (&owner == owner_)
        copy->sourceLine_ = sourceLine_;
    copy->attributes_.reserve(attributes_.size());
    for (const xqAttr& attribute : attributes_) {
        const xqAttr& copied = copy->attributes_.emplace_back(
            new xqAttrImpl(owner, attribute->getName(), attribute->valueAtom_));
        copied->copyMarks(*attribute);
        copied->parent_ = copy.get();
    }
    return copy;
}

xqAttrImpl* xqElementImpl::getAttributeNodeNS(xqAtom namespaceURI, xqAtom localName) const
{
    // A declaration has the local name of its prefix, and must not hide the attribute of that name.
    xqAttrImpl* declaration = nullptr;
    for (const xqAttr& attribute : attributes_) {
        if (!isNamed(*attribute->getName(), namespaceURI, localName))
            continue;
        // With xmlns:k="u" and k="1" in either order, "k" finds "1"; the declaration answers only
        // when there is no other k.
        if (!attribute->isNamespaceDeclaration())
            return attribute.get();
        if (!declaration)
            declaration = attribute.get();
    }
    return declaration;
}

xqAtom xqElementImpl::getAttributeValueNS(xqAtom namespaceURI, xqAtom localName) const
{
    const xqAttrImpl* attribute = getAttributeNodeNS(namespaceURI, localName);
    return attribute ? attribute->getValueAtom() : ""_xa;
}

xqAttrImpl* xqElementImpl::getNamespaceDeclaration(xqAtom prefix) const
{
    for (const xqAttr& attribute : attributes_) {
        if (attribute->isNamespaceDeclaration() && attribute->getLocalName() == prefix)
            return attribute.get();
    }
    return nullptr;
}

void xqElementImpl::setAttributeNS(xqAtom namespaceURI, xqAtom qualifiedName, xqAtom value)
{
    checkWritable();
    // Comes before the element is marked, so a name that is refused changes nothing.
    const XMLName* name = GetValidXMLName(namespaceURI, qualifiedName, true);
    markDirty();
    putAttribute(new xqAttrImpl(*owner_, name, value));
}

void xqElementImpl::removeAttributeNS(xqAtom namespaceURI, xqAtom localName)
{
    // A null atom asks for nothing, whereas the empty one is a valid namespace to search with.
    if (!namespaceURI || !localName)
        return;
    checkWritable();
    if (xqAttrImpl* attribute = getAttributeNodeNS(namespaceURI, localName))
        removeAttributeNode(attribute);
}

xqAttr xqElementImpl::setAttributeNode(xqAttr attribute)
{
    checkWritable();
    if (attribute->owner_ != owner_)
        ThrowEngineError(XMLError::ofOtherDocument);
    // Must come before the search in putAttribute: an attribute that already stands in this
    // element would otherwise be found as its own namesake, and one of another element would be
    // listed twice.
    attribute->leaveParent();
    markDirty();
    return putAttribute(std::move(attribute));
}

xqAttr xqElementImpl::putAttribute(xqAttr attribute)
{
    const XMLName& name = *attribute->getName();
    // Setting k without a namespace also replaces an unprefixed k that has one. The second
    // condition keeps xmlns:k and k apart, so neither takes the other's place.
    const auto place = std::ranges::find_if(attributes_, [&](const xqAttr& other) {
        return isNamed(*other->getName(), name.namespaceURI, name.localName)
            && other->isNamespaceDeclaration() == name.isNamespaceDeclaration;
    });
    xqDocumentImpl::keepIds(this, name.localName, [&] {
        attribute->parent_ = this;
        if (place == attributes_.end()) {
            // Leaves null behind, which tells the caller that nothing was replaced. In the other
            // branch the swap leaves the former attribute there instead.
            attributes_.push_back(std::exchange(attribute, nullptr));
        } else {
            std::swap(*place, attribute);
            attribute->parent_ = nullptr;
        }
    });
    return attribute;
}

xqAttr xqElementImpl::removeAttributeNode(xqAttrImpl* attribute)
{
    checkWritable();
    const auto place = std::ranges::find(attributes_, attribute, &xqAttr::get);
    if (place == attributes_.end())
        ThrowEngineError(XMLError::notAChild);
    markDirty();
    xqAttr removed;
    xqDocumentImpl::keepIds(this, attribute->getLocalName(), [&] {
        // Moved out before the erase, so the node lives on for the caller.
        removed = std::move(*place);
        attributes_.erase(place);
        removed->parent_ = nullptr;
    });
    return removed;
}

xqAttrImpl& xqElementImpl::addAttribute(const XMLName* name, xqAtom value)
{
    markDirty();
    xqAttrImpl& attribute = *attributes_.emplace_back(new xqAttrImpl(*owner_, name, value));
    // The parent is set within keepIds, as in putAttribute, so the new attribute counts as an
    // identifier where its name makes it one.
    xqDocumentImpl::keepIds(this, name->localName, [&] { attribute.parent_ = this; });
    return attribute;
}

std::vector<xqElement> xqElementImpl::getElementsByTagNameNS(
    xqAtom namespaceURI, xqAtom localName) const
{
    const bool anyNamespace = namespaceURI == "*"_xa;
    const bool anyName = localName == "*"_xa;
    std::vector<xqElement> found;
    for (xqNodeImpl* node = getFirstChild(); node; node = node->getNextInTree(this)) {
        if (node->isElement() && (anyName || node->getLocalName() == localName)
            && (anyNamespace || node->getNamespaceURI() == namespaceURI))
            found.emplace_back(static_cast<xqElementImpl*>(node));
    }
    return found;
}

void xqElementImpl::normalize()
{
    const auto isPlainText
        = [](const xqNodeImpl* node) { return node && node->getNodeType() == XMLNodeType::text; };
    for (xqNodeImpl* node = getFirstChild(); node; node = node->getNextInTree(this)) {
        if (!isPlainText(node) || !isPlainText(node->getNextSibling()))
            continue;
        // The first text takes the data of the whole run and stays in the tree, so the walk can go
        // on from it: "a", "b", "c" become "abc" in the first node. CDATA sections end a run.
        auto& text = static_cast<xqCharacterDataImpl&>(*node);
        xqString joined = text.getData();
        for (xqNodeImpl* next = node->next_; isPlainText(next); next = next->next_)
            joined.append(static_cast<xqCharacterDataImpl*>(next)->getData());
        // Written once for the run, and before the neighbours go, so their data is never missing
        // from the tree.
        text.setDataIfChanged(joined);
        while (isPlainText(node->next_))
            node->parent_->remove(*node->next_);
    }
}

xqElement xqElementImpl::transformWithStylesheet(
    xqStreamFile& stylesheet, xqStreamFile* output) const
{
    const xqDocument document(getOwnerDocument());
    if (!document)
        ThrowEngineError(EngineError::internal);
    const xqCompiledStylesheet compiled(stylesheet);
    xqMemoryStreamFile input;
    SaveXML(*document, input, this);
    // Writing left the position at the end, and the processor has to read from the start.
    input.seek(0);
    xqMemoryStreamFile ownOutput;
    if (!output)
        output = &ownOutput;
    compiled.transform(input, *output);
    output->seek(0);
    const xqElement container = ParseXMLFragment(*document, *output);
    xqNodeImpl* child = container->getFirstChild();
    // The output may begin with comments or texts, which are skipped.
    while (child && !child->isElement())
        child = child->getNextSibling();
    // Holds the element before it is taken out of the container, which is dropped on return.
    const xqElement result(asElement(child));
    if (result)
        container->remove(*result);
    return result;
}

xqAttrImpl* xqElementImpl::getNilAttribute() const
{
    const auto nil = std::ranges::find_if(attributes_, [](const xqAttr& a) { return a->isNil(); });
    return nil == attributes_.end() ? nullptr : nil->get();
}

void xqElementImpl::setNil(xqAtom value)
{
    // An existing mark keeps its name and namespace, whatever the year; only its value changes.
    if (xqAttrImpl* nil = getNilAttribute())
        nil->setValueAtom(value);
    else
        setAttributeNS("http://www.w3.org/2001/XMLSchema-instance"_xa, "xsi:nil"_xa, value);
}

namespace {

void moveToNamespace(xqNodeImpl& node, xqAtom namespaceURI, const XMLNamespaceMove& move)
{
    // Read again after the node is renamed, so a name must outlive its use by the node.
    const XMLName* old = node.getName();
    xqElementImpl* element = asElement(&node);
    // No namespace can have a prefix.
    const bool hasPrefix = !namespaceURI.isEmpty();
    const bool dropsPrefix = element && (move.dropsPrefix || (old->isPrefixed() && !hasPrefix));
    const auto nameOf = [&](const XMLName& name, bool isPrefixed) {
        return GetXMLName(namespaceURI, isPrefixed ? name.qualifiedName : name.localName);
    };
    node.setName(nameOf(*old, hasPrefix && !dropsPrefix));

    xqElementImpl* owner = element ? element : static_cast<xqAttrImpl&>(node).getOwnerElement();
    // With keepsDeclarations, the attributes that share the element's prefix stay in their old
    // namespace as well.
    if (move.keepsDeclarations || !owner)
        return;
    // Attributes with the element's prefix relied on the same declaration, so they move along:
    // when p:x goes from "u" to "n", so does its p:k.
    if (element && !old->prefix.isEmpty()) {
        for (const xqAttr& attribute : element->getAttributes()) {
            if (!attribute->isNamespaceDeclaration() && attribute->getPrefix() == old->prefix)
                attribute->setName(nameOf(*attribute->getName(), hasPrefix));
        }
    }
    // The attribute gave up its prefix, but its element or other attributes may still use the
    // declaration.
    if (!element && old->isPrefixed() && !hasPrefix)
        return;
    const auto removeDeclaration = [&](xqAtom prefix) {
        if (xqAttrImpl* declaration = owner->getNamespaceDeclaration(prefix))
            owner->removeAttributeNode(declaration);
    };
    const xqAtom declared = old->prefix.isEmpty() ? "xmlns"_xa : old->prefix;
    // Without a prefix the element would fall under a default declaration of its own, so that one
    // goes together with the prefix's.
    if (dropsPrefix) {
        removeDeclaration(declared);
        removeDeclaration("xmlns"_xa);
    } else if (xqAttrImpl* declaration = owner->getNamespaceDeclaration(declared)) {
        declaration->setValueAtom(namespaceURI);
    }
}

}

void SetNamespaceURI(xqNodeImpl& node, xqAtom namespaceURI, const XMLNamespaceMove& move)
{
    if (!node.isElement() && node.getNodeType() != XMLNodeType::attribute)
        return;
    moveToNamespace(node, namespaceURI, move);
    // Steps on before each use, so the node itself isn't moved twice; the walk ends with its
    // subtree.
    for (xqNodeImpl* child = &node; move.deep && (child = child->getNextInTree(&node));) {
        if (child->isElement())
            moveToNamespace(*child, namespaceURI, move);
    }
}
