/*
 * Rewrites one control file step by step and checks that the next log call follows it. The steps
 * build on each other: the process keeps the path, and the timing log grows from report to report.
 */
#include "forms/engine/base/trace_log.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

namespace {

std::string read(const std::filesystem::path& path)
{
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

}

// The control file may change at any time. Its name is read once in a process.
TEST(TraceLog, ControlFileSwitchesTheLogs)
{
    const auto folder
        = std::filesystem::temp_directory_path() / ("trace_log_test." + std::to_string(::getpid()));
    std::filesystem::create_directory(folder);
    const auto control = folder / "control";
    const auto timing = folder / "timing.log";
    const auto scripts = folder / "script.log";
    // This has to come before the first trace call, which fixes the path for the process.
    setenv("VUV_TRACE_CONTROL", control.c_str(), 1);

    // The control file does not exist yet: tracing counts as enabled, but no log is open.
    WriteScriptLog("nobody wants it");
    EXPECT_TRUE(IsTraceEnabled());
    EXPECT_FALSE(IsScriptLogOpen());

    // The temporary stream closes at the end of the statement, so the file is complete before it
    // is read.
    std::ofstream(control) << "timinglog=" << timing.string() << " and more\n";
    StopTimingCounter(TimingCounter::merge);
    WriteTimingReport(false);
    const std::string report = read(timing);
    EXPECT_TRUE(report.starts_with("Timing results (ms):\nXFAPA_MERGE_TIMING:       0\n"));
    // Heading, nine counters, closing line and blank line.
    EXPECT_EQ(std::ranges::count(report, '\n'), 12);

    std::ofstream(control) << "nonZeroOnly=1\nother=\nscriptlog=" << scripts.string()
                           << "\ntiminglog= " << timing.string() << '\n';
    WriteTimingReport(true);
    EXPECT_EQ(read(timing), report + "Timing results (ms):\nTiming results complete.\n\n");
    WriteScriptLog("a");
    WriteScriptLog("b");
    EXPECT_TRUE(IsScriptLogOpen());
    EXPECT_EQ(read(scripts), "a\nb\n");

    std::filesystem::remove_all(folder);
    // Reading without a control file closes the logs.
    ReadTraceControl();
    EXPECT_FALSE(IsScriptLogOpen());
}
