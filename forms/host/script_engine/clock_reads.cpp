/*
 * Calls global script functions to read a counter and to set the clock offset of a context.
 * CalculationClock sets the offset when it begins and puts it to 0 when it ends. Each call enters
 * the context for itself, which drops its temporary values.
 */
#include "forms/host/script_engine/clock_reads.h"

#include "forms/engine/locale/clock_reads.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "pellumo/api/eshft.h"

namespace {

void setClockAhead(ScriptContext context, std::int64_t seconds)
{
    const StScriptContext bracket{context};
    const ScriptValue ahead = ESHFT.newNumberValue(context, true, static_cast<double>(seconds));
    ESHFT.callMethod(ESHFT.getGlobalObject(context), "AFSetClockAhead",
        NewScriptArray(context, {&ahead, 1}), nullptr);
}

}

std::int32_t CountClockReads(ScriptContext context)
{
    const StScriptContext bracket{context};
    const ScriptValue count = ESHFT.newUndefinedValue(context, true);
    return ESHFT.callMethod(ESHFT.getGlobalObject(context), "AFClockReads", nullptr, count)
        ? ESHFT.toInt(count)
        : 0;
}

CalculationClock::CalculationClock(ScriptContext context)
    : context_{context}
    , isSet_{calculationClockAhead != 0}
{
    if (isSet_)
        setClockAhead(context_, calculationClockAhead);
}

CalculationClock::~CalculationClock()
{
    // Decided at construction, so the offset is undone even if calculationClockAhead has changed
    // since.
    if (isSet_)
        setClockAhead(context_, 0);
}
