/*
 * Reads the user's locale from the environment, and turns the name of a locale into a language
 * number with the help of two tables.
 */
#include "system/locale.h"

#include <algorithm>
#include <cstdlib>

namespace os {

std::string userLocale()
{
    // The first variable that is set and not empty decides, whatever the later ones say.
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value)
            continue;
        const std::string name{value};
        // "de_DE.UTF-8" becomes "de_DE", and "C.UTF-8" becomes "C", which counts as English below.
        const std::string locale = name.substr(0, name.find_first_of(".@"));
        return locale == "C" || locale == "POSIX" ? "en_US" : locale;
    }
    return "en_US";
}

std::optional<int> languageNumber(std::string_view locale)
{
    // The position is the number, so a name put in or taken out shifts all those behind it.
    static constexpr std::string_view fromZero[] = {"en", "fr", "de", "it", "nl", "sv", "es", "da",
        "pt", "nb", "he", "ja", "ar", "fi", "el", "is", "mt", "tr", "hr", "zh_TW", "ur", "hi", "th",
        "ko", "lt", "pl", "hu", "et", "lv", "se", "fo", "fa", "ru", "zh", "nl_BE", "ga", "sq", "ro",
        "cs", "sk", "sl", "yi", "sr", "mk", "bg", "uk", "be", "uz", "kk", "az", "az_IR", "hy", "ka",
        "mo", "ky", "tg", "tk", "mn_CN", "mn", "ps", "ku", "ks", "sd", "bo", "ne", "sa", "mr", "bn",
        "as", "gu", "pa", "or", "ml", "kn", "ta", "te", "si", "my", "km", "lo", "vi", "id", "tl",
        "ms", "ms_BN", "am"};
    static constexpr std::pair<std::string_view, int> others[] = {{"no", 9}, {"nn", 9},
        {"zh_HK", 19}, {"zh_Hant", 19}, {"eu", 98}, {"ca", 99}, {"ug", 105}, {"af", 110}};
    std::string whole{locale};
    std::ranges::replace(whole, '-', '_');
    // The whole name goes first, since "nl-BE" has a number of its own, 34. "de_AT" isn't listed
    // and is found as "de", 2.
    for (const std::string& name : {whole, whole.substr(0, whole.find('_'))}) {
        if (const auto found = std::ranges::find(fromZero, name); found != std::end(fromZero))
            return static_cast<int>(found - fromZero);
        for (const auto& [other, number] : others)
            if (other == name)
                return number;
    }
    return std::nullopt;
}

}
