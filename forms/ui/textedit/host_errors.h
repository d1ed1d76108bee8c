#pragma once

#include "forms/engine/base/exceptions.h"
#include "pellumo/api/framework_error.h"

// The host error, never 0, that stands for an exception where it would reach the host.
std::int32_t EngineErrorToHostError(const xqExFull& error);
std::int32_t NEFErrorToHostError(const NEF_T_NMT::CNEFError& error);
