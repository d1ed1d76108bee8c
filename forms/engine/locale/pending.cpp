#include "forms/engine/locale/locale_dates.h"

// No locale is known yet.

xqLocaleId::xqLocaleId(const xqString&) { }

bool IsRightToLeftLocale(xqLocaleId)
{
    return false;
}

bool ParseLocaleDateTime(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}
bool ParseLocaleDate(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}
bool ParseLocaleTime(const xqString&, xqLocaleId, HostTimeRec&)
{
    return false;
}
