#pragma once

#include <cstdint>
#include <functional>

// Something to be done once, later, while the host has nothing else to do. It is forgotten with its
// holder, which the task itself may destroy.
class IdleTask {
public:
    IdleTask() = default;
    ~IdleTask() { cancel(); }
    IdleTask(const IdleTask&) = delete;
    IdleTask& operator=(const IdleTask&) = delete;

    // After so many ticks of 1/60 second. Nothing while a task is waiting.
    void schedule(std::int32_t delay, std::function<void()> task);
    void cancel();
    bool isWaiting() const { return task_ != nullptr; }

private:
    static void run(void* self);

    std::function<void()> task_;
};
