#include "system/locale.h"

#include <cstdlib>

namespace os {

std::string userLocale()
{
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value)
            continue;
        const std::string name{value};
        const std::string locale = name.substr(0, name.find_first_of(".@"));
        return locale == "C" || locale == "POSIX" ? "en_US" : locale;
    }
    return "en_US";
}

}
