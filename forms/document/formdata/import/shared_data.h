#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <set>
#include <vector>

class ImportMisfits;

// Several fields of a form in XFA may show the same data. Other programs know nothing of that: who
// has filled in one of the fields there has left the others as they were. Gets the places of the
// values that are not to be set, since another field says more, and notes those that are lost.
std::set<std::size_t> FindOutdoneXFAValues(PDDoc document, const std::vector<FormString>& names,
    const std::vector<FormString>& values, ImportMisfits& misfits);
