#pragma once

#include "pellumo/api/core_tool.h"

namespace pellumo {

// Locks that all processes of the user share by name. A process that ends lets go of its own.
// Within a process every handle to a name stands for the same holder, who may lock again.
HostMutex createMutex(const char* name);
void destroyMutex(HostMutex mutex);
bool tryLockMutex(HostMutex mutex);
bool unlockMutex(HostMutex mutex);

}
