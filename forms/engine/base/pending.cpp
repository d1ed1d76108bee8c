#include "forms/engine/base/base64.h"
#include "forms/engine/base/framework.h"

bool NEFInitialize(FrameworkLookup)
{
    return false;
}
void NEFTerminate() { }
void EngineFrameworkAcquire(FrameworkLookup) { }
void EngineFrameworkRelease(bool) { }

std::string DecodeBase64(std::string_view)
{
    return {};
}
