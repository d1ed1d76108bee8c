#pragma once

#include "forms/engine/base/exceptions.h"

// The codes of the alert's icons.
enum class EngineAlert : std::uint32_t { note = 0x380000, warning = 0x380001, error = 0x380002 };
void ShowEngineAlert(
    const xqString& message, EngineAlert kind, std::uint64_t mark = 0); // one of alert_marks.h

// Shows the person what an error of the engine has to say.
void ReportEngineException(const xqExFull& error);

void ShowHostErrorAlert(std::int32_t code);

// False when an error of the engine ended the work; one that has messages is reported.
template <class Work> bool ReportingEngineErrors(Work work)
{
    try {
        work();
        return true;
    } catch (const xqExFull& error) {
        ReportEngineException(error);
    } catch (const xqException&) {
    }
    return false;
}
