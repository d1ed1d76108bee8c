/*
 * Keeps one ViewDocState for each view in a map that lives as long as the process. GetViewDocState
 * creates a missing entry, while the two queries only look, so asking about a forgotten view
 * doesn't bring its state back.
 */
#include "forms/fields/support/view_doc_state.h"

#include <map>

namespace {

std::map<ViewDoc, ViewDocState>& states()
{
    static std::map<ViewDoc, ViewDocState> all;
    return all;
}

bool holds(ViewDoc view, bool ViewDocState::*flag)
{
    const auto state = states().find(view);
    return state != states().end() && state->second.*flag;
}

}

ViewDocState& GetViewDocState(ViewDoc view)
{
    // A std::map doesn't move its nodes, so the reference stays valid while other views come and
    // go, until ForgetViewDocState erases this one.
    return states()[view];
}

void ForgetViewDocState(ViewDoc view)
{
    states().erase(view);
}

bool IsViewDocAlive(ViewDoc view)
{
    return holds(view, &ViewDocState::alive);
}

bool IsViewDocClosing(ViewDoc view)
{
    return holds(view, &ViewDocState::closing);
}
