/*
 * Starts and ends the framework libraries with one flag for each, so repeated calls do nothing
 * more. A stop without a start is harmless, and a later start works again.
 */
#include "forms/host/framework_use.h"

#include "forms/engine/base/framework.h"
#include "pellumo/api/core_tool.h"

#include <utility>

namespace {

bool nefStarted = false;
bool engineFrameworkUsed = false;

}

bool NEFStart()
{
    if (!nefStarted)
        nefStarted = NEFInitialize(CoreTool.getFrameworkProc());
    return nefStarted;
}

void NEFStop()
{
    if (std::exchange(nefStarted, false))
        NEFTerminate();
}

bool IsWorkflowServiceAvailable()
{
    // The first answer is kept, even a false one that comes from a failed start.
    static const bool available = NEFStart() && CoreTool.queryServiceSupport();
    return available;
}

void AcquireEngineFramework()
{
    if (!std::exchange(engineFrameworkUsed, true))
        EngineFrameworkAcquire(CoreTool.getFrameworkProc());
}

void ReleaseEngineFramework()
{
    if (std::exchange(engineFrameworkUsed, false))
        EngineFrameworkRelease(false);
}
