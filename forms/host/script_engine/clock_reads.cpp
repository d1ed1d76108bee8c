#include "forms/host/script_engine/clock_reads.h"

#include "forms/host/script_engine/brackets.h"
#include "pellumo/api/eshft.h"

std::int32_t CountClockReads(ScriptContext context)
{
    const StScriptContext bracket{context};
    const ScriptValue count = ESHFT.newUndefinedValue(context, true);
    return ESHFT.callMethod(ESHFT.getGlobalObject(context), "AFClockReads", nullptr, count)
        ? ESHFT.toInt(count)
        : 0;
}
