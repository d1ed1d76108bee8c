/*
 * Fills a buffer from the system in blocks, since one call is limited: 600 bytes take calls of
 * 256, 256 and 88.
 */
#include "pellumo/support/random.h"

#include <unistd.h>

#include <algorithm>

namespace pellumo {

bool generateRandomBytes(void* bytes, std::int32_t count)
{
    constexpr std::int32_t mostAtOnce = 256; // what getentropy takes
    for (std::int32_t done = 0; done < count; done += mostAtOnce)
        if (getentropy(static_cast<char*>(bytes) + done,
                static_cast<std::size_t>(std::min(count - done, mostAtOnce)))
            != 0)
            return false;
    return true;
}

}
