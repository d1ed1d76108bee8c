#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Entry 52 of the XFA table: whether the forms of two documents are the same. Mode 3 compares what
// their author has made alone. The cabinet, which may be null, gets the differences: see
// piCompareXFAVersions.
bool XFACompareDocumentVersions(
    PDDoc current, PDDoc other, std::int32_t mode, HostCab outDifferences);
