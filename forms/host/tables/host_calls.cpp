#include "forms/host/tables/host_calls.h"

ExtensionID extensionID = nullptr;

void HostErrorHandler()
{
    throw _miExceptionInfo{};
}

void raiseHostError(std::int32_t code)
{
    Core.raiseError(code);
    throw code; // a host whose call returns must not let the caller go on
}
