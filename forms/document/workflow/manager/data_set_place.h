#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/types.h"

#include <cstdint>

// People put the files of a form away, and the next one of that name takes their places. So the
// path in a workflow's record may lead to the responses of another one.

// As its form, its data set and so on: members' answers and archives are of the same workflow, too.
bool IsInWorkflow(PDDoc document, const CAS::Text& workflowId, std::uint32_t state);
// Where the record says, or else where a window shows it. No path when nobody knows. What is there
// and can't be read counts as the data set: whoever opens it hears why.
CAS::Path FindDataSet(const CAS::Text& workflowId, const CAS::Cab& record);
