#pragma once

#include "forms/util/files/temp_files.h"
#include "pellumo/api/types.h"

struct ReturnedTotals;

// Whoever returns an XFA form can write anything into the template in his file, and any total into
// its data. So the template that was sent out calculates them. `totals` gets those that differ;
// then the answer is there with them, in a copy that has this template, and otherwise none is.
TempFilePath CalculateByOwnTemplate(PDDoc dataSet, PDDoc answer, ReturnedTotals& totals);
