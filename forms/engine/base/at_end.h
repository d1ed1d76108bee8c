#pragma once

#include <utility>

// Runs when its scope is left, in whichever way.
template <class Action> class AtEnd {
public:
    explicit AtEnd(Action action)
        : action_(std::move(action))
    {
    }
    ~AtEnd() { action_(); }
    AtEnd(const AtEnd&) = delete;

private:
    Action action_;
};
