/*
 * Takes the login name from the system's user database, or leaves it empty if the user has no
 * entry there, and keeps the other items as "Identity" preferences under their number, fullName
 * under "1".
 */
#include "pellumo/ui/identity.h"

#include "pellumo/text/cab_record.h"
#include "pellumo/ui/preferences.h"
#include "pellumo/ui/utf8.h"

#include <pwd.h>
#include <unistd.h>

namespace pellumo::ui {

std::string getIdentity(int item)
{
    if (item == loginName) {
        const passwd* user = getpwuid(getuid());
        return user ? user->pw_name : "";
    }
    const CabText stored{getPrefText("Identity", std::to_string(item).c_str())};
    return toUTF8(stored.get());
}

void setIdentity(int item, const std::string& value)
{
    const CabText text{text::newTextFromString(value.c_str(), 2)};
    setPrefText("Identity", std::to_string(item).c_str(), text.get());
}

}
