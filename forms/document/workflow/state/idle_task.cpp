/*
 * Hands one function to the host's idle loop for a single run, with the held function itself
 * telling whether one waits.
 */
#include "forms/document/workflow/state/idle_task.h"

#include "forms/host/tables/host_callback.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

void IdleTask::schedule(std::int32_t delay, std::function<void()> task)
{
    if (isWaiting())
        return;
    PeluView.registerIdleProc(hostCallback<run>(), this, delay);
    task_ = std::move(task);
}

void IdleTask::cancel()
{
    if (!isWaiting())
        return;
    task_ = nullptr;
    PeluView.unregisterIdleProc(hostCallback<run>(), this);
}

void IdleTask::run(void* self)
{
    auto* holder = static_cast<IdleTask*>(self);
    const std::function<void()> task = holder->task_;
    // The copy above lets the task schedule anew, or destroy its holder, while it runs.
    holder->cancel();
    if (task)
        task();
}
