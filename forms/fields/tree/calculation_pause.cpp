#include "forms/fields/tree/calculation_pause.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/tables/host_calls.h"

void WithoutCalculations(PDDoc document, const std::function<void()>& change)
{
    const bool calculates = GetDocCalculateFlag(document);
    SetDocCalculateFlag(document, false);
    const std::int32_t error = tryHost([&] { guardCallback(change); });
    SetDocCalculateFlag(document, calculates);
    RunCalculations(document, nullptr);
    if (error)
        raiseHostError(error);
}
