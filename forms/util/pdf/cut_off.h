#pragma once

#include "forms/host/files/path.h"

// Whether the end is missing, with which every PDF file ends.
bool IsCutOff(const CAS::Path& path);
bool IsDataCutOff(const CAS::Path& path); // the same for XML, as far as its last tag tells
