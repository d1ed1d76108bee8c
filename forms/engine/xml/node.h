#pragma once

#include "forms/engine/base/objects.h"
#include "forms/engine/xml/xml_name.h"

#include <cstddef>
#include <cstdint>

class xqDocumentImpl;

// The numbers of the W3C's DOM.
enum class XMLNodeType : std::uint8_t {
    element = 1,
    attribute = 2,
    text = 3,
    cdataSection = 4,
    entityReference = 5,
    entity = 6,
    processingInstruction = 7,
    comment = 8,
    document = 9,
    documentType = 10,
    documentFragment = 11,
    notation = 12,
};

// A node of an XML document. It lives as long as an xqNode points at it or its parent does; a node
// without a parent is no one's but the holder's. Nodes don't keep their document alive: once that
// is gone, they have none.
//
// What can't stand where it is put raises XMLError::invalidPlace, a node of another document
// ofOtherDocument, a change of a read-only node readOnly, and a reference to what is no child
// notAChild; nothing has changed then.
class xqNodeImpl : public xqObjImpl {
public:
    static constexpr xqClassId classId = 30208;

    ~xqNodeImpl() override;
    bool isKindOf(xqClassId id) const override { return id == classId || xqObjImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    XMLNodeType getNodeType() const { return type_; }
    bool isElement() const { return type_ == XMLNodeType::element; }
    bool isText() const { return type_ == XMLNodeType::text || type_ == XMLNodeType::cdataSection; }

    const XMLName* getName() const { return name_; }
    xqAtom getNodeName() const { return name_->qualifiedName; }
    xqAtom getLocalName() const { return name_->localName; }
    xqAtom getNamespaceURI() const { return name_->namespaceURI; }
    xqAtom getPrefix() const { return name_->prefix; }
    // Renames elements and attributes. XMLError::invalidName for what is no name; unboundPrefix,
    // with the new name in place, for a prefix without a namespace.
    void setNodeName(xqAtom qualifiedName);
    void setName(const XMLName* name); // without any checks
    // What the prefix stands for at this node: the empty atom when nothing declares it. "xmlns"
    // asks for the default namespace.
    xqAtom lookupNamespaceURI(xqAtom prefix) const;

    virtual xqString getNodeValue() const; // empty for nodes that have none
    virtual void setNodeValue(const xqString& value); // XMLError::readOnly for those

    // Null for the document itself and for nodes that outlived it.
    xqDocumentImpl* getOwnerDocument() const
    {
        return type_ == XMLNodeType::document ? nullptr : document();
    }
    // Null for an attribute.
    xqNodeImpl* getParentNode() const
    {
        return type_ == XMLNodeType::attribute ? nullptr : parent_;
    }
    xqNodeImpl* getFirstChild() const { return firstChild_; }
    xqNodeImpl* getLastChild() const { return firstChild_ ? firstChild_->previous_ : nullptr; }
    xqNodeImpl* getPreviousSibling() const
    {
        return parent_ && parent_->firstChild_ != this ? previous_ : nullptr;
    }
    xqNodeImpl* getNextSibling() const { return next_; }
    bool hasChildNodes() const { return firstChild_; }
    // Both walk the children.
    xqNodeImpl* item(std::size_t index) const;
    std::size_t getLength() const;
    // The next node in document order below the root; null at its end. Deep trees are walked with
    // it, not by recursion.
    xqNodeImpl* getNextInTree(const xqNodeImpl* root, bool intoChildren = true) const;

    // A child that is in a tree moves; of a fragment, all its children. Without a reference, at the
    // end. An attribute becomes one of the element.
    xqRef<xqNodeImpl> insertBefore(xqRef<xqNodeImpl> child, xqNodeImpl* reference);
    xqRef<xqNodeImpl> appendChild(xqRef<xqNodeImpl> child)
    {
        return insertBefore(std::move(child), nullptr);
    }
    xqRef<xqNodeImpl> replaceChild(xqRef<xqNodeImpl> child, xqNodeImpl* old); // returns the old one
    xqRef<xqNodeImpl> removeChild(xqNodeImpl* child); // null for null
    // Neither read-only nor marked nor changed; attributes are always cloned.
    xqRef<xqNodeImpl> cloneNode(bool deep) const;

    bool isReadOnly() const { return isReadOnly_; }
    void setReadOnly(bool isReadOnly, bool deep); // the attributes as well

    // Marked and excluded nodes aren't written, unless the options ask for the marked ones or for
    // those to keep. Clearing a mark clears it on the ancestors, too.
    bool isMarked() const { return marks_ & marked; }
    bool isKeepMark() const { return marks_ & kept; }
    bool isExcluded() const { return marks_ & excluded; }
    void setMarked(bool isMarked, bool deep) { setMark(marked, isMarked, deep, deep); }
    // Setting these always covers the whole subtree.
    void setKeepMark(bool isKept, bool deep) { setMark(kept, isKept, deep, deep || isKept); }
    void setExcluded(bool isExcluded, bool deep)
    {
        setMark(excluded, isExcluded, deep, deep || isExcluded);
    }
    // The writer indents nothing inside.
    bool keepsLayout() const { return keepsLayout_; }
    void setKeepLayout(bool keepsLayout) { keepsLayout_ = keepsLayout; }
    // Still being read: its content may be missing.
    bool isOpen() const { return isOpen_; }
    void setOpen(bool isOpen) { isOpen_ = isOpen; }

    // Changes since the last clearing, while the document tracks them.
    bool isDirty() const { return isDirty_; }
    bool isDirtyBelow() const { return isDirtyBelow_; }
    void markDirty();
    void clearDirty(); // with all descendants

    // Whether it is a text of white space alone, or empty; false for other kinds than text.
    bool isWhitespaceText() const;
    void removeWhitespaceChildren(bool tracksChanges);
    // Makes one text of all text children, wherever they stand; null without any.
    xqNodeImpl* mergeTextChildren();

    // The object that stands for this node elsewhere; it holds the node, not the other way round. A
    // peer that wants changes tells its listeners "Dirtied".
    xqObjImpl* getAttachedObject() const { return attached_; }
    void setAttachedObject(xqObjImpl* object, bool wantsChanges);

protected:
    friend class xqDocumentImpl;
    friend class xqElementImpl;
    friend class xqAttrImpl;
    friend class xqCharacterDataImpl;

    // What the nodes of a document know of it; the last of them takes it down.
    struct Owner {
        xqDocumentImpl* document; // null once it is gone
        std::size_t nodes = 0;
    };

    xqNodeImpl(XMLNodeType type, Owner& owner, const XMLName* name);
    xqNodeImpl(const xqNodeImpl&) = delete;

    // Without its children, for that document.
    virtual xqRef<xqNodeImpl> copyAlone(Owner& owner) const = 0;
    xqRef<xqNodeImpl> copyTree(Owner& owner, bool deep) const;

    void copyMarks(const xqNodeImpl& other);

    xqDocumentImpl* document() const { return owner_->document; } // of a document: itself
    void checkWritable() const;

private:
    enum Mark : std::uint8_t { marked = 1, kept = 2, excluded = 4 };

    void setMark(Mark mark, bool isSet, bool deep, bool coversSubtree);
    void setMarkHere(Mark mark, bool isSet);
    void checkInsertion(
        const xqNodeImpl& child, const xqNodeImpl* reference, const xqNodeImpl* replaced) const;
    bool isInside(const xqNodeImpl& node) const;
    void insert(xqNodeImpl& child, xqNodeImpl* reference);
    void leaveParent();
    void remove(xqNodeImpl& child);
    // The links alone.
    void link(xqNodeImpl& child, xqNodeImpl* reference);
    void unlink(xqNodeImpl& child);
    template <class Action> void forEachAttribute(Action action) const;

    // Large documents have millions of nodes. The small members stand first, where the base class
    // leaves room.
    XMLNodeType type_;
    std::uint8_t marks_ = 0;
    bool isReadOnly_ : 1 = false;
    bool isOpen_ : 1 = false;
    bool keepsLayout_ : 1 = false;
    bool isDirty_ : 1 = false;
    bool isDirtyBelow_ : 1 = false;
    bool wantsChanges_ : 1 = false;
    bool isConnected_ : 1 = false; // an element in the document's tree, which knows its identifiers
    bool isOnDisk_ : 1 = false; // a text that isn't loaded
    std::uint8_t idSuffixLength_ = 0; // of an attribute
    Owner* owner_;
    xqNodeImpl* parent_ = nullptr; // of an attribute: its element
    xqNodeImpl* firstChild_ = nullptr;
    xqNodeImpl* previous_ = nullptr; // of the first child: the last one
    xqNodeImpl* next_ = nullptr;
    const XMLName* name_;
    xqObjImpl* attached_ = nullptr;
};

static_assert(sizeof(xqNodeImpl) == 72);

using xqNode = xqRef<xqNodeImpl>;
