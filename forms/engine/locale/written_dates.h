#pragma once

#include "forms/engine/locale/fallback_list.h"

// "2027-05-04" for "May 4th, 2027" and "Dienstag, 4. Mai 2027": a day and a whole year beside a
// month that has its name in the locale, in English, German or French. Empty for all else.
xqString ReadDateWithMonthName(const xqString& text, const xqLocaleFallbackList& locale);
