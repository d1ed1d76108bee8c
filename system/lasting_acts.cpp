/*
 * Keeps one counter for the whole process, handed out by reference.
 */
#include "system/lasting_acts.h"

namespace os {

std::atomic<int>& lastingActs()
{
    static std::atomic<int> count = 0;
    return count;
}

}
