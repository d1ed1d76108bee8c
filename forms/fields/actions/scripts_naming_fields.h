#pragma once

#include "pellumo/api/types.h"

#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

class CPDFieldTree;

// Whether a script asks for one of these fields by its name.
bool NamesAnyField(std::u16string_view script, const std::set<std::u16string>& fieldNames);

// Where scripts ask for one of these fields by its name: the names of fields, scripts and
// bookmarks, and the numbers of pages. A name that a script puts together isn't found. Of the
// groups, which have no value, only `getField` counts: totals and lists take all that is in them.
std::set<std::u16string> FindScriptsNamingFields(PDDoc document, CPDFieldTree& tree,
    const std::set<std::u16string>& fieldNames, const std::set<std::u16string>& groupNames = {});

// What all new names have before the old one, and behind its first part.
struct NameAffixes {
    std::u16string prefix, suffix;
    bool operator==(const NameAffixes&) const = default;
};

// The same script with other names in the calls that take fields by their names. One that also asks
// for other fields stays as it is. So does one that puts a name together, as in `"sum" + i`, unless
// there are affixes for that.
std::u16string RenameFieldsInCalls(std::u16string_view script,
    const std::unordered_map<std::u16string, std::u16string>& names,
    const NameAffixes& affixes = {});
