/*
 * Numbers objects from 1 and links dead ones into a global list, which the outermost release
 * empties while nested releases only add to it.
 */
#include "forms/fields/autofill/engine/counted.h"

namespace {

std::uint64_t lastSerial = 0;
AFRefCounted* waiting = nullptr;
bool isDestroying = false;

}

AFRefCounted::AFRefCounted()
    : serial_(++lastSerial)
{
}

void AFRefCounted::release()
{
    if (--references_ != 0)
        return;
    nextToDestroy_ = std::exchange(waiting, this);
    if (std::exchange(isDestroying, true))
        return;
    while (waiting)
        delete std::exchange(waiting, waiting->nextToDestroy_);
    isDestroying = false;
}
