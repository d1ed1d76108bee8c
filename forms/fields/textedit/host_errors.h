#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/framework_error.h"

// The host error, never 0, that stands for an exception where it would reach the host.
std::int32_t EngineErrorToHostError(const xqExFull& error);
std::int32_t NEFErrorToHostError(const NEF_T_NMT::CNEFError& error);

// The host error for a language that isn't installed; 0 for any other error.
std::int32_t MapEngineErrorToHostError(const xqException& error);

// Runs calls of which errors of the engine and of the framework leave as host errors.
template <class Calls> auto WithHostErrors(Calls&& calls)
{
    std::int32_t code = 0;
    try {
        return calls();
    } catch (const xqExFull& error) {
        code = EngineErrorToHostError(error);
    } catch (const NEF_T_NMT::CNEFError& error) {
        code = NEFErrorToHostError(error);
    }
    raiseHostError(code);
}
