#pragma once

#include "forms/engine/xml/node.h"

#include <vector>

class xqElementImpl;
class xqStreamFile;

class xqAttrImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30209;

    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqElementImpl* getOwnerElement() const;
    // Values are names as well: many attributes share few of them.
    xqAtom getValueAtom() const { return valueAtom_; }
    void setValueAtom(xqAtom value);
    xqString getNodeValue() const override { return valueAtom_; }
    void setNodeValue(const xqString& value) override { setValueAtom(InternAtom(value)); }

    bool isNamespaceDeclaration() const { return getName()->isNamespaceDeclaration; }
    // "nil" or "null" in a namespace of XML Schema instances, of any year.
    bool isNil() const;
    // What another layer made of the value; dropped when that changes.
    const xqObjRef& getCachedValue() const { return cachedValue_; }
    void setCachedValue(xqObjRef value) { cachedValue_ = std::move(value); }
    // How many characters the document added to make a second identifier unique.
    std::size_t getIdSuffixLength() const { return idSuffixLength_; }

private:
    friend class xqDocumentImpl;
    friend class xqElementImpl;
    xqAttrImpl(Owner& owner, const XMLName* name, xqAtom value);
    xqNode copyAlone(Owner& owner) const override;

    xqAtom valueAtom_;
    xqObjRef cachedValue_;
};

class xqElementImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30217;

    ~xqElementImpl() override;
    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    // In the order of the file.
    const std::vector<xqRef<xqAttrImpl>>& getAttributes() const { return attributes_; }
    // Attributes are found by their local name. One without a prefix is found with the empty
    // namespace as well.
    xqAttrImpl* getAttributeNodeNS(xqAtom namespaceURI, xqAtom localName) const;
    xqAtom getAttributeValueNS(xqAtom namespaceURI, xqAtom localName) const; // empty when missing
    bool hasAttributeNS(xqAtom namespaceURI, xqAtom localName) const
    {
        return getAttributeNodeNS(namespaceURI, localName);
    }
    xqAtom getAttribute(xqAtom localName) const { return getAttributeValueNS(""_xa, localName); }
    // The attribute of this element that declares the prefix; "xmlns" asks for the default
    // namespace.
    xqAttrImpl* getNamespaceDeclaration(xqAtom prefix) const;
    // A new node takes the place of the attribute that was there.
    void setAttributeNS(xqAtom namespaceURI, xqAtom qualifiedName, xqAtom value);
    void setAttribute(xqAtom name, xqAtom value) { setAttributeNS(""_xa, name, value); }
    void removeAttributeNS(xqAtom namespaceURI, xqAtom localName); // nothing when it is missing
    // The attribute that was replaced, or null. One of another element moves.
    xqRef<xqAttrImpl> setAttributeNode(xqRef<xqAttrImpl> attribute);
    // XMLError::notAChild unless it is here.
    xqRef<xqAttrImpl> removeAttributeNode(xqAttrImpl* attribute);
    // For those who build a tree: the element has no such attribute yet, and the name is right.
    xqAttrImpl& addAttribute(const XMLName* name, xqAtom value);

    // In document order, without this element. "*" stands for any name. Later changes don't count.
    std::vector<xqRef<xqElementImpl>> getElementsByTagNameNS(
        xqAtom namespaceURI, xqAtom localName) const;
    void normalize(); // joins neighbouring texts in the whole subtree
    std::uint64_t getSourceLine() const { return sourceLine_; } // 0 when it comes from no file
    void setSourceLine(std::uint64_t line) { sourceLine_ = static_cast<std::uint32_t>(line); }

    // The first element that the stylesheet makes of this one, for the same document; null when it
    // makes none. The whole output stands in the given stream as well.
    xqRef<xqElementImpl> transformWithStylesheet(
        xqStreamFile& stylesheet, xqStreamFile* output = nullptr) const;

    xqAttrImpl* getNilAttribute() const;
    void setNil(xqAtom value);

private:
    friend class xqDocumentImpl;
    xqElementImpl(Owner& owner, const XMLName* name);
    xqNode copyAlone(Owner& owner) const override;
    // One that stands nowhere, in the place of its namesake or at the end.
    xqRef<xqAttrImpl> putAttribute(xqRef<xqAttrImpl> attribute);

    std::vector<xqRef<xqAttrImpl>> attributes_;
    std::uint32_t sourceLine_ = 0;
};

using xqElement = xqRef<xqElementImpl>;
using xqAttr = xqRef<xqAttrImpl>;

// Null for nodes of other kinds.
inline xqElementImpl* asElement(xqNodeImpl* node)
{
    return node && node->isElement() ? static_cast<xqElementImpl*>(node) : nullptr;
}
inline const xqElementImpl* asElement(const xqNodeImpl* node)
{
    return asElement(const_cast<xqNodeImpl*>(node));
}

// Moves an element or an attribute into another namespace, with the declaration it stands on.
struct XMLNamespaceMove {
    bool keepsDeclarations = false;
    bool deep = false;
    bool dropsPrefix = false;
};
void SetNamespaceURI(xqNodeImpl& node, xqAtom namespaceURI, const XMLNamespaceMove& move);
