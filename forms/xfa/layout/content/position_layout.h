#pragma once

#include "forms/xfa/layout/flow/base_layout.h"

// A container whose children stand where they say, or a single field or draw.
class XFAPositionLayout : public XFABaseLayout {
public:
    using XFABaseLayout::XFABaseLayout;

    XFALayoutNode getLastPiece() const override { return piece_; }

    void startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin) override;
    void addChildPiece(const XFALayoutObj& object) override;
    void layoutChild(XFALayoutPageState& state, XFANodeImpl& child) override;

protected:
    void layoutLeaf(XFALayoutPageState& state) override;
    void layoutContainer(XFALayoutPageState& state) override;
    void setCurrentPiece(const XFALayoutNode& node);
    void finishPiece(bool rebuilds); // its box gets the size of what it holds

private:
    void placeChild(XFALayoutPageState& state, XFANodeImpl& child);
    void noteContent(const XFALayoutNodeImpl& node);

    XFALayoutNode piece_;
    xqMeasureRect content_; // from its own corner on
};

// Measures anew what a positioned container holds, and gives it the size that results.
class XFAPositionReLayout final : public XFAPositionLayout {
public:
    explicit XFAPositionReLayout(XFALayoutPass& layout)
        : XFAPositionLayout(layout, nullptr)
    {
    }
    void relayout(XFALayoutNodeImpl& node);
};
