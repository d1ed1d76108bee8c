#include "forms/engine/locale/locale_dates.h"
#include "forms/engine/locale/number_symbols.h"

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

char32_t GetLocaleZeroDigit(const xqString&)
{
    return U'0';
}
std::optional<std::int32_t> FindPictureRadix(const xqString&, const xqString&)
{
    return std::nullopt;
}
