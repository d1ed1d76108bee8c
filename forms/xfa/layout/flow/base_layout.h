#pragma once

#include "forms/xfa/layout/content/layout_object.h"
#include "forms/xfa/layout/flow/references.h"
#include "forms/xfa/layout/pagination/page_path.h"
#include "forms/xfa/layout/pagination/page_state.h"

class XFAContentAreaImpl;
class XFAFlowLayout;
class XFALayoutPageIterator;
class XFALayoutPass;

// For whom a leader or trailer is wanted: an overflow, the ends of a container, or a break.
enum class XFALeaderOwner { overflow, bookend, pageBreak };
enum class XFALeaderKind : bool { leader, trailer };

// Lays out one container, or one draw or field, during one pass. It lives on the stack of whoever
// meets that, and what lasts are the layout nodes. The layout of the enclosing container is its
// parent; what one can't answer, its parent is asked.
//
// Scripts run in the middle of it, and may add or remove any row. So all form nodes that are at
// work are held, children are taken from a snapshot, and what has left the form is passed over.
class XFABaseLayout {
public:
    XFABaseLayout(XFALayoutPass& layout, XFABaseLayout* parent) // both outlive it
        : layout_(layout)
        , parent_(parent)
    {
    }
    virtual ~XFABaseLayout() = default;
    XFABaseLayout(const XFABaseLayout&) = delete;
    XFABaseLayout& operator=(const XFABaseLayout&) = delete;

    // The whole of it.
    void layoutNode(XFALayoutPageState& state, XFANodeImpl& node);
    // What came of it: the last piece, or null.
    virtual XFALayoutNode getLastPiece() const { return nullptr; }

    // What is off for this layout and for all below it.
    enum Restriction : unsigned {
        noBreaks = 1, // and no splitting
        positioned = 2, // everything fits
        noNestedFlow = 4,
        noNestedTable = 8,
        keepsSuspended = 16, // and with them moves and splits
        partsAnyway = 32, // its own keep, and not those below it
        staysWhole = 64, // it moves as a whole, and so nothing in it is too high
    };
    bool isRestricted(Restriction what) const; // here or above
    bool isItselfRestricted(Restriction what) const { return restrictions_ & what; }
    void restrict(unsigned what) { restrictions_ |= what; } // for good
    class Restricting { // as long as it lives
    public:
        Restricting(XFABaseLayout& layout, unsigned what)
            : layout_(layout)
            , before_(layout.restrictions_)
        {
            layout.restrictions_ |= what;
        }
        ~Restricting() { layout_.restrictions_ = before_; }
        Restricting(const Restricting&) = delete;

    private:
        XFABaseLayout& layout_;
        unsigned before_;
    };

    XFALayoutPass& getLayout() const { return layout_; }
    XFABaseLayout* getParent() const { return parent_; }
    const XFANode& getNode() const { return node_; }

    // Breaks. With `notifies`, the pass hears that the container begins, or ends.

    void applyBreaksBefore(XFALayoutPageState& state, XFANodeImpl& node, bool notifies);
    void applyBreaksAfter(XFALayoutPageState& state, XFANodeImpl& node, bool notifies);

    // Whether one stands between the things in the container. Then that can't be kept whole.
    bool isParted(XFANodeImpl& container);

    // Pages. All these raise XFAError::fitsNoPage when no content area can be had.

    void startFirstPage(XFALayoutPageState& state);
    void advanceTo(XFALayoutPageState& state, XFALayoutPagePath path, std::size_t contentAreaIndex,
        bool allowsNoContentArea = false);
    void completePage(XFALayoutPageState& state); // each content area has its node then
    void breakToOverflowTarget(XFALayoutPageState& state, const xqString& target);
    // The content area of the template to which breakToOverflowTarget would lead; null when there
    // is none.
    XFAContentAreaImpl* peekContentArea(XFALayoutPageState& state, const xqString& target);
    // The objects that stand on the page itself, in front of its content areas.
    void layoutPageContent(XFALayoutPageState& state);

    // What one layout asks of another. As they stand here, most go to the parent.

    virtual void startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin);
    virtual void addChildPiece(const XFALayoutObj& /* object */) { }
    virtual void setActive(bool begins, bool flag);
    // By how much the object is too high for where it would stand; nothing when it fits.
    virtual std::optional<xqMeasurement> checkOverflow(const XFALayoutObj& object);
    // The height of what stands before the child and would move to the next content area with it.
    virtual xqMeasurement getHeightKeptWith(XFANodeImpl& /* child */) { return {}; }
    virtual void partFromKept(XFANodeImpl& /* child */) { } // all that stays behind then
    // A container further in begins in the next content area, with its headings. The innermost
    // around it that has something in this one, too; null when there is none.
    virtual XFAFlowLayout* findDivided() { return parent_ ? parent_->findDivided() : nullptr; }
    // Whether all that the current content area holds below a repeated header is kept together, or
    // there is nothing.
    virtual bool holdsOnlyKept() { return !parent_ || parent_->holdsOnlyKept(); }
    virtual void forgetKept() // in all containers around
    {
        if (parent_)
            parent_->forgetKept();
    }
    // In the content areas that all of it has left.
    virtual void dropEmptyPieces() { }
    // One child with its breaks.
    virtual void layoutChild(XFALayoutPageState& /* state */, XFANodeImpl& /* child */) { }
    // The instance to lay out; null when there is none. A peeked one is only to be asked and
    // measured, and the same is peeked again.
    virtual XFANode findLeader(XFALeaderKind kind, XFALeaderOwner owner, bool peeks);
    // The one for which there must be room below what is being placed; null when none can follow.
    virtual XFANode findTrailerBelow() { return parent_ ? parent_->findTrailerBelow() : nullptr; }
    // The table around a break that repeats these rows there; null when none does.
    virtual XFAFlowLayout* findTableOf(XFALeaderKind kind, XFANodeImpl& rows)
    {
        return parent_ ? parent_->findTableOf(kind, rows) : nullptr;
    }
    // A part of a table may go on with a leader of its own. The column headings of the tables
    // around it still come first: how high they are, and that the next piece is to have them.
    virtual xqMeasurement measureHeadings(XFANodeImpl& leader)
    {
        return parent_ ? parent_->measureHeadings(leader) : xqMeasurement();
    }
    virtual void repeatHeadings(XFANodeImpl& /* part */, XFANodeImpl& leader)
    {
        if (parent_)
            parent_->repeatHeadings(*node_, leader);
    }
    virtual xqString getOverflowTarget(); // empty for the next content area
    virtual void noteForcedOverflow(XFANodeImpl& /* node */) { }

    virtual bool canSplit(XFANodeImpl& node);
    virtual bool takesPartInLayout(XFANodeImpl& node);
    bool isSubformSet(XFANodeImpl& node);
    bool isHidden(XFANodeImpl& node);

protected:
    // The steps of layoutNode: one of the first two, between the others.
    virtual void layoutLeaf(XFALayoutPageState& /* state */) { } // a draw or field
    virtual void layoutContainer(XFALayoutPageState& /* state */) { }
    virtual void prepare();
    virtual void finish() { }

    // Around a break, for the break element.
    virtual void insertBreakLeader(
        XFALayoutPageState& /* state */, XFANodeImpl& /* breakElement */, XFALeaderKind)
    {
    }

    void bind(XFANodeImpl* node) { node_ = node; }
    // The children that stand there now, without the leaders and trailers that the layout has made.
    static std::vector<XFANode> getChildrenToLayOut(XFANodeImpl& container);
    // Not laid out: tells the pass why.
    void skip(XFANodeImpl& node);

    std::optional<XFALayoutReferenceList> leaders_, trailers_; // for overflows of this container

private:
    XFALayoutPageIterator& requireIterator(); // or XFAError::fitsNoPage
    void applyBreaks(XFALayoutPageState& state, XFANodeImpl& node, bool isBefore);
    struct Above { // in a container, of what is laid out next
        bool hasContent = false;
        bool hasBreak = false; // behind all of it
    };
    bool isParted(XFANodeImpl& container, Above& above);
    bool hasBreak(XFANodeImpl& node, bool isBefore);
    void breakToPage( // on either side with `none`
        XFALayoutPageState& state, const xqString& target, bool startsNew, XFAPageSide side);
    void breakToContentArea(XFALayoutPageState& state, const xqString& target, bool startsNew);
    void goOnBehindBreak(XFALayoutPageState& state);

    void startPage(XFALayoutPageState& state, XFAPageAreaImpl& design, bool isOdd);
    // By its index among the page area's content areas.
    void openContentArea(XFALayoutPageState& state, std::size_t index);
    XFALayoutNode makeContentArea(XFALayoutPageState& state, std::size_t index);
    bool isUsedOnPage(XFALayoutPageState& state, std::size_t index);
    // Behind the current one.
    std::optional<std::size_t> findFreeContentArea(XFALayoutPageState& state);
    bool foldPreviousPage(XFALayoutPageState& state);

    XFALayoutPass& layout_;
    XFABaseLayout* parent_;
    XFANode node_;
    unsigned restrictions_ = 0;
};

// What the script of a "breakBefore" or "breakAfter" says: whether it applies. Nothing without one.
std::optional<bool> EvaluateXFABreakCondition(XFANodeImpl& container, XFANodeImpl& element);
