/*
 * Holds one atomic flag, which a request sets and asking clears.
 */
#include "system/user_cancel.h"

#include <atomic>

namespace os {
namespace {

std::atomic<bool> requested = false;

}

void requestUserCancel()
{
    requested = true;
}

bool checkUserCancel()
{
    return requested.exchange(false);
}

}
