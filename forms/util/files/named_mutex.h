#pragma once

#include "pellumo/api/core_tool.h"

// A lock that all processes share which open the same name. When the host can't make one, it is
// never locked, and work goes on without it.
class Mutex {
public:
    explicit Mutex(const char* name)
        : mutex_(CoreTool.createMutex(name))
    {
    }
    ~Mutex()
    {
        if (mutex_)
            CoreTool.destroyMutex(mutex_);
    }
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    bool exists() const { return mutex_ != nullptr; }
    bool tryLock() { return mutex_ && CoreTool.tryLockMutex(mutex_); }
    bool unlock() { return mutex_ && CoreTool.unlockMutex(mutex_); }

private:
    HostMutex mutex_;
};
