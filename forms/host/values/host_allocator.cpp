/*
 * Gives the host's allocator the C++ manner of failing, by exception.
 */
#include "forms/host/values/host_allocator.h"

#include "forms/host/tables/chained_exception.h"
#include "pellumo/api/pelu_support.h"

void* PeluMallocOrThrow(std::size_t size)
{
    void* memory = PeluSupport.allocMemory(size);
    // Throws when the condition is false, here for null.
    ASUtil::ThrowSimpleExceptionIf(memory, ASUtil::outOfMemory, " ", 79);
    return memory;
}

void PeluFree(void* memory)
{
    PeluSupport.freeMemory(memory);
}
