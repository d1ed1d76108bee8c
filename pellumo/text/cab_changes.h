#pragma once

#include "pellumo/api/types.h"

namespace pellumo {

// Does to a cabinet what made one out of the other, key by key, also in the cabinets inside.
// One whose keys are all numbers is a list: what was added there comes to what others have added.
void replayCabChanges(HostCab target, HostCab before, HostCab after);

}
