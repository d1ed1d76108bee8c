/*
 * Measures named spans of time and writes them, and lines from scripts, to log files that a
 * control file names. One state is shared by all functions. Each report or script line first reads
 * the control file again, which closes and reopens the logs, so switches work in a running
 * process. Counters run whether or not a log is open.
 */
#include "forms/engine/base/trace_log.h"

#include <array>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>

namespace {

using Clock = std::chrono::steady_clock;

// The start is set only while the counter runs; the sum holds finished spans.
struct Counter {
    Clock::duration sum{};
    std::optional<Clock::time_point> start;
};

struct TraceState {
    std::ofstream timingLog;
    std::ofstream scriptLog;
    bool isNonZeroOnly = false;
    bool isEnabled = false;
    std::array<Counter, timingCounterCount> counters;
};

TraceState& trace()
{
    static TraceState& state = *new TraceState; // used until the process ends
    return state;
}

Counter& counterOf(TimingCounter counter)
{
    return trace().counters[static_cast<std::size_t>(counter)];
}

const char* controlPath()
{
    // The text is copied, as a later change of the environment may invalidate the pointer from
    // getenv. An unset variable is remembered too, so setting it later has no effect.
    static const auto path = []() -> std::optional<std::string> {
        const char* value = std::getenv("VUV_TRACE_CONTROL");
        return value ? std::optional<std::string>(value) : std::nullopt;
    }();
    return path ? path->c_str() : nullptr;
}

struct ReportLine {
    TimingCounter counter;
    const char* label;
};
// The report has this order. A counter without an entry, such as nodeFonts, is measured but not
// written.
constexpr ReportLine reportLines[] = {
    {TimingCounter::merge, "XFAPA_MERGE_TIMING:       "},
    {TimingCounter::layout, "XFAPA_LAYOUT_TIMING:      "},
    {TimingCounter::render, "XFAPA_RENDER_TIMING:      "},
    {TimingCounter::mergeCalculations, "XFAPA_MERGE_CALC_TIMING:  "},
    {TimingCounter::layoutCalculations, "XFAPA_LAYOUT_CALC_TIMING: "},
    {TimingCounter::mergeOnly, "XFA_MERGE_ONLY_TIMING:    "},
    {TimingCounter::layoutOnly, "XFA_LAYOUT_ONLY_TIMING:   "},
    {TimingCounter::scriptsOnly, "XFA_SCRIPTS_ONLY_TIMING:  "},
    {TimingCounter::open, "XFA_OPEN_TIMING:          "},
};

}

void ReadTraceControl()
{
    const char* path = controlPath();
    if (!path)
        return;
    TraceState& state = trace();
    state.isEnabled = true;
    // Closing both logs first switches off a log that the control file no longer names. The
    // counters are left alone.
    state.timingLog = {};
    state.scriptLog = {};
    state.isNonZeroOnly = false;

    // The first name that opens wins over later lines with the same key. Appending is needed
    // because the logs are reopened for each line.
    const auto open = [](std::ofstream& log, const std::string& name) {
        if (!log.is_open())
            log.open(name, std::ios::app);
    };
    std::ifstream control(path);
    for (std::string line; std::getline(control, line);) {
        const std::size_t sign = line.find('=');
        if (sign == std::string::npos)
            continue;
        const std::string key = line.substr(0, sign);
        std::istringstream value(line.substr(sign + 1));
        std::string name; // up to a space
        // Leading blanks are skipped. An empty value leaves an empty name, which counts as 0 for
        // nonZeroOnly.
        value >> name;
        if (key == "timinglog")
            open(state.timingLog, name);
        else if (key == "scriptlog")
            open(state.scriptLog, name);
        else if (key == "nonZeroOnly")
            state.isNonZeroOnly = std::atoi(name.c_str()) != 0;
    }
}

bool IsTraceEnabled()
{
    return trace().isEnabled;
}

void ResetTimingCounters()
{
    // This drops running starts as well, so a later stop adds nothing.
    trace().counters = {};
    ReadTraceControl();
}

void StartTimingCounter(TimingCounter counter)
{
    // Starting a running counter again discards the time since its first start.
    counterOf(counter).start = Clock::now();
}

void StopTimingCounter(TimingCounter counter)
{
    Counter& stopped = counterOf(counter);
    if (stopped.start)
        stopped.sum += Clock::now() - *stopped.start;
    stopped.start.reset();
}

void WriteTimingReport(bool resets)
{
    ReadTraceControl();
    TraceState& state = trace();
    if (state.timingLog.is_open()) {
        state.timingLog << "Timing results (ms):\n";
        for (const auto& [counter, label] : reportLines) {
            // Fractions are cut off: 0.9 ms shows as 0, and nonZeroOnly leaves it out. A span
            // still running is not included.
            const auto sum
                = std::chrono::duration_cast<std::chrono::milliseconds>(counterOf(counter).sum);
            if (sum.count() != 0 || !state.isNonZeroOnly)
                state.timingLog << label << sum.count() << '\n';
        }
        state.timingLog << "Timing results complete.\n\n" << std::flush;
    }
    if (resets) {
        // Only sums are cleared, so a running counter goes on and its whole span counts in the
        // next report.
        for (Counter& counter : state.counters)
            counter.sum = {};
    }
}

void WriteScriptLog(const xqString& line)
{
    ReadTraceControl();
    if (IsScriptLogOpen())
        trace().scriptLog << line.view() << '\n' << std::flush;
}

bool IsScriptLogOpen()
{
    return trace().scriptLog.is_open();
}
