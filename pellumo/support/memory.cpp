/*
 * Wraps the C heap for callers of the support layer and makes zero-terminated copies that they
 * own.
 */
#include "pellumo/support/memory.h"

#include "pellumo/core/errors.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <cstdlib>

namespace pellumo {

namespace support {

void* allocMemory(std::size_t size)
{
    // malloc may answer null for 0 bytes; asking for 1 lets null mean failure alone.
    return std::malloc(size ? size : 1);
}

void* reallocMemory(void* memory, std::size_t size)
{
    // A size of 0 could otherwise free the block.
    return std::realloc(memory, size ? size : 1);
}

void freeMemory(void* memory)
{
    std::free(memory);
}

}

char* copyForCaller(std::string_view bytes)
{
    constexpr std::size_t terminator = 4;
    auto* copy = static_cast<char*>(support::allocMemory(bytes.size() + terminator));
    if (!copy)
        raiseError(errOutOfMemory);
    std::fill_n(std::copy(bytes.begin(), bytes.end(), copy), terminator, '\0');
    return copy;
}

}
