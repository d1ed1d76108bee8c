#pragma once

#include "pellumo/api/types.h"

#include <string_view>

// Writes what an analysis compares into the folder of the document, where the private preference of
// that name asks for it: the first text of a pair as "NAME_current.xml", the second, which may come
// for another document, as "NAME_signed.xml".
void LogModificationAnalysis(PDDoc document, const char* name, std::string_view report);
