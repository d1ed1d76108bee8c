#pragma once

#include "pellumo/api/types.h"

// Other programs fill in a form without its scripts. Whoever opens it has to know which of its
// totals may not fit the entries.

// For a document without an XFA form, whose pages one has written, or that was saved with one: only
// the fields are left.
void TellIfScriptsAreLeftOut(PDDoc document);

// What a number field of a plain form says may be none, such as "3 days": its next calculation
// leaves that out.
void TellOfUnreadNumbers(PDDoc document);
