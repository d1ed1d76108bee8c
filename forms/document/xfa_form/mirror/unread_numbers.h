#pragma once

#include "pellumo/api/types.h"

// Names the values in the data of an XFA form's number fields that are no numbers, such as "12,50":
// they stay as they are, and nothing reckons with them. Silent where there are none.
void TellOfUnreadXFANumbers(PDDoc document);
