#pragma once

#include "forms/xfa/layout/flow/base_layout.h"

// Lays out a subform set, which has no box: its children go to the parent layout as if they were
// that one's own, between the set's bookends.
class XFAAnonymousLayout final : public XFABaseLayout {
public:
    using XFABaseLayout::XFABaseLayout;

    void layoutSet(XFALayoutPageState& state, XFANodeImpl& set);

    void layoutChild(XFALayoutPageState& state, XFANodeImpl& child) override;
};
