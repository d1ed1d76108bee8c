#pragma once

#include "forms/engine/locale/locale_id.h"
#include "pellumo/api/types.h"

// Reads dates and times as XFA forms have them. False, and no change, for other text; what the text
// doesn't tell stays as it was.
bool ParseLocaleDateTime(const xqString& text, xqLocaleId locale, HostTimeRec& time);
bool ParseLocaleDate(const xqString& text, xqLocaleId locale, HostTimeRec& time);
bool ParseLocaleTime(const xqString& text, xqLocaleId locale, HostTimeRec& time);
