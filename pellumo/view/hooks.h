#pragma once

#include <algorithm>
#include <vector>

namespace pellumo::view {

// Routines that others registered with their client data. They may register and unregister any of
// them while they run: one that is gone is not called any more, a new one waits for the next time.
template <class Proc> class HookList {
public:
    struct Hook {
        Proc proc;
        void* clientData;
        unsigned serial;
    };

    void add(Proc proc, void* clientData) { hooks_.push_back({proc, clientData, nextSerial_++}); }

    void remove(Proc proc, void* clientData)
    {
        const auto found = std::find_if(hooks_.begin(), hooks_.end(),
            [&](const Hook& hook) { return hook.proc == proc && hook.clientData == clientData; });
        if (found != hooks_.end())
            hooks_.erase(found);
    }

    // Calls `visit` for each hook, the newest first, until it answers true.
    template <class Visit> bool visitUntil(Visit&& visit) const
    {
        const std::vector<Hook> snapshot = hooks_;
        return std::any_of(snapshot.rbegin(), snapshot.rend(),
            [&](const Hook& hook) { return isRegistered(hook) && visit(hook); });
    }

private:
    bool isRegistered(const Hook& hook) const
    {
        return std::any_of(hooks_.begin(), hooks_.end(),
            [&](const Hook& other) { return other.serial == hook.serial; });
    }

    std::vector<Hook> hooks_;
    unsigned nextSerial_ = 0;
};

}
