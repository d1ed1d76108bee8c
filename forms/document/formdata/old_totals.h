#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "pellumo/api/types.h"

#include <vector>

// Other programs fill in a form without its scripts. Whoever opens it has to know which of its
// totals may not fit the entries.

// Whether the document has no XFA form, and one has written its pages, or it was saved with one:
// only the fields are left.
bool AreScriptsLeftOut(PDDoc document);
void TellIfScriptsAreLeftOut(PDDoc document);

// What a number field of a plain form says may be none, such as "3 days": its next calculation
// leaves that out.
void TellOfUnreadNumbers(PDDoc document);
// Other programs write "1.5" into a field for whole numbers, which shows 2 and counts as 1.5.
std::vector<XFAOwnValue> FindRoundedEntries(PDDoc document);

// "1,250 and not 1.250,000": amounts of a plain form that another program has written, and that may
// be meant otherwise than they are read.
std::vector<XFAOwnValue> FindUncertainAmounts(PDDoc document);
void TellOfUncertainAmounts(PDDoc document);
