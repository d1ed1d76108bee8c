#pragma once

#include "pellumo/api/types.h"

namespace pellumo {

// A moment, in seconds since 1970, as the local clock shows it.
HostTimeRec localRecord(std::int64_t seconds);

// The moment of a record. Fields out of their range count on into the next one.
std::int64_t secondsOf(const HostTimeRec& record);

}
