#pragma once

#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/lc_time.h"

// The day on which the shown time lies, when it was read for that date: in the machine's zone it
// may be the day before or after.
LcDate MoveToZone(const LcDate& date, const LcTime& time);

struct LcDateTime {
    static LcDateTime now(); // shown in the machine's zone
    // "2024-05-17T10:20:30Z", each half as LcDate and LcTime read it, in the machine's zone. Either
    // may be invalid, as the time is after a mere date.
    static LcDateTime fromISO(const xqString& text, const xqLocaleFallbackList& dateLocale,
        const xqLocaleFallbackList& timeLocale);

    // By a date picture, "T" and a time picture. Empty when a half is invalid or the "T" is
    // missing.
    xqString format(const xqString& picture) const;

    LcDate date;
    LcTime time;
};
