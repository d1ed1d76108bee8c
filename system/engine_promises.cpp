#include "system/engine_promises.h"

#include <utility>

// The JavaScript engine looks up this function by its name, and finds this one.

namespace JSC {

class QueuedTask;

class MicrotaskQueue {
public:
    void enqueue(QueuedTask&& task);
};

void MicrotaskQueue::enqueue(QueuedTask&& task)
{
    if (!os::EnginePromises::mayGoOn || os::EnginePromises::mayGoOn())
        reinterpret_cast<void (*)(MicrotaskQueue*, QueuedTask &&)>(os::EnginePromises::enqueue)(
            this, std::move(task));
}

}
