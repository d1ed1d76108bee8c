#include "pellumo/script/limits.h"

#include "pellumo/core/errors.h"
#include "pellumo/script/engine_library.h"
#include "pellumo/script/script.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/ui/ui.h"
#include "system/engine_promises.h"
#include "system/evaluation_time.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <mutex>
#include <pthread.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

// A thread of its own measures the runs, so that a short one costs nothing. The engine asks for the
// verdict at intervals.

namespace pellumo::script {
namespace {

using std::chrono::milliseconds;

constexpr std::int32_t defaultMilliseconds = 5000;
constexpr std::int32_t defaultMegabytes = 512;
// Enough for an import into thousands of fields with scripts.
constexpr std::int64_t runsTogether = 11;
constexpr std::int64_t runsOfOpening = 5;
// What all of them may keep, in shares of what one may take.
constexpr std::int64_t memoryTogether = 2;
// What each document may use before it takes time from others.
constexpr std::int64_t ownMicrosecondsOfDocument = 1'000'000;
// What each still has once others have taken all of that, and what these may take by it together.
constexpr std::int64_t leastMicrosecondsOfDocument = 100'000,
                       leastMicrosecondsTogether = 15'000'000;
// What a script may use up between the verdict and the last guard. A long sort or search ends by
// itself in that time, and nothing that was entered is lost.
constexpr std::int64_t graceMilliseconds = 15'000;
constexpr std::int64_t graceMegabytes = 1024;
constexpr milliseconds sampleInterval{10};
// Timers of the engine that fire almost together abort the process: see system/engine_clock.cpp.
constexpr double secondsBetweenQuestions = 0.25;

struct Usage {
    std::int64_t milliseconds = 0;
    std::int64_t megabytes = 0;
};

struct Watch {
    std::mutex mutex;
    std::condition_variable wakeUp;
    std::uint64_t run = 0; // counts the outermost runs
    bool isRunning = false;
    bool isAsleep = false;
    bool isLimited = true;
    Usage limit;
    std::int64_t runsTogether = script::runsTogether;
    std::int64_t microsecondsBefore = 0; // of the runs that count together with the present one
    std::int64_t microsecondsAtFirst = 0; // of these, when the document began
    std::int64_t microsecondsOfOthers = 0; // that documents before this one had beyond their own
    std::int64_t megabytesOfRun = 0; // by which the process has grown in the present one
    std::int64_t megabytesBefore = 0; // and in those before it, of the same document
    std::int64_t megabytesAtFirst = -1; // that it had when these began; -1 before the first
    std::string verdict; // on the present run; empty while it may go on
};
Watch& watch = *new Watch;

int watchDepth = 0;
std::int64_t runStart = 0, megabytesAtStart = 0;
std::string lastStopReason;
PDDoc runningDocument = nullptr; // whose script has begun the present run
bool isStopTold = false; // that of the present run
std::vector<bool> answersStopped; // for each answer of a stranger that is being read
std::size_t toldLength = 0; // since the person has last done something

std::int64_t ownMicroseconds()
{
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1'000'000 + time.tv_nsec / 1000;
}

// It is asked before and after each script.
std::int64_t residentMegabytes()
{
    static const int file = open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
    char text[128] = {};
    long long size = 0, pages = 0;
    if (pread(file, text, sizeof text - 1, 0) > 0)
        std::sscanf(text, "%lld %lld", &size, &pages);
    return pages * sysconf(_SC_PAGESIZE) >> 20;
}

Usage measure(clockid_t clock)
{
    timespec time{};
    clock_gettime(clock, &time);
    return {time.tv_sec * 1000 + time.tv_nsec / 1'000'000, residentMegabytes()};
}

void judge(const Usage& used, std::int64_t kept = 0)
{
    const Usage& limit = watch.limit;
    if (watch.verdict.empty() && used.milliseconds > limit.milliseconds)
        watch.verdict = "a script was stopped: it took too long";
    if (watch.verdict.empty()
        && used.milliseconds + watch.microsecondsBefore / 1000
            > watch.runsTogether * limit.milliseconds)
        watch.verdict = "a script was stopped: together with others it took too long";
    if (watch.verdict.empty() && used.megabytes > limit.megabytes)
        watch.verdict = "a script was stopped: it took too much memory";
    if (watch.verdict.empty() && kept > memoryTogether * limit.megabytes)
        watch.verdict = "a script was stopped: together with others it took too much memory";
    if (used.milliseconds > limit.milliseconds + graceMilliseconds
        || used.megabytes > limit.megabytes + graceMegabytes) {
        lastGuard()(watch.verdict);
        std::_Exit(1);
    }
}

// By runs that have ended. Nothing is measured while that is little.
std::int64_t megabytesKept()
{
    return watch.megabytesBefore > memoryTogether * watch.limit.megabytes
        ? std::min(watch.megabytesBefore,
            measure(CLOCK_THREAD_CPUTIME_ID).megabytes - watch.megabytesAtFirst)
        : 0;
}

[[noreturn]] void keepWatch(clockid_t scriptClock)
{
    std::unique_lock lock{watch.mutex};
    std::uint64_t run = 0;
    Usage atStart;
    for (;;) {
        watch.isAsleep = !watch.isRunning && watch.run == run;
        watch.wakeUp.wait(lock, [] { return !watch.isAsleep; });
        const bool isNewRun = std::exchange(run, watch.run) != watch.run;
        lock.unlock();
        if (isNewRun)
            atStart = measure(scriptClock);
        std::this_thread::sleep_for(sampleInterval);
        const Usage now = measure(scriptClock);
        lock.lock();
        if (!watch.isRunning || watch.run != run)
            continue;
        watch.megabytesOfRun = now.megabytes - atStart.megabytes;
        // What was set free between the runs isn't kept.
        judge({now.milliseconds - atStart.milliseconds, watch.megabytesOfRun},
            std::min(watch.megabytesBefore + watch.megabytesOfRun,
                now.megabytes - watch.megabytesAtFirst));
    }
}

bool isToEnd()
{
    const std::lock_guard lock{watch.mutex};
    return watch.isLimited && (!watch.isRunning || !watch.verdict.empty());
}

// The engine asks only once unless the limit is set again, and a script that was ended may have
// been called by another one.
bool shouldStop(JSContextRef, void* group)
{
    js().JSContextGroupSetExecutionTimeLimit(
        static_cast<JSContextGroupRef>(group), secondsBetweenQuestions, shouldStop, group);
    return isToEnd();
}

}

const std::string& stopReason()
{
    return lastStopReason;
}

std::function<void(PDDoc, const std::string&)>& stopObserver()
{
    static auto& observer = *new std::function<void(PDDoc, const std::string&)>;
    return observer;
}

void beginAnswerOfStranger()
{
    answersStopped.push_back(false);
}

bool endAnswerOfStranger()
{
    countRunsOfNextDocument(); // what is left of its time and memory isn't the next one's
    const bool wasStopped = answersStopped.back();
    answersStopped.pop_back();
    isStopTold = false; // what reads the answer may be a script, which is stopped with it
    return wasStopped;
}

void countRunsAnew()
{
    toldLength = 0;
    const std::lock_guard lock{watch.mutex};
    watch.microsecondsBefore = watch.microsecondsAtFirst = watch.microsecondsOfOthers = 0;
    watch.runsTogether = runsTogether;
}

void countRunsOfOpening()
{
    toldLength = 0;
    const std::lock_guard lock{watch.mutex};
    watch.microsecondsBefore = watch.microsecondsAtFirst = watch.microsecondsOfOthers = 0;
    watch.runsTogether = runsOfOpening;
}

void countRunsOfNextDocument()
{
    if (watchDepth > 0) // a script opens it, whose time goes on
        return;
    const std::lock_guard lock{watch.mutex};
    watch.megabytesBefore = 0;
    watch.megabytesAtFirst = -1;
    const std::int64_t most = watch.runsTogether * watch.limit.milliseconds * 1000,
                       own = watch.microsecondsOfOthers > most ? 0 : ownMicrosecondsOfDocument;
    watch.microsecondsOfOthers
        += std::max<std::int64_t>(0, watch.microsecondsBefore - watch.microsecondsAtFirst - own);
    // The short scripts of honest forms still run behind many that never end.
    watch.microsecondsAtFirst = watch.microsecondsOfOthers <= most ? 0
        : watch.microsecondsOfOthers <= most + leastMicrosecondsTogether
        ? most - leastMicrosecondsOfDocument
        : watch.microsecondsOfOthers;
    watch.microsecondsBefore = watch.microsecondsAtFirst;
}

bool mayTell(std::size_t length)
{
    constexpr std::size_t most = 100'000;
    const bool couldTell = toldLength <= most;
    toldLength += length + 50; // short lines hide as much
    const bool canTell = toldLength <= most;
    if (couldTell && !canTell)
        ui::tellPerson("The form says too much. The rest of it is left out.");
    return canTell;
}

std::function<void(const std::string&)>& lastGuard()
{
    static auto& guard = *new std::function<void(const std::string&)>{
        [](const std::string& reason) { std::fprintf(stderr, "pellumo: %s\n", reason.c_str()); }};
    return guard;
}

void watchScripts(JSContextGroupRef group)
{
    os::EnginePromises::mayGoOn = [] { return !isToEnd(); };
    shouldStop(nullptr, const_cast<OpaqueJSContextGroup*>(group));
}

bool beginWatch(PDDoc document)
{
    if (watchDepth++ > 0)
        return false;
    runningDocument = document;
    isStopTold = false;
    if (static bool hasThread = false; !hasThread) {
        clockid_t clock{};
        pthread_getcpuclockid(pthread_self(), &clock);
        try {
            std::thread{keepWatch, clock}.detach();
        } catch (const std::system_error&) {
            --watchDepth;
            pellumo::raiseError(
                errOutOfMemory, "no thread can be started that watches the scripts");
        }
        hasThread = true;
        os::EvaluationTime::endWhen(isOverLimit);
    }
    const Usage limit{ui::getIntPref("JSPrefs", "TimeLimit", defaultMilliseconds),
        ui::getIntPref("JSPrefs", "MemoryLimit", defaultMegabytes)};
    const std::lock_guard lock{watch.mutex};
    ++watch.run;
    watch.isRunning = true;
    watch.limit = limit;
    runStart = ownMicroseconds();
    megabytesAtStart = residentMegabytes();
    if (watch.megabytesAtFirst < 0)
        watch.megabytesAtFirst = megabytesAtStart;
    judge({}, megabytesKept()); // what went before may be enough
    if (std::exchange(watch.isAsleep, false))
        watch.wakeUp.notify_one();
    return true;
}

void endWatch()
{
    if (--watchDepth > 0)
        return;
    {
        const std::lock_guard lock{watch.mutex};
        watch.isRunning = false;
        watch.microsecondsBefore += ownMicroseconds() - runStart;
        watch.megabytesOfRun = 0;
        // Many runs are over before anybody has looked at them.
        watch.megabytesBefore = std::max<std::int64_t>(
            watch.megabytesBefore + residentMegabytes() - megabytesAtStart, 0);
        watch.verdict.clear();
    }
    if (isStopTold) // no script of that document runs any more, and those of others go on
        countRunsOfNextDocument();
}

// A run inside of another one is not watched by itself, and here there is no other one.
WithoutLimits::WithoutLimits()
{
    ++watchDepth;
    const std::lock_guard lock{watch.mutex};
    watch.isLimited = false;
}

WithoutLimits::~WithoutLimits()
{
    --watchDepth;
    const std::lock_guard lock{watch.mutex};
    watch.isLimited = true;
}

bool isAnyRunning()
{
    return watchDepth > 0;
}

bool isOverLimit()
{
    {
        const std::lock_guard lock{watch.mutex};
        if (watch.verdict.empty())
            return false;
        lastStopReason = watch.verdict;
    }
    if (std::exchange(isStopTold, true))
        return true;
    if (!answersStopped.empty())
        answersStopped.back() = true;
    else if (stopObserver())
        stopObserver()(runningDocument, lastStopReason);
    return true;
}

}
