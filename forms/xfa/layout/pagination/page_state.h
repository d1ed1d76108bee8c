#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <vector>

class XFAPageAreaImpl;

enum class XFAPageSide { odd, even, none };

// Where a pass is: its page, the content area there, and the containers that are open in that. What
// is laid out goes into the innermost of these.
//
// It holds all of them, as a script may take the form away meanwhile.
class XFALayoutPageState {
public:
    void reset();

    // These two close what was open. Null is nothing.
    void setPage(const XFALayoutNode& page, XFAPageSide side);
    void setContentArea(const XFALayoutNode& contentArea);
    const XFALayoutNode& getPage() const { return page_; } // each of these may be null
    const XFALayoutNode& getContentArea() const { return contentArea_; }
    XFAPageAreaImpl* getPageArea() const; // the form's
    XFANodeImpl* getFormNodeOfContentArea() const;
    XFAPageSide getSide() const { return side_; }
    void setSide(XFAPageSide side) { side_ = side; }
    bool isContentAreaEmpty() const; // or holds only what is empty and has no height

    void pushNode(XFALayoutNode node) { nodes_.push_back(std::move(node)); }
    void popNode() { nodes_.pop_back(); }
    XFALayoutNode getTopNode() const { return nodes_.empty() ? nullptr : nodes_.back(); }
    void appendToTop(XFALayoutNodeImpl& node); // nothing while nothing is open

    bool hasPlaced = false; // something in this content area
    bool isOnlyForNext = false; // the page was begun for what may follow a container
    // Whose breaks have led to this page before it was laid out itself: they are not to do so
    // again.
    XFANode startedFor;
    // Whose breaks behind them wait for the place of what is kept whole around them, from within.
    std::vector<XFANode> endedContainers;

private:
    std::vector<XFALayoutNode> nodes_;
    XFALayoutNode page_;
    XFALayoutNode contentArea_;
    XFAPageSide side_ = XFAPageSide::none;
};
