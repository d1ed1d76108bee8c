#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/formcalc/formcalc_error_ids.h"
#include "forms/host/values/host_memory.h"
#include "forms/host/values/text.h"
#include "forms/xfa/security/base/security_error_ids.h"
#include "pellumo/api/dig_sig_priv.h"

#include <cstring>

// Room for bytes that the host hands out. They may be a key, so they are wiped.
struct HostBytes {
    char* data = nullptr;
    std::size_t length = 0;

    HostBytes() = default;
    HostBytes(const HostBytes&) = delete;
    ~HostBytes()
    {
        if (!data)
            return;
        explicit_bzero(data, length);
        SafeFree(data);
    }
    std::string_view view() const { return {data, data ? length : 0}; }
};

// The action is "sign" or "verify". A refusal is no error.
inline void RaiseSignatureFailure(
    SignatureOutcome outcome, const char* action, const CAS::Text& message)
{
    if (outcome == SignatureOutcome::failedWithMessage)
        ThrowEngineMessage(xqMessage::collecting(SecurityError::serviceFailed)
                               .addParam(action)
                               .addParam(message.utf8()));
    if (outcome == SignatureOutcome::failed)
        ThrowEngineError(FormCalcError::functionFailed);
}
