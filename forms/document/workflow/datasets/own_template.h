#pragma once

#include "forms/util/files/temp_files.h"
#include "pellumo/api/types.h"

struct ReturnedTotals;

// Whoever returns an XFA form can write any total into its data. So the data set's template
// calculates them, and `totals` gets those that differ. Then the answer is there with them, in a
// copy; otherwise none is. A template that calculates otherwise is of another version of the form:
// it stays, and so do its totals.
TempFilePath CalculateByOwnTemplate(PDDoc dataSet, PDDoc answer, ReturnedTotals& totals);
