#pragma once

#include "forms/engine/xml/character_data.h"
#include "forms/engine/xml/element.h"

#include <memory>
#include <unordered_map>
#include <vector>

class xqDTDSchemaImpl;
class xqXPathEvaluatorImpl;
class xqXPathNSResolverImpl;

// An XML document: the root of a tree, the maker of its nodes, and the one who knows elements by
// their identifiers. Read and written by the functions of io/.
class xqDocumentImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30214;

    static xqRef<xqDocumentImpl> create();
    ~xqDocumentImpl() override;
    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqElementImpl* getDocumentElement() const { return documentElement_; }

    // 30222 for what is no name, 30411 for a prefix without a namespace.
    xqRef<xqElementImpl> createElementNS(xqAtom namespaceURI, xqAtom qualifiedName);
    xqRef<xqAttrImpl> createAttributeNS(xqAtom namespaceURI, xqAtom qualifiedName);
    xqRef<xqCharacterDataImpl> createTextNode(const xqString& text);
    xqRef<xqCharacterDataImpl> createCDATASection(const xqString& text);
    xqRef<xqCharacterDataImpl> createComment(const xqString& text);
    xqRef<xqNodeImpl> createProcessingInstruction(xqAtom target, const xqString& data);
    xqRef<xqNodeImpl> createFragment();
    // A copy of another document's node for this one; null for kinds that have no nodes here.
    xqRef<xqNodeImpl> importNode(const xqNodeImpl& node, bool deep);

    // Which attributes hold identifiers. All versions of a namespace count as one.
    void setIdAttributeForElement(xqAtom namespaceURI, xqAtom localName, xqAtom attributeName);
    void setIdAttributeForNamespace(xqAtom namespaceURI, xqAtom attributeName);
    void addGlobalIdAttribute(xqAtom namespaceURI, xqAtom localName); // xml:id is one from the start
    bool isIdAttribute(const XMLName* element, const XMLName* attribute) const;
    // Elements of a type are found by the values that the expressions, set apart by commas, select.
    void defineKey(xqAtom namespaceURI, xqAtom localName, const xqString& expressions,
        xqRef<xqXPathNSResolverImpl> resolver);

    xqElementImpl* getElementById(xqAtom id) const;
    // By an identifier of its namespace; with the empty one, of any.
    xqElementImpl* getElementByIdNS(xqAtom namespaceURI, xqAtom id) const;
    xqElementImpl* getElementByKey(const std::vector<xqAtom>& key) const;
    bool isIdRegistered(xqAtom id) const;
    // With all elements below. A second element of the same identifier gets another: "a_copy1".
    void registerIds(xqElementImpl& element);
    void unregisterIds(xqElementImpl& element);
    void clearIdTables();

    bool isTrackingChanges() const { return isTracking_; }
    void setTrackingChanges(bool isTracking) { isTracking_ = isTracking; }

    xqDTDSchemaImpl* getDTDSchema() const; // null when the file declared nothing
    xqDTDSchemaImpl& ensureDTDSchema();
    xqXPathEvaluatorImpl& getXPathEvaluator();

    // What the parser learned of the file.
    const xqString& getSourceName() const { return sourceName_; }
    const xqString& getDeclaredEncoding() const { return declaredEncoding_; }
    std::uint64_t getSourceSize() const { return sourceSize_; }
    void setSource(const xqString& name, const xqString& encoding, std::uint64_t size);

    void setNodeValue(const xqString& value) override; // always 30215
    xqRef<xqNodeImpl> cloneNode(bool deep) const override;

private:
    friend class xqNodeImpl;
    friend class xqAttrImpl;
    friend class xqElementImpl;

    xqDocumentImpl();
    void link(xqNodeImpl& child, xqNodeImpl* reference) override;
    void unlink(xqNodeImpl& child) override;
    void adopt(xqNodeImpl& node); // one without a parent
    void release(xqNodeImpl& node);

    struct Identifiers;

    xqElementImpl* documentElement_ = nullptr;
    xqNodeImpl* firstDetached_ = nullptr;
    std::unique_ptr<Identifiers> identifiers_;
    xqRef<xqDTDSchemaImpl> dtdSchema_;
    xqRef<xqXPathEvaluatorImpl> evaluator_;
    xqString sourceName_;
    xqString declaredEncoding_;
    std::uint64_t sourceSize_ = 0;
    bool isTracking_ = true;
    bool isDestroyed_ = false;
};

using xqDocument = xqRef<xqDocumentImpl>;
