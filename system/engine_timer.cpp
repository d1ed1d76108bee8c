#include "system/engine_timer.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <utility>

// The JavaScript engine looks up this function by its name, and finds this one.

namespace WTF {

class Seconds {
public:
    double value;
};

// As compilers lay out a class with a virtual destructor, which comes twice, and one function.
struct Callable {
    struct Routines {
        void (*destroy)(Callable*);
        void (*remove)(Callable*);
        void (*call)(Callable*);
    };
    struct Remove {
        void operator()(Callable* callable) const { callable->routines->remove(callable); }
    };

    const Routines* routines;
};
using OwnedCallable = std::unique_ptr<Callable, Callable::Remove>;

template <class Signature> class Function;
template <> class Function<void()> {
public:
    OwnedCallable callable;
};

class WorkQueueBase {
public:
    void dispatchAfter(Seconds delay, Function<void()>&& function);
};

namespace {

using Clock = std::chrono::steady_clock;

// By shorter ones the engine sends its signals again, and needs them all.
constexpr double shortestLimit = 0.01;

struct Latest {
    std::mutex mutex;
    OwnedCallable callable;
    Clock::time_point due;
    bool isAwaited = false;
};
Latest& latest = *new Latest; // threads may outlive what is destroyed at the end

void dispatch(WorkQueueBase* queue, Seconds delay, Function<void()>&& function)
{
    using Routine = void (*)(WorkQueueBase*, Seconds, Function<void()> &&);
    reinterpret_cast<Routine>(os::EngineTimer::dispatchAfter)(queue, delay, std::move(function));
}

// Until the latest timer is due.
struct Wait : Callable {
    static OwnedCallable make(WorkQueueBase* queue)
    {
        static constexpr Routines own{
            [](Callable*) {}, [](Callable* wait) { delete static_cast<Wait*>(wait); }, end};
        return OwnedCallable{new Wait{{&own}, queue}};
    }

    static void end(Callable* wait)
    {
        WorkQueueBase* const queue = static_cast<Wait*>(wait)->queue;
        OwnedCallable isDue;
        Seconds left{};
        {
            const std::lock_guard lock{latest.mutex};
            left.value = std::chrono::duration<double>{latest.due - Clock::now()}.count();
            if (left.value <= 0) {
                isDue = std::move(latest.callable);
                latest.isAwaited = false;
            }
        }
        if (isDue)
            isDue->routines->call(isDue.get());
        else
            dispatch(queue, left, {make(queue)});
    }

    WorkQueueBase* queue;
};

}

void WorkQueueBase::dispatchAfter(Seconds delay, Function<void()>&& function)
{
    if (delay.value < shortestLimit)
        return dispatch(this, delay, std::move(function));
    OwnedCallable former;
    {
        const std::lock_guard lock{latest.mutex};
        former = std::exchange(latest.callable, std::move(function.callable));
        latest.due = Clock::now()
            + std::chrono::duration_cast<Clock::duration>(
                std::chrono::duration<double>{delay.value});
        if (std::exchange(latest.isAwaited, true))
            return;
    }
    dispatch(this, delay, {Wait::make(this)});
}

}
