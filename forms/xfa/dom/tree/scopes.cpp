#include "forms/xfa/dom/tree/scopes.h"

#include <unordered_map>
#include <vector>

namespace {

// An expression names each of its levels, and each asks for the scope. Where nameless subforms lie
// hundreds deep, that would be a walk to the top for every one of them.
constexpr int levelsWalked = 2;

// Of the trees behind such walks.
std::unordered_map<const XFATreeImpl*, XFATreeImpl*>& knownScopes()
{
    static auto& known = *new std::unordered_map<const XFATreeImpl*, XFATreeImpl*>;
    return known;
}

}

XFATreeImpl& ScopeOf(const XFATreeImpl& tree)
{
    std::vector<XFATreeImpl*> passed;
    XFATreeImpl* scope = tree.getParent();
    for (int steps = 0; scope->getParent() && scope->isTransparent(); ++steps) {
        if (steps >= levelsWalked) {
            if (const auto known = knownScopes().find(scope); known != knownScopes().end()) {
                scope = known->second;
                break;
            }
            passed.push_back(scope);
        }
        scope = scope->getParent();
    }
    for (const XFATreeImpl* each : passed)
        knownScopes().emplace(each, scope);
    return *scope;
}

void ForgetXFAScopes()
{
    if (!knownScopes().empty())
        knownScopes() = {}; // clearing would keep, and wipe, all its buckets
}
