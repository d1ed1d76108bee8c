#include "forms/engine/locale/locale_id.h"

// No locale is known yet.

xqLocaleId::xqLocaleId(const xqString&) { }

bool IsRightToLeftLocale(xqLocaleId)
{
    return false;
}
