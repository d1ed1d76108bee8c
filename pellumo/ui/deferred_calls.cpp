#include "pellumo/core/errors.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <deque>
#include <list>

namespace pellumo::ui {
namespace {

struct DeferredCall {
    void (*routine)(void*);
    void* clientData;
};

std::deque<DeferredCall> waiting; // for the next turn of the event loop
std::deque<DeferredCall> due; // in this turn
std::list<DeferredCall> delayed; // each is an idle routine of its own

void runDelayedCall(void* which)
{
    view::unregisterIdleProc(runDelayedCall, which);
    const DeferredCall call = *static_cast<DeferredCall*>(which);
    delayed.remove_if([&](const DeferredCall& each) { return &each == which; });
    call.routine(call.clientData);
}

void runDueCalls(void*)
{
    view::unregisterIdleProc(runDueCalls, nullptr);
    due.insert(due.end(), waiting.begin(), waiting.end());
    waiting.clear();
    while (!due.empty()) {
        const DeferredCall call = due.front();
        due.pop_front();
        catchError([&] { call.routine(call.clientData); });
    }
}

}

void deferCall(void (*routine)(void*), void* clientData)
{
    if (waiting.empty())
        view::registerIdleProc(runDueCalls, nullptr, 0);
    waiting.push_back({routine, clientData});
}

void scheduleCallback(void (*routine)(void*), void* clientData, std::int32_t delay)
{
    if (delay <= 0)
        return deferCall(routine, clientData);
    delayed.push_back({routine, clientData});
    view::registerIdleProc(runDelayedCall, &delayed.back(), delay);
}

void cancelDeferredCall(void (*routine)(void*), void* clientData)
{
    const auto isCancelled = [&](const DeferredCall& call) {
        return call.routine == routine && call.clientData == clientData;
    };
    std::erase_if(waiting, isCancelled);
    std::erase_if(due, isCancelled);
    for (DeferredCall& call : delayed)
        if (isCancelled(call))
            view::unregisterIdleProc(runDelayedCall, &call);
    delayed.remove_if(isCancelled);
}

}
