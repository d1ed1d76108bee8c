#pragma once

#include "pellumo/api/types.h"

#include <set>
#include <string>

class CPDFieldTree;

// Where scripts ask for one of these fields by its name: the names of fields, scripts and
// bookmarks, and the numbers of pages. A name that a script puts together isn't found.
std::set<std::u16string> FindScriptsNamingFields(
    PDDoc document, CPDFieldTree& tree, const std::set<std::u16string>& fieldNames);
