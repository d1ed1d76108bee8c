#pragma once

#include "forms/xfa/dom/node/node.h"

#include <list>

class XFADataModelImpl;

// What data groups and data values share.
//
// A child's XML needn't stand right inside its parent's: there may be elements between them that
// are no data, and the root of a bare file stays the root of its document.
class XFADataNodeImpl : public XFANodeImpl {
public:
    ~XFADataNodeImpl() override;

    // Null for a node of any other kind, and for null.
    static XFADataNodeImpl* of(XFATreeImpl* tree);
    XFADataModelImpl* getDataModel() const; // null when it is in none

    // The node of a data description that tells what this one should be like; null while it has
    // none.
    XFADataNodeImpl* getDescription() const { return description_.get(); }
    void setDescription(XFADataNodeImpl& description);
    // Sets the description of a node that was just made, of which its parent hasn't been told yet.
    void describeNewest(XFADataNodeImpl& description) { description_ = &description; }
    // Only the description asked for it so far.
    bool isPlaceholder() const { return isPlaceholder_; }
    void setPlaceholder(bool isPlaceholder);
    // What it or one of its ancestors states; XFAError::invalidValue for a word that is none.
    std::optional<XFANullType> getDescribedNullType() const;

    // The children that have that description: how many, and the one at the index or else the last.
    // Without an index it is the first placeholder, or else the last.
    struct Bound {
        std::size_t count = 0;
        XFADataNodeImpl* node = nullptr;
    };
    Bound findBoundChildren(const XFADataNodeImpl& description, std::optional<std::size_t> index);
    // Spares a new look at all children: the one that came last follows all of its description.
    void noteNewestChild(XFANodeImpl& child);
    std::vector<XFATreeImpl*> findChildrenByName(xqAtom name)
    {
        return findChildren(name, XFABy::name);
    }

    // The form nodes that are bound to it, in the order of their coming; their listeners keep this.
    std::list<XFANodeImpl*> formNodes;

    std::uint64_t getDocumentOrder() const { return documentOrder_; }
    // With all below it; gives the next free number.
    std::uint64_t assignDocumentOrder(std::uint64_t number);

    // The element at whose end the XML of a new last child belongs; null for metadata.
    virtual xqElementImpl* prepareForChild();
    // It has come, and was made in place without anybody being told.
    virtual void noteChildAdded(XFANodeImpl& child);

    xqAtom getName() override;
    // Its XML keeps the name that it has.
    void setTreeName(xqAtom name) override;
    xqAtom getNameOverride() const { return nameOverride_; }

    bool canCreateChildByName(bool isLeaf, xqAtom name) override;
    bool checkChildAllowed(XFATag tag, std::uint16_t messageId = 0) override;
    void appendChildImpl(XFANodeImpl& child, XFAValidate validate) override;
    void insertChildImpl(XFANodeImpl& child, XFANodeImpl& before, XFAValidate validate) override;
    void detach(XFADispatchers dispatchers) override;
    void noteChildRemoved(XFANodeImpl& child) override;
    void writeXML(xqStreamFile& stream, const xqXMLSaveOptions& options) override;
    bool compareWith(XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener,
        std::uint32_t flags) override;

protected:
    XFADataNodeImpl(const XFANodeInit& init, XFATag tag);

    void renameXML(xqAtom name);
    // "xfa:dataNode" tells a loader what the element's looks don't; no atom is none.
    void declareKind(xqAtom kind);

private:
    struct BoundRows;

    xqAtom nameOverride_;
    std::uint64_t documentOrder_ = 0;
    xqRef<XFADataNodeImpl> description_;
    std::unique_ptr<BoundRows> boundRows_; // of many children
    bool isPlaceholder_ = false;
};

using XFADataNode = xqRef<XFADataNodeImpl>;

// A value takes a group's place, or a group a value's, with the same XML and children.
XFADataNode ConvertDataNodeKind(XFADataNodeImpl& node);

// Brings the XML of all that is below the node into the node's own, with the elements between that
// are no data.
class DataXMLGathering {
public:
    enum class Lasts : bool { whileThisLives, forGood };
    DataXMLGathering(XFANodeImpl& node, Lasts lasts);
    ~DataXMLGathering();
    DataXMLGathering(const DataXMLGathering&) = delete;

private:
    struct Move {
        xqNode xml;
        xqNode parent; // null for what stood nowhere
        xqNode next;
    };
    void gather(XFANodeImpl& node);

    Lasts lasts_;
    std::vector<Move> moves_;
};

// Exactly, by position, and without empty texts and declarations of namespaces.
bool CompareDataXML(const xqNodeImpl* first, const xqNodeImpl* second, CompareListener* listener,
    std::uint32_t flags);
