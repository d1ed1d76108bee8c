#pragma once

#include "forms/util/files/temp_files.h"
#include "pellumo/api/types.h"

struct ReturnedTotals;

// Whoever returns an XFA form can write anything into the template in his file, and any total into
// its data. So the template that was sent out calculates them, and `totals` gets those that differ.
// Then, or where the answer's template has other scripts, it is there with this template, in a
// copy; otherwise none is. `mayDiffer` is for an answer from another collection, whose template may
// be another version: one with other scripts stays, and so do its totals.
TempFilePath CalculateByOwnTemplate(
    PDDoc dataSet, PDDoc answer, ReturnedTotals& totals, bool mayDiffer);
