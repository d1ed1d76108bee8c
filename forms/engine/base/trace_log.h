#pragma once

#include "forms/engine/base/xq_string.h"

// The engine's diagnostics. They are off unless the environment variable VUV_TRACE_CONTROL names a
// control file, which is read again before every line.

enum class TimingCounter {
    merge,
    layout,
    render,
    mergeCalculations,
    layoutCalculations,
    nodeFonts,
    mergeOnly = 12,
    layoutOnly = 13,
    scriptsOnly = 14,
    open = 17,
};
inline constexpr int timingCounterCount = 21;

void ReadTraceControl();
bool IsTraceEnabled();
void ResetTimingCounters();
void StartTimingCounter(TimingCounter counter);
void StopTimingCounter(TimingCounter counter);
void WriteTimingReport(bool resets);
void WriteScriptLog(const xqString& line);
bool IsScriptLogOpen();
