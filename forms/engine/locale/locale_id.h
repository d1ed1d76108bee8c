#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>
#include <string_view>

// A locale by its number: the built-in ones are above 0, those that forms define below. A number
// never changes its meaning; 0 is a locale that isn't known.
struct xqLocaleId {
    xqLocaleId() = default;
    // "de_DE" in any case, also as "de-de", "de_DE.UTF-8" or "de_DE@euro". Parents aren't tried:
    // what isn't known as a whole gets 0.
    explicit xqLocaleId(std::string_view name);

    explicit operator bool() const noexcept { return value != 0; }
    friend bool operator==(xqLocaleId, xqLocaleId) noexcept = default;

    std::int32_t value = 0;
};

xqString GetLocaleName(xqLocaleId locale); // "x" for an unknown one
// The character set by which fonts are chosen for the locale, such as "iso88591"; "ibm367" for an
// unknown one and empty when the form that defines it names none.
xqString GetLocaleCodePage(xqLocaleId locale);

// False for unknown locales.
bool IsRightToLeftLocale(xqLocaleId locale);
bool IsCJKLocale(xqLocaleId locale);
bool IsThaiLocale(xqLocaleId locale);

const xqString& GetDefaultLocaleName(); // "en_US"
xqString GetSystemLocaleName(); // the user's, as language_REGION

// Gives the name of a form's own locale a number, if it has none yet. What follows a "." is its
// character set.
xqLocaleId RegisterLocaleName(std::string_view name);

// The spelling under which locales are known: "sr_latn_cs" becomes "sr_Latn_CS". Anything else than
// letters and the first "-" stays.
xqString NormaliseLocaleName(std::string_view name);
// Without the character set and modifier, which begin at "." and "@".
std::string_view StripLocaleCodeset(std::string_view name) noexcept;
xqLocaleId FindLocaleId(std::string_view normalisedName) noexcept;
