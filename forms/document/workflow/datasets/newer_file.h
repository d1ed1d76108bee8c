#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <vector>

// Another program may have saved a data set's file since it was read here. Then the responses that
// are there hold, and those that were added here come on top. False when there is no newer file.
// Whoever gets true writes the file anew, for what is appended would belong to the old one; the
// store of workflows is locked from before until the file is written.
bool TakeOverNewerFile(PDDoc dataSet, const std::vector<CAS::Text>& addedHere = {});
// Responses go meanwhile that others have taken out, or that a backup has never had.
bool IsTakingOverNewerFile();
