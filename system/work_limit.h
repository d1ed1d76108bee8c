#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>

namespace os {

// While one exists, the process may grow by a gigabyte, and by more where it has read large files:
// a file of a few hundred bytes can ask for any amount of memory. Past that, `new` throws
// std::bad_alloc on the thread that made the limit. They nest, and the innermost counts; all that
// come one after the other stay below two gigabytes.
//
// What takes long also takes memory, again and again, so they are passed with the time of the
// present TimeGuard, too. One can have less of that, for what others can do without.
class WorkLimit {
public:
    WorkLimit();
    explicit WorkLimit(std::chrono::seconds time);
    // For what is done with a file of that size alone, whatever others have been read.
    WorkLimit(std::chrono::seconds time, std::uint64_t fileSize);
    ~WorkLimit();
    WorkLimit(const WorkLimit&) = delete;

    // Also when somebody has caught the exception: what was being made may lack a part.
    bool isPassed() const { return isPassed_; }
    bool isTimeUp() const { return isTimeUp_; } // then it was passed for that
    // Counts as passed for the outer one, too: what was made there can't be used without this part.
    void failOuter();
    static bool isPresentOnePassed(); // that of the innermost; false without one
    // For whoever does without a part that takes too much: then nothing else has time either.
    static bool isPresentTimeUp();
    // For whoever ends the process for one: to tell why, and to begin anew, takes a little more.
    static void lift();

private:
    friend bool mayAllocate(std::size_t size);
    bool isWithin(std::size_t more);
    bool hasTime();

    WorkLimit* const outer_;
    std::int64_t start_;
    std::optional<std::chrono::nanoseconds> end_; // by the clock of the thread
    bool isPassed_ = false;
    bool isTimeUp_ = false;
};

// For whoever watches another process that does a part of the work: what is in its memory, in
// bytes, and by how much that may grow: it shares what is in this one's.
std::int64_t processSize(int id);
std::int64_t allowedGrowth();
// Whether what begins now may grow by all of that: little is left in memory of what went before.
bool hasWholeGrowth();

// For whoever hands a file's content to the process.
void noteFileSize(std::uint64_t bytes);
std::uint64_t largestFileSize(); // of those
std::chrono::milliseconds timeWithFiles(std::chrono::seconds time); // more where they are large

// For the program's `new`.
void countAllocation(std::size_t size);
// For libraries that have their own ways to memory, and through which no exception may go.
bool mayAllocate(std::size_t size);

}
