#pragma once

#include "forms/engine/base/xq_string.h"

class XFAFieldImpl;

// Days of a field for dates, or for dates with a time, as people write them.

bool HoldsXFADate(XFAFieldImpl& field);
// What the form will store for a text that was typed: "2031-01-05", with "T10:20:30" where the
// field holds a time too. A text that is no date comes back as it is.
xqString ReadXFADate(XFAFieldImpl& field, const xqString& text);
// The text to enter for a day, "2031-01-05", at the field's present time of day. Where that
// would be taken for another day, as with two digits for the year, it is the value as data has it.
xqString WriteXFADay(XFAFieldImpl& field, const xqString& day);
