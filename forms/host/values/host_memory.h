#pragma once

#include <cstddef>
#include <memory>

// Memory that passes between the plug-in and the host, which frees what it takes over and leaves to
// the plug-in what it gives away. "OrRaise": without memory the host error errOutOfMemory is
// raised.

void* AllocOrRaise(std::size_t size);
void* AllocZeroed(std::size_t count, std::size_t size); // null without memory, or from 4 GB on
void* AllocZeroedOrRaise(std::size_t count, std::size_t size);
void* ReallocOrRaise(void* memory, std::size_t size); // a null pointer gets zeroed memory
void SafeFree(void* memory);

struct FreeHostMemory {
    void operator()(void* memory) const { SafeFree(memory); }
};

// What the host allocated for its caller: HostMemory<char> bytes{ASExtra.copyText...(...)}.
template <class Type> using HostMemory = std::unique_ptr<Type, FreeHostMemory>;
