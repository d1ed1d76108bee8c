/*
 * Allocates and frees host memory, with failure reported either as null or, through orRaise, as a
 * host error.
 */
#include "forms/host/values/host_memory.h"

#include "forms/host/tables/host_calls.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pelu_support.h"

#include <cstring>

namespace {

void* orRaise(void* memory)
{
    if (!memory)
        raiseHostError(errOutOfMemory);
    return memory;
}

}

void* AllocOrRaise(std::size_t size)
{
    return orRaise(PeluSupport.allocMemory(size));
}

void* AllocZeroed(std::size_t count, std::size_t size)
{
    std::size_t total;
    // The product is checked for overflow first, then against 32 bits: 65536 times 65536 is
    // 0x100000000, one more than the largest size let through.
    if (__builtin_mul_overflow(count, size, &total) || total > 0xFFFFFFFF)
        return nullptr;
    void* memory = PeluSupport.allocMemory(total);
    return memory ? std::memset(memory, 0, total) : nullptr;
}

void* AllocZeroedOrRaise(std::size_t count, std::size_t size)
{
    return orRaise(AllocZeroed(count, size));
}

void* ReallocOrRaise(void* memory, std::size_t size)
{
    // Without a block to grow, this is a fresh allocation of one zeroed element.
    return memory ? orRaise(PeluSupport.reallocMemory(memory, size)) : AllocZeroedOrRaise(1, size);
}

void SafeFree(void* memory)
{
    if (memory)
        PeluSupport.freeMemory(memory);
}
