/*
 * Runs routines at intervals measured in system ticks. runIdle() first moves the clock on, then
 * calls the routines that are due, unless a long operation is running; the clock moves even then.
 */
#include "pellumo/view/call_out.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"
#include "system/clock.h"

#include <algorithm>
#include <vector>

namespace pellumo::view {
namespace {

struct IdleRoutine {
    IdleProc proc;
    void* clientData;
    std::int32_t period;
    std::int64_t due;
    unsigned serial;
};

std::vector<IdleRoutine> routines;
unsigned nextSerial = 0;
int longOperations = 0;

}

void registerIdleProc(IdleProc proc, void* clientData, std::int32_t period)
{
    routines.push_back(
        {proc, clientData, period, std::int64_t{os::tickCount()} + period, nextSerial++});
}

void unregisterIdleProc(IdleProc proc, void* clientData)
{
    const auto found
        = std::find_if(routines.begin(), routines.end(), [&](const IdleRoutine& routine) {
              return routine.proc == proc && routine.clientData == clientData;
          });
    if (found != routines.end())
        routines.erase(found);
}

void setLongOperation(bool running, std::int32_t)
{
    // Kept from falling below zero, so that an end without a beginning doesn't swallow the next
    // beginning.
    longOperations = std::max(longOperations + (running ? 1 : -1), 0);
}

void runIdle(std::int32_t ticks)
{
    os::advanceTicks(static_cast<std::uint32_t>(ticks));
    const std::int64_t now = os::tickCount();
    if (longOperations > 0)
        return;
    const std::vector<IdleRoutine> snapshot = routines;
    for (const IdleRoutine& routine : snapshot) {
        // It may be gone by now, or have been run by a routine that waits itself.
        const auto found = std::find_if(routines.begin(), routines.end(),
            [&](const IdleRoutine& other) { return other.serial == routine.serial; });
        if (found == routines.end() || found->due > now)
            continue;
        // Set before the call, which may register or unregister routines and so invalidate
        // `found`. Turns that were missed aren't made up: with a period of 60, a routine due at
        // 100 that runs at 250 is next due at 310.
        found->due = now + found->period;
        callOut([&] { routine.proc(routine.clientData); });
    }
}

}
