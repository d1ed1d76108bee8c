#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <vector>

// Another program may have saved a data set's file since it was read here. Then the responses that
// are there hold, and those that were added here come on top. False when there is no newer file.
// Whoever gets true writes the file anew, for what is appended would belong to the old one; the
// store of workflows is locked from before until the file is written.
bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere = {});
// The same for responses that have come from a server, under whose names each program adds them.
// Those that the newer file has are no longer in the list: their rows there hold.
bool TakeOverNewerFileWithArrived(PDDoc dataSet, std::vector<CAS::Text>& addedHere);
// Brings an open data set without changes of its own up to date, and saves it.
void FollowNewerFile(PDDoc dataSet);
// Responses go meanwhile that others have taken out, or that a backup has never had.
bool IsTakingOverNewerFile();
