#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Entries 8, 9 and 47 of the XFA table: canonical XML by which the host finds out what has changed
// in a document's form. False once the person has been told of an error.

bool XFAGetDocModAnalysis(
    PDDoc document, std::int32_t option, void** outReport, std::int32_t* outLength);
bool XFAGetEmptyReport(void*, void*, void*, void** outReport, std::int32_t* outLength);
bool XFAGetChangeAnalysis(PDDoc document, void** outReport, std::int32_t* outLength);
