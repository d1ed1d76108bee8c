#pragma once

#include "pellumo/api/types.h"

// A plain form's own scripts may fill it in anew whenever it is opened. Who has entered something
// else there hears what they have replaced, once they have run; but not of the day's date, which
// many forms write. An answer that was sent has its own values again.
void WatchEntriesWhileOpening(PDDoc document, bool isSent);
