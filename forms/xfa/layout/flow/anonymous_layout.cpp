/*
 * Lays out a subform set by handing its children to the parent layout, between a bookend leader
 * and a bookend trailer. The set is bound and prepared first, because findLeader works on the
 * bound node. Without a parent nothing is placed.
 */
#include "forms/xfa/layout/flow/anonymous_layout.h"

#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/queries/display_state.h"

void XFAAnonymousLayout::layoutSet(XFALayoutPageState& state, XFANodeImpl& set)
{
    bind(&set);
    prepare();
    XFABaseLayout* parent = getParent();
    if (!parent || !isSubformSet(set))
        return;
    const auto placeBookend = [&](XFALeaderKind kind) {
        // Other nodes that isSubformSet accepts get no bookends.
        if (set.getTag() != XFATag::subformSet)
            return;
        const XFANode leader = findLeader(kind, XFALeaderOwner::bookend, false);
        // Lifted again when `plain` goes out of scope, even if laying out the bookend throws.
        const Restricting plain(*parent, noBreaks | noNestedFlow | noNestedTable);
        if (leader)
            parent->layoutChild(state, *leader);
    };
    placeBookend(XFALeaderKind::leader);
    for (const XFANode& child : getChildrenToLayOut(set))
        if (IsNodeInModel(child))
            parent->layoutChild(state, *child);
    placeBookend(XFALeaderKind::trailer);
    getLayout().enterPageSet(set);
}

void XFAAnonymousLayout::layoutChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    if (getParent())
        getParent()->layoutChild(state, child);
}
