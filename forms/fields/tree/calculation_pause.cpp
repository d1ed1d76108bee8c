/*
 * Switches a document's calculations off for a while and puts the switch back as it was, which
 * lets pauses nest.
 */
#include "forms/fields/tree/calculation_pause.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/host/tables/host_calls.h"

CalculationPause::CalculationPause(PDDoc document)
    : document_{document}
    , calculates_{GetDocCalculateFlag(document)}
{
    SetDocCalculateFlag(document, false);
}

CalculationPause::~CalculationPause()
{
    if (GetDocScriptState(document_, false)) // else it was closed meanwhile
        SetDocCalculateFlag(document_, calculates_);
}

void WithoutCalculations(PDDoc document, const std::function<void()>& change)
{
    // The error is kept as a number, so that the pause has ended before the calculations run and
    // the error is raised last.
    const std::int32_t error = [&] {
        GetDocScriptState(document, true)->changedMeanwhile.clear();
        const CalculationPause pause{document};
        return tryHost([&] { guardCallback(change); });
    }();
    RunCalculationsAfterPause(document);
    if (error)
        raiseHostError(error);
}
