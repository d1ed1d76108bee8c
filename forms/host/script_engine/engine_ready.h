#pragma once

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view.h"

namespace CES {

inline constexpr const char* engineIsReady = "EScript:JS";

template <void (*routine)()> void OnEngineReady(void*, void*)
{
    PeluView.unregisterNamedNotification(
        engineIsReady, hostCallback<OnEngineReady<routine>>(), nullptr);
    routine();
}

}

// Runs the routine once, when the script engine announces that it takes registrations.
template <void (*routine)()> void WhenScriptEngineIsReady()
{
    PeluView.registerNamedNotification(
        CES::engineIsReady, hostCallback<CES::OnEngineReady<routine>>(), nullptr);
}
