#pragma once

#include "forms/engine/xml/character_data.h"
#include "forms/engine/xml/element.h"

#include <memory>
#include <vector>

class XMLIdentifiers;
class xqDTDSchemaImpl;
class xqXPathEvaluatorImpl;
class xqXPathNSResolverImpl;

// Nodes on their way: inserting it moves its children.
class xqDocumentFragmentImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30215;

    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

private:
    friend class xqDocumentImpl;
    explicit xqDocumentFragmentImpl(Owner& owner);
    xqNode copyAlone(Owner& owner) const override { return new xqDocumentFragmentImpl(owner); }
};

// An XML document: the root of a tree, the maker of its nodes, and the one who knows elements by
// their identifiers. Read and written by the functions of io/.
class xqDocumentImpl final : public xqNodeImpl {
public:
    static constexpr xqClassId classId = 30214;

    static xqRef<xqDocumentImpl> create();
    ~xqDocumentImpl() override;
    bool isKindOf(xqClassId id) const override { return id == classId || xqNodeImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    xqElementImpl* getDocumentElement() const; // null when there is none yet

    // XMLError::invalidName for what is no name, unboundPrefix for a prefix without a namespace.
    xqRef<xqElementImpl> createElementNS(xqAtom namespaceURI, xqAtom qualifiedName);
    xqRef<xqAttrImpl> createAttributeNS(xqAtom namespaceURI, xqAtom qualifiedName);
    xqRef<xqCharacterDataImpl> createTextNode(const xqString& text);
    xqRef<xqCharacterDataImpl> createCDATASection(const xqString& text);
    xqRef<xqCharacterDataImpl> createComment(const xqString& text);
    xqRef<xqProcessingInstructionImpl> createProcessingInstruction(
        xqAtom target, const xqString& data);
    xqRef<xqDocumentFragmentImpl> createFragment();
    // For those who build a tree and know that it is right: the new node stands at the parent's
    // end.
    xqElementImpl& createElementIn(xqNodeImpl& parent, const XMLName* name);
    xqCharacterDataImpl& createTextIn(xqNodeImpl& parent, const xqString& text,
        XMLNodeType type = XMLNodeType::text); // or a CDATA section or comment
    // A copy for this document of a node of any. XMLError::invalidPlace for documents.
    xqNode importNode(const xqNodeImpl& node, bool deep);

    // Which attributes hold identifiers. All versions of a namespace count as one.
    void setIdAttributeForElement(xqAtom namespaceURI, xqAtom localName, xqAtom attributeName);
    void setIdAttributeForNamespace(xqAtom namespaceURI, xqAtom attributeName);
    void addGlobalIdAttribute(
        xqAtom namespaceURI, xqAtom localName); // xml:id is one from the start
    bool isIdAttribute(const XMLName& element, const XMLName& attribute) const;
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

private:
    friend class xqNodeImpl;
    friend class xqAttrImpl;
    friend class xqElementImpl;

    xqDocumentImpl();
    xqNode copyAlone(Owner& owner) const override;

    // An element with all below comes into the document's tree, or leaves it.
    void connect(xqElementImpl& element);
    void disconnect(xqElementImpl& element);
    // Keep the identifiers of the element, if it may have any, in step with a change of its names
    // or of the attributes of that name.
    template <class Change> static void keepIds(xqElementImpl* element, Change change);
    template <class Change>
    static void keepIds(xqElementImpl* element, xqAtom attributeName, Change change);
    bool mayHoldId(xqAtom attributeName) const;
    void registerElement(xqElementImpl& element);
    void unregisterElement(xqElementImpl& element);

    std::unique_ptr<XMLIdentifiers> identifiers_;
    xqRef<xqDTDSchemaImpl> dtdSchema_;
    xqRef<xqXPathEvaluatorImpl> evaluator_;
    xqString sourceName_;
    xqString declaredEncoding_;
    std::uint64_t sourceSize_ = 0;
    bool isTracking_ = true;
};

template <class Change> void xqDocumentImpl::keepIds(xqElementImpl* element, Change change)
{
    xqDocumentImpl* document = element && element->isConnected_ ? element->document() : nullptr;
    if (document)
        document->unregisterElement(*element);
    change();
    if (document)
        document->registerElement(*element);
}

template <class Change>
void xqDocumentImpl::keepIds(xqElementImpl* element, xqAtom attributeName, Change change)
{
    xqDocumentImpl* document = element && element->isConnected_ ? element->document() : nullptr;
    keepIds(document && document->mayHoldId(attributeName) ? element : nullptr, change);
}

using xqDocument = xqRef<xqDocumentImpl>;

// Changes meanwhile are none that anybody tracks.
class XMLTrackingPause {
public:
    explicit XMLTrackingPause(xqDocumentImpl& document)
        : document_(&document)
        , wasTracking_(document.isTrackingChanges())
    {
        document.setTrackingChanges(false);
    }
    ~XMLTrackingPause() { document_->setTrackingChanges(wasTracking_); }
    XMLTrackingPause(const XMLTrackingPause&) = delete;
    XMLTrackingPause& operator=(const XMLTrackingPause&) = delete;

private:
    xqDocument document_;
    bool wasTracking_;
};
