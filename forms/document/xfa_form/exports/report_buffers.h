#pragma once

#include "pellumo/api/pelu_support.h"

#include <optional>
#include <string>

// Gives a caller of the XFA table a copy that he frees; none of an empty report. False without a
// report.
inline bool HandOverReport(
    const std::optional<std::string>& report, void** buffer, std::int32_t* length)
{
    *buffer = nullptr;
    *length = 0;
    if (!report || report->empty())
        return report.has_value();
    *buffer = PeluSupport.allocMemory(report->size());
    report->copy(static_cast<char*>(*buffer), report->size());
    *length = static_cast<std::int32_t>(report->size());
    return true;
}
