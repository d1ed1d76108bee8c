#pragma once

#include "pellumo/api/types.h"

// A plain form's own scripts may fill it in anew whenever it is opened. Who has entered something
// else there hears what they have replaced, once they have run. Only an answer that was sent keeps
// its dates: many forms write that of the day.
void WatchEntriesWhileOpening(PDDoc document, bool isSent);
