#pragma once

#include "forms/xfa/layout/flow/base_layout.h"
#include "forms/xfa/layout/flow/flow_container.h"
#include "forms/xfa/layout/flow/keep_chain.h"

#include <functional>
#include <memory>

// Places the children of a container one after another, and goes on in a new piece wherever a
// content area is full. Rows and tables are made of it, too.
class XFAFlowLayout : public XFABaseLayout {
public:
    using XFABaseLayout::XFABaseLayout;

    XFALayoutNode getLastPiece() const override
    {
        return pieces_.empty() ? nullptr : pieces_.back();
    }

    void startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin) override;
    void addChildPiece(const XFALayoutObj& object) override;
    void setActive(bool begins, bool flag) override;
    std::optional<xqMeasurement> checkOverflow(const XFALayoutObj& object) override;
    xqMeasurement getHeightKeptWith(XFANodeImpl& child) override;
    void partFromKept(XFANodeImpl& child) override;
    XFAFlowLayout* findDivided() override;
    bool holdsOnlyKept() override;
    void forgetKept() override;
    void dropEmptyPieces() override;
    void layoutChild(XFALayoutPageState& state, XFANodeImpl& child) override;
    XFANode findLeader(XFALeaderKind kind, XFALeaderOwner owner, bool peeks) override;
    XFANode findTrailerBelow() override;
    void noteForcedOverflow(XFANodeImpl& node) override;
    bool canSplit(XFANodeImpl& node) override;

    // Whether the container around it repeats it in each content area. It is as whole where it
    // stands by itself.
    bool isHeading(XFANodeImpl& node) const;

    // For the splitter.
    bool isKeptTogether(XFANodeImpl* previous, XFANodeImpl& node);
    // What the next content area has for the object that is being placed, below a repeated header;
    // nothing when nobody knows.
    const std::optional<xqMeasurement>& getRoomAhead() const { return roomAhead_; }

protected:
    void layoutLeaf(XFALayoutPageState& state) override;
    void layoutContainer(XFALayoutPageState& state) override;
    // The container's node, and in it what `placeContent` places between its leader and trailer.
    void layoutBetweenBookends(
        XFALayoutPageState& state, const std::function<void()>& placeContent);
    void prepare() override;
    void finish() override; // gives all pieces and their children their final places
    void insertBreakLeader(
        XFALayoutPageState& state, XFANodeImpl& breakElement, XFALeaderKind kind) override;

    // Leaders and trailers. The flag forces the object into what is left of the content area.

    // One at a time, except that a leader may need a trailer.
    void insertLeader(
        XFALayoutPageState& state, XFALeaderKind kind, XFALeaderOwner owner, bool isForced);
    // Lays out what was found for it. Tables have rows of their own for that.
    virtual void placeLeader(
        XFALayoutPageState& state, XFALeaderKind kind, XFANodeImpl& node, bool isForced);
    bool hasBookend(XFALeaderKind kind);
    bool isInsertingLeader() const { return isInsertingLeader_; }
    bool isInsertingTrailer() const { return isInsertingTrailer_; }
    // How large it would get.
    virtual XFALayoutReferences::Size measureNode(XFANodeImpl& node);
    // The room that is left for the overflow trailer; empty while there is none.
    void renewTrailerReservation();
    void dropTrailerReservation();
    std::optional<XFALayoutReferences::Size> reservedTrailer_;
    bool isPlacingLast_ = false; // which has no own trailer below it, unless it goes on elsewhere
    void beginChildOverflowScope(XFANodeImpl& child);
    void endChildOverflowScope();

    // Pieces

    void beginPiece(const XFALayoutNode& node, XFALayoutPageState& state);
    // A container for what the node holds: its direction, and its room.
    void configure(FlowContainer& container, XFALayoutNodeImpl& node);
    xqMeasurement roomBeside(XFALayoutNodeImpl& node) const;
    // Places what stands in the node; with `resizes`, the node's box takes the container's size.
    void fill(FlowContainer& container, XFALayoutNodeImpl& node, bool isAligned, bool resizes);
    void rearrange(XFALayoutNodeImpl& piece); // both

    // Children

    // Whatever it is; without its breaks.
    void layoutChildItem(XFALayoutPageState& state, XFANodeImpl& child, bool isForced);
    // By the layout that it needs; null when it can't be had here.
    XFALayoutNode layoutChildNode(XFALayoutPageState& state, XFANodeImpl& child);
    // Where it fits, or where it must go.
    void placeLaidOut(
        XFALayoutPageState& state, const XFALayoutNode& node, bool isForced, bool startsWithBreak);
    void placeObject(XFALayoutPageState& state, const XFALayoutObj& object);
    void addObject(const XFALayoutObj& object); // the last piece grows with it
    // Whether what is too high by this goes on elsewhere.
    bool shouldLeaveArea(
        XFALayoutPageState& state, XFALayoutNodeImpl& node, const xqMeasurement& overflow);
    void moveToNextArea(XFALayoutPageState& state, XFALayoutObj object); // with its keep chain
    void splitOverAreas(XFALayoutPageState& state, XFALayoutObj object,
        const xqMeasurement& overflow, bool startsWithBreak);
    // With overflow trailer and leader.
    void breakToNextArea(XFALayoutPageState& state, XFANodeImpl* node);

    // Keeps

    bool isKeptWithNext(XFANodeImpl& node);
    void joinKeepChain(XFALayoutPageState& state, XFANodeImpl& child);
    void trackKeepChain(XFALayoutNodeImpl& node); // after it was placed
    void forgetPrevious(); // as before the first child
    bool readKeepIntact(); // by a "contentArea"
    bool staysIntact(XFANodeImpl& container) const;
    XFAKeepChain keepChain_;
    // Whether the child that was tried last stands in one line with what is before it. They stay
    // together, unless that child is cut.
    bool isBesideOthers_ = false;
    bool isKeptIntact_ = false;
    bool hasForcedOverflow_ = false; // of the child that is being placed
    XFANode previousForm_;
    XFALayoutNode previousNode_;

    std::vector<XFALayoutNode> pieces_;
    FlowContainer container_; // of the last piece
    XFANode startingChild_; // with which the next piece begins, below the overflow leader

private:
    void placeChild(XFALayoutPageState& state, XFANodeImpl& child, bool isForced);
    void placeClipped(
        XFALayoutPageState& state, XFALayoutObj object, const xqMeasurement& overflow);
    bool holdsTooMuch(XFALayoutPageState& state, XFALayoutNodeImpl& container);
    struct NextArea {
        bool hasRoom = true; // or nobody knows
        xqMeasurement height, kept, reserved; // the last includes the one before
    };
    xqMeasurement getHeightOfInsets() const;
    NextArea lookAhead(XFALayoutPageState& state, XFALayoutNodeImpl& node);
    bool leavesKeptBehind(XFALayoutPageState& state, XFALayoutNodeImpl& node,
        const xqMeasurement& shown, const NextArea& next);
    bool isChained(XFANodeImpl& node); // to what stands before it
    bool isPlacedAsBefore() const;
    bool keeps(XFANodeImpl& node, XFATag side);
    bool wantsOverflowLeader(XFANodeImpl* node);
    XFAFlowLayout& findFlowThatRepeats(XFALeaderKind kind);
    void insertTrailerBehind(XFALayoutPageState& state);
    XFANode findChildAround(XFALayoutNodeImpl& piece) const;
    void keepLeaderWithNext();
    bool isPreviousKeptWithNested();
    // Ends the lines in what comes from another content area where this one does.
    void fitToArea(XFALayoutNodeImpl& node);
    void takeKeepChainOut();
    void putKeepChainIn();
    bool partsFromKeepChain(); // at a break further in

    // Of a list or table that stands before an object and is kept with it, only the last rows go on
    // with that object.

    // False when there is none that can part so. The object is too high by the overflow.
    bool bringKeptEnd(
        XFALayoutPageState& state, XFALayoutNodeImpl& node, const xqMeasurement& overflow);
    // Of the containers in the keep chain, or in them, the last that can part so.
    XFAFlowLayout* findFlowInChain();
    // This one, or one at its end; null when all of its last piece would go.
    XFAFlowLayout* findFlowToPart();
    std::vector<XFALayoutNode> getKeptEnd(); // what would go, and in this order
    void moveEndOn(XFALayoutPageState& state);
    // In this flow, with what stands behind the list.
    void partChain(XFALayoutPageState& state, XFAFlowLayout& flow);
    bool isOverflowLeader(XFANodeImpl& content);
    XFANode findOwnLeaderRow(); // for an overflow; null where the containers around have it
    void addTo(FlowContainer& container, const XFALayoutObj& object, bool isAligned = true);
    void resizePiece(XFALayoutNodeImpl& node, const FlowContainer& container);
    xqMeasurement getPieceHeight() const;

    std::unique_ptr<XFAFlowLayout> nestedLayout_; // that has laid out the child which is placed now
    std::vector<std::unique_ptr<XFAFlowLayout>> chainLayouts_; // of containers in the keep chain
    std::optional<xqMeasurement> roomAhead_;
    std::optional<XFALayoutReferenceList> childLeaders_, childTrailers_;
    XFANode childOverflowOwner_;
    XFANode breakNode_;
    XFANode bookendLeader_; // stays with the first child
    bool nextBeginsAnew_ = false; // in the next content area, with what is kept before it
    XFANode nestedChild_; // that is being laid out
    XFANode reservedTrailerNode_;
    bool isInsertingLeader_ = false;
    bool isInsertingTrailer_ = false;
    xqMeasurement fixedWidth_, fixedHeight_; // 0 where it has none
    xqMeasurement heightLimit_, areaWidth_; // of where its pieces go
    xqMeasurement areaWidthBefore_; // where the piece before is
};

// Places anew what a flowed container holds, without pages, and gives it the size that results.
class XFAFlowReLayout final : public XFAFlowLayout {
public:
    explicit XFAFlowReLayout(XFALayoutPass& layout)
        : XFAFlowLayout(layout, nullptr)
    {
    }
    void relayout(XFALayoutNodeImpl& node);
};
