#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/object_list.h"
#include "forms/engine/base/objects.h"

#include <cstddef>
#include <cstdint>

class xqDocumentImpl;
class xqElementImpl;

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

// A name in a namespace. Equal names share one record, so nodes hold one pointer and compare it.
struct XMLName {
    xqAtom namespaceURI; // the empty atom for none
    xqAtom qualifiedName; // as it is written
    xqAtom localName; // after the first colon
    xqAtom prefix; // before it; the empty atom for none

    bool isPrefixed() const { return !prefix.isEmpty(); }
    // "xmlns" and "xmlns:..."
    bool isNamespaceDeclaration = false;
};
const XMLName* GetXMLName(xqAtom namespaceURI, xqAtom qualifiedName);

// A node of an XML document. It lives as long as an xqNode points at it or its parent does; a node
// without a parent is no one's but the holder's. Nodes don't keep their document alive: once that is
// gone, they have none.
//
// What can't stand where it is put raises 30211, a node of another document 30212, a change of a
// read-only node 30215, and a reference to what is no child 30216; nothing has changed then.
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
    // Of elements and attributes. 30222 for what is no name; 30411, with the new name in place, for a
    // prefix without a namespace.
    virtual void setNodeName(xqAtom qualifiedName);

    virtual xqString getNodeValue() const { return value_; } // empty for elements
    virtual void setNodeValue(const xqString& value);

    // Null for the document itself and for nodes that outlived it.
    xqDocumentImpl* getOwnerDocument() const;
    xqNodeImpl* getParentNode() const { return parent_; } // null for an attribute
    xqNodeImpl* getFirstChild() const { return firstChild_; }
    xqNodeImpl* getLastChild() const { return lastChild_; }
    xqNodeImpl* getPreviousSibling() const { return previous_; }
    xqNodeImpl* getNextSibling() const { return next_; }
    bool hasChildNodes() const { return firstChild_; }
    // Both walk the children.
    xqNodeImpl* item(std::size_t index) const;
    std::size_t getLength() const;
    // The next node in document order below the root; null at its end. Deep trees are walked with it,
    // not by recursion.
    xqNodeImpl* getNextInTree(const xqNodeImpl* root, bool intoChildren = true) const;

    // A child that is in a tree moves; of a fragment, all its children. Without a reference, at the
    // end.
    xqRef<xqNodeImpl> insertBefore(xqRef<xqNodeImpl> child, xqNodeImpl* reference);
    xqRef<xqNodeImpl> appendChild(xqRef<xqNodeImpl> child)
    {
        return insertBefore(std::move(child), nullptr);
    }
    xqRef<xqNodeImpl> replaceChild(xqRef<xqNodeImpl> child, xqNodeImpl* old); // returns the old one
    xqRef<xqNodeImpl> removeChild(xqNodeImpl* child);
    // Neither read-only nor marked nor changed; attributes are always cloned.
    virtual xqRef<xqNodeImpl> cloneNode(bool deep) const = 0;

    bool isReadOnly() const { return isReadOnly_; }
    virtual void setReadOnly(bool isReadOnly, bool deep);

    // Marked and excluded nodes aren't written, unless the options ask for the marked ones or for
    // those to keep. Clearing a mark clears it on the ancestors, too.
    bool isMarked() const { return isMarked_; }
    bool isKeepMark() const { return isKept_; }
    bool isExcluded() const { return isExcluded_; }
    void setMarked(bool isMarked, bool deep);
    void setKeepMark(bool isKept, bool deep);
    void setExcluded(bool isExcluded, bool deep);
    // The writer indents nothing inside.
    bool keepsLayout() const { return keepsLayout_; }
    void setKeepLayout(bool keepsLayout) { keepsLayout_ = keepsLayout; }

    // Changes since the last clearing, while the document tracks them.
    bool isDirty() const { return isDirty_; }
    bool isDirtyBelow() const { return isDirtyBelow_; }
    void clearDirty(); // with all descendants

    // Of white space alone, or empty; false for other kinds than text.
    bool isWhitespaceText() const;
    void removeWhitespaceChildren(bool tracksChanges);
    // Makes one text of all text children, wherever they stand; null without any.
    xqNodeImpl* mergeTextChildren();

    // The object that stands for this node elsewhere; it holds the node, not the other way round.
    xqObjImpl* getAttachedObject() const { return attached_; }
    void setAttachedObject(xqObjImpl* object, bool wantsChanges);

protected:
    friend class xqDocumentImpl;
    friend class xqElementImpl;

    xqNodeImpl(XMLNodeType type, xqDocumentImpl* document, const XMLName* name, const xqString& value);
    xqNodeImpl(const xqNodeImpl& other);

    // Links without any checks, for those who build trees.
    virtual void link(xqNodeImpl& child, xqNodeImpl* reference);
    virtual void unlink(xqNodeImpl& child);
    void markDirty();
    void checkWritable() const;

private:
    xqDocumentImpl* document_;
    xqNodeImpl* parent_ = nullptr; // of an attribute: its element
    xqNodeImpl* firstChild_ = nullptr;
    xqNodeImpl* lastChild_ = nullptr;
    // Nodes without a parent stand in a list of their document, so that it can take leave of them.
    xqNodeImpl* previous_ = nullptr;
    xqNodeImpl* next_ = nullptr;
    const XMLName* name_;
    xqString value_;
    xqObjImpl* attached_ = nullptr;
    XMLNodeType type_;
    bool isReadOnly_ : 1 = false;
    bool isMarked_ : 1 = false;
    bool isKept_ : 1 = false;
    bool isExcluded_ : 1 = false;
    bool isOpen_ : 1 = false; // still being parsed
    bool keepsLayout_ : 1 = false;
    bool isDirty_ : 1 = false;
    bool isDirtyBelow_ : 1 = false;
    bool wantsChanges_ : 1 = false;
};

using xqNode = xqRef<xqNodeImpl>;
