/*
 * Answers the host's questions about language, decimal separator and dates. The locale name and
 * the separator follow the user's system locale, while the language of the texts is fixed. Dates
 * leave through one formatter, which the HostText form wraps, and parsed and current times both
 * become local time records.
 */
#include "pellumo/model/model.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/text/time_records.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "system/clock.h"
#include "system/locale.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <string_view>
#include <unicode/dcfmtsym.h>

namespace pellumo::ui {

const char* getAppLanguage()
{
    return "ENU"; // the texts of this host are English
}

bool getLocaleName(LocaleQuery* query)
{
    std::string name = os::userLocale();
    // A name such as "de_CH" becomes "de-CH" here; the other forms keep the underscore.
    if (query->form == LocaleQuery::languageTag)
        std::ranges::replace(name, '_', '-');
    // A name that is too long is cut to fit and still ends in a zero.
    std::snprintf(query->name, sizeof query->name, "%s", name.c_str());
    return true;
}

std::int32_t getUIEncoding()
{
    return model::getHostEncoding();
}

char16_t getDecimalSeparator()
{
    UErrorCode status = U_ZERO_ERROR;
    // Of the digits that are written here, also in Arabic.
    const icu::Locale locale{(os::userLocale() + "@numbers=latn").c_str()};
    // Spreadsheet programs have it in all languages there, and the locale data a comma in French.
    if (std::string_view{locale.getCountry()} == "CH")
        return u'.';
    // When ICU has no symbols to give, the status says so and the point is used.
    const icu::DecimalFormatSymbols symbols{locale, status};
    return U_SUCCESS(status)
        ? symbols.getSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol).charAt(0)
        : u'.';
}

char* formatDateString(const HostTimeRec* time)
{
    char string[64];
    std::snprintf(string, sizeof string, "%04d-%02d-%02d %02d:%02d:%02d", time->year, time->month,
        time->day, time->hour, time->minute, time->second);
    // A negative hour marks a date without a time. With hour -1 and zeros after it, "2024-03-05
    // -1:00:00" is cut at the blank to "2024-03-05".
    if (time->hour < 0) // a day alone
        *std::strchr(string, ' ') = 0;
    // The caller owns the copy and gives it back with support::freeMemory, as formatDateText does.
    return copyForCaller(string);
}

void formatDateText(const HostTimeRec* time, HostText text)
{
    char* string = formatDateString(time);
    setUTF8(text, string);
    support::freeMemory(string);
}

bool parseDateText(const char* text, HostTimeRec* time)
{
    std::tm parts{};
    // The Z stands for UTC, so timegm and not mktime turns the parts into a time.
    const char* rest = strptime(text, "%Y-%m-%dT%H:%M:%SZ", &parts);
    // Null means that the form did not match, and a remainder that something follows the Z. Either
    // way the caller's record stays as it was.
    if (!rest || *rest)
        return false;
    *time = localRecord(timegm(&parts));
    return true;
}

void getCurrentTimeRec(HostTimeRec* record)
{
    *record = localRecord(os::now());
}

}
