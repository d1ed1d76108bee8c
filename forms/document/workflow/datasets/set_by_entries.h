#pragma once

#include "forms/document/scripts/events/calculations.h"
#include "forms/util/strings/form_string.h"

#include <map>
#include <string>

// What the scripts of a plain form set when something is entered or chosen, such as the price of an
// item. Viewers without scripts leave that of the former choice.
struct SetByEntries {
    FieldNames fields; // that have what belongs to the entries now
    std::vector<XFAOwnValue> replaced; // what stood there
    std::vector<XFAOwnValue> kept; // amounts that don't fit, where people or other scripts may have
                                   // written them
    FieldNames withoutFunctions; // that entries may set by functions that are gone
};
bool MayFollowEntries(PDDoc form); // whether it has such scripts
// Of data, only those fields are entries that are `given`.
SetByEntries FollowEntries(PDDoc answer, const FieldNames* given);
// Where the form has what they have set for the present entries.
FieldNames FindSetByEntries(PDDoc form);
// What they set for these, by the name of the field, also for those that the form begins with.
std::map<std::u16string, FormString> TryEntries(PDDoc form);
// Of amounts that people may write, those that the form sets for another item than the chosen one:
// they were there before. In a copy, where something else is chosen then.
std::vector<XFAOwnValue> FindPricesOfOtherItems(
    PDDoc copy, const std::vector<XFAOwnValue>& amounts);
