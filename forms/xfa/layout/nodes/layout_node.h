#pragma once

#include "forms/xfa/layout/box/box_model.h"

class XFALayout;

// A subform that lays out its children as a table's row, or a group of choices that is one.
bool IsXFARow(const XFANodeImpl& formNode);

// A laid-out piece of an object of an XFA form. Its parent and its children are such pieces too.
//
// An object that goes on in another content area has a piece in each, linked in their order. The
// links hold nothing; a node that ends leaves the chain. The first piece listens to the form node,
// so the way from a form node to its pieces is short, and they hear of a change once.
//
// Lengths are in thousandths of a point. Inside a subform or an exclusion group, a position counts
// from the parent's content rectangle, elsewhere from its nominal one.
class XFALayoutNodeImpl : public XFATreeImpl {
public:
    XFA_CLASS_ID(31491, XFATreeImpl)

    explicit XFALayoutNodeImpl(XFANodeImpl& formNode, XFABoxModel box = {});
    ~XFALayoutNodeImpl() override;

    const XFANode& getFormNode() const { return formNode_; } // never null
    const XFABoxModel& getBoxModel() const { return box_; } // may be empty
    virtual void setBoxModel(XFABoxModel box);

    // The tree. These measure no subtree, as pieces move often; nobody checks for a loop.

    XFALayoutNodeImpl* getParent() const { return asNode(XFATreeImpl::getParent()); }
    XFALayoutNodeImpl* getFirstChild() const { return asNode(XFATreeImpl::getFirstChild()); }
    XFALayoutNodeImpl* getLastChild() const { return asNode(XFATreeImpl::getLastChild()); }
    XFALayoutNodeImpl* getNextSibling() const { return asNode(XFATreeImpl::getNextSibling()); }
    XFALayoutNodeImpl* getPreviousSibling() const
    {
        return asNode(XFATreeImpl::getPreviousSibling());
    }
    XFAChildRange<XFALayoutNodeImpl> children() const { return XFAChildRange{getFirstChild()}; }
    void appendChild(XFATreeImpl& child, XFAValidate validate = XFAValidate::yes) override;
    void insertChild(
        XFATreeImpl& child, XFATreeImpl& before, XFAValidate validate = XFAValidate::yes) override;
    void remove(XFADispatchers dispatchers = XFADispatchers::release) override;
    // Moves the first one and all behind it to the end of the other's.
    void moveChildrenTo(XFALayoutNodeImpl& target, XFALayoutNodeImpl* first);

    // Places

    const xqMeasurePoint& getPosition() const { return position_; } // in its parent
    virtual void setPosition(const xqMeasurePoint& position) { position_ = position; }
    const xqMeasurement& getX() const { return position_.x; }
    const xqMeasurement& getY() const { return position_.y; }
    void setX(const xqMeasurement& x) { setPosition({x, position_.y}); }
    void setY(const xqMeasurement& y) { setPosition({position_.x, y}); }
    xqMeasurePoint getAbsolutePosition() const; // on its page
    void placeByAnchor(); // where the form node's x, y and anchor say

    // In its own coordinates, or in those of its position. All 0 without a box, either way.
    xqMeasureRect getNominalExtent(bool inParent = false) const;
    xqMeasureRect getInflatedExtent(bool inParent = false) const;
    xqMeasureRect getMarginExtent(bool inParent = false) const;
    xqMeasureRect getContentExtent(bool inParent = false) const;
    xqMeasureRect getWidgetExtent(bool inParent = false) const;
    xqMeasureRect getCaptionExtent(bool inParent = false) const;
    xqMeasurement getWidth() const { return box_ ? box_->getWidth() : xqMeasurement(); }
    xqMeasurement getHeight() const { return box_ ? box_->getHeight() : xqMeasurement(); }
    // From this piece to the whole object.
    xqMeasurePoint toWholeContentPoint(const xqMeasurePoint& point) const;
    xqMeasurePoint toWholeCaptionPoint(const xqMeasurePoint& point) const;

    // Pieces

    // `next` is in no chain yet.
    void linkNextPiece(XFALayoutNodeImpl& next);
    void unlinkPiece();
    XFALayoutNodeImpl* getNextPiece() const { return nextPiece_; }
    XFALayoutNodeImpl* getPreviousPiece() const { return previousPiece_; }
    bool isSplit() const { return nextPiece_ || previousPiece_; }
    XFALayoutNodeImpl* getFirstPiece();
    XFALayoutNodeImpl* getLastPiece();

    // What it is

    XFALayoutNodeImpl* getPageNode(); // at or above it; null when it stands on none
    XFALayoutNodeImpl* getContentAreaNode(); // likewise
    bool isPageAreaContent() const; // on a page, outside its content areas
    bool isRow() const { return IsXFARow(*formNode_); }
    bool isPositionedSubform() const;
    bool isTable() const;
    bool isInTableRow() const { return getParent() && getParent()->isRow(); }
    bool isRootSubform() const;
    XFALayoutNodeImpl* findRootSubformNode(); // at or above it, or in its content area; or null

    // Whether it must be laid out again; with `deep`, or anything below it. Plain nodes never.
    virtual bool isDirty(bool deep) const;
    virtual bool isClean(bool deep) const;
    virtual void clearDirty(bool deep);

    xqAtom getName() override { return formNode_->getName(); }
    void setName(xqAtom) override { }

protected:
    // A child brings its marks, or takes them away.
    virtual void childAttached(const XFALayoutNodeImpl& /* child */) { }
    virtual void childWillLeave(const XFALayoutNodeImpl& /* child */) { }

private:
    friend class XFALayout;
    static XFALayoutNodeImpl* asNode(XFATreeImpl* tree)
    {
        return static_cast<XFALayoutNodeImpl*>(tree);
    }
    void leaveChain();

    XFANode formNode_;
    XFABoxModel box_;
    xqMeasurePoint position_;
    XFALayoutNodeImpl* nextPiece_ = nullptr;
    XFALayoutNodeImpl* previousPiece_ = nullptr;
    std::size_t pageIndex_ = 0; // of a page: where the layout that holds it has it
};

using XFALayoutNode = xqRef<XFALayoutNodeImpl>;
