#pragma once

#include "forms/document/xfa_form/entries.h"
#include "pellumo/api/types.h"

// A plain form's own scripts may fill it in anew whenever it is opened. Who has entered something
// else there hears what they have replaced, once they have run; but not of the day's date, which
// many forms write. An answer that was sent has its own values again.
void WatchEntriesWhileOpening(PDDoc document, bool isSent);

// What a form on the person's disk holds, before the data of a file fill it that may be anybody's.
EntriesBefore ReadEntriesBeforeData(PDDoc document); // once it is open
