#include "system/work_limit.h"

#include "system/time_guard.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <new>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

namespace os {
namespace {

constexpr std::int64_t usualGrowth = std::int64_t{1} << 30;
// Text of short lines takes the most: its layout has a hundred times its size. In a file of many
// megabytes, most is something else, or nothing that is used at all.
constexpr std::int64_t growthForEachByteOfText = 256;
constexpr std::int64_t mostGrowthForText = usualGrowth / 2;
constexpr std::int64_t growthForEachByte = 4;
// What one step leaves in memory is there when the next has a limit of its own. Once they have all
// that they may have together, each still gets a little: most of what it asks for was in use
// before.
constexpr std::int64_t usualSize = usualGrowth / 4 * 7;
constexpr std::int64_t sizeForEachByteOfText = 1024;
constexpr std::int64_t growthAtLeast = std::int64_t{128} << 20;
// What may be handed out between two looks at the size of the process.
constexpr std::int64_t lookInterval = 16 << 20;
// Letters that were scanned in black and white take half of that to be printed, and others less.
constexpr std::int64_t bytesForEachMillisecond = 100;
constexpr int mostTimes = 5; // as long: an empty file can be large, too
// For those who clean up once the time is up, or go on without what was being made.
constexpr std::chrono::seconds timeToEnd{5};

WorkLimit* innermost = nullptr;
std::thread::id watched;
std::int64_t largestFile = 0;
std::atomic<bool> isLifted = false;
// Other threads count as well, now and then at the same moment: it is no more than a hint.
std::atomic<std::int64_t> untilNextLook = lookInterval;

std::int64_t processSize()
{
    return os::processSize(::getpid());
}

std::int64_t allowedSize()
{
    return usualSize + std::min(sizeForEachByteOfText * largestFile, mostGrowthForText / 2)
        + growthForEachByte * largestFile;
}

std::int64_t wholeGrowth()
{
    return usualGrowth + std::min(growthForEachByteOfText * largestFile, mostGrowthForText)
        + growthForEachByte * largestFile;
}

std::int64_t growthFrom(std::int64_t size)
{
    return std::min(wholeGrowth(), std::max(allowedSize() - size, growthAtLeast));
}

std::chrono::nanoseconds processorTime()
{
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds{time.tv_sec} + std::chrono::nanoseconds{time.tv_nsec};
}

std::chrono::milliseconds timeWithFile(std::chrono::seconds time, std::int64_t fileSize)
{
    const std::chrono::milliseconds forSize{fileSize / bytesForEachMillisecond};
    return std::min<std::chrono::milliseconds>(time + forSize, mostTimes * time);
}

std::chrono::nanoseconds endOf(std::chrono::seconds time, std::int64_t fileSize = largestFile)
{
    return processorTime() + std::min(timeWithFile(time, fileSize), TimeGuard::timeForPart());
}

}

// It must not allocate.
std::int64_t processSize(int id)
{
    char text[128] = {};
    std::snprintf(text, sizeof text, "/proc/%d/statm", id);
    const int file = ::open(text, O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return 0;
    const ssize_t count = ::read(file, text, sizeof text - 1);
    ::close(file);
    long long size = 0, residentPages = 0;
    if (count <= 0 || std::sscanf(text, "%lld %lld", &size, &residentPages) != 2)
        return 0;
    return residentPages * ::sysconf(_SC_PAGESIZE);
}

std::int64_t allowedGrowth()
{
    return growthFrom(processSize());
}

bool hasWholeGrowth()
{
    return allowedSize() - processSize() >= wholeGrowth();
}

WorkLimit::WorkLimit()
    : outer_{std::exchange(innermost, this)}
    , start_{processSize()}
{
    watched = std::this_thread::get_id();
}

WorkLimit::WorkLimit(std::chrono::seconds time)
    : WorkLimit{}
{
    end_ = endOf(time);
}

WorkLimit::WorkLimit(std::chrono::seconds time, std::uint64_t fileSize)
    : WorkLimit{}
{
    end_ = endOf(time, static_cast<std::int64_t>(fileSize));
}

WorkLimit::~WorkLimit()
{
    innermost = outer_;
    if (outer_)
        outer_->start_ += std::max<std::int64_t>(processSize() - start_, 0);
}

void WorkLimit::failOuter()
{
    if (!outer_)
        return;
    outer_->isPassed_ = true;
    outer_->isTimeUp_ |= isTimeUp_;
}

bool WorkLimit::isPresentOnePassed()
{
    return innermost && innermost->isPassed_;
}

bool WorkLimit::isPresentTimeUp()
{
    const WorkLimit* limit = innermost;
    while (limit && !limit->isTimeUp_)
        limit = limit->outer_;
    return limit;
}

void WorkLimit::lift()
{
    isLifted = true;
}

bool WorkLimit::hasTime()
{
    if (TimeGuard::runsOut()) {
        for (WorkLimit* each = this; each; each = each->outer_)
            each->isPassed_ = each->isTimeUp_ = true;
        return false;
    }
    if (end_ && processorTime() > *end_) {
        isPassed_ = isTimeUp_ = true;
        end_ = processorTime() + timeToEnd;
        return false;
    }
    return !outer_ || outer_->hasTime();
}

bool WorkLimit::isWithin(std::size_t more)
{
    const std::int64_t limit = growthFrom(start_);
    const bool fits = more < static_cast<std::size_t>(limit)
        && processSize() - start_ + static_cast<std::int64_t>(more) <= limit;
    isPassed_ |= !fits;
    return fits;
}

void noteFileSize(std::uint64_t bytes)
{
    constexpr std::uint64_t most = std::uint64_t{1} << 40;
    largestFile = std::max(largestFile, static_cast<std::int64_t>(std::min(bytes, most)));
    TimeGuard::beginNextFile();
}

std::chrono::milliseconds timeWithFiles(std::chrono::seconds time)
{
    return timeWithFile(time, largestFile);
}

std::uint64_t largestFileSize()
{
    return static_cast<std::uint64_t>(largestFile);
}

bool mayAllocate(std::size_t size)
{
    const std::int64_t left = untilNextLook.load(std::memory_order_relaxed);
    if (size < static_cast<std::size_t>(std::max<std::int64_t>(left, 0))) {
        untilNextLook.store(left - static_cast<std::int64_t>(size), std::memory_order_relaxed);
        return true;
    }
    untilNextLook.store(lookInterval, std::memory_order_relaxed);
    return !innermost || isLifted || std::this_thread::get_id() != watched
        || (innermost->hasTime() && innermost->isWithin(size));
}

void countAllocation(std::size_t size)
{
    if (!mayAllocate(size))
        throw std::bad_alloc{};
}

}
