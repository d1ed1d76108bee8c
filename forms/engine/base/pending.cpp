/*
 * Reports the framework as not initialised and ignores the other lifecycle calls.
 */
#include "forms/engine/base/framework.h"

bool NEFInitialize(FrameworkLookup)
{
    return false;
}
void NEFTerminate() { }
void EngineFrameworkAcquire(FrameworkLookup) { }
void EngineFrameworkRelease(bool) { }
