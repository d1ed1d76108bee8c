#include "pellumo/ui/preferences.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/refusal.h"
#include "pellumo/app/words/words.h"
#include "pellumo/ui/ui.h"

#include <charconv>

namespace pellumo {
namespace {

void prefer(FormUser&, Arguments arguments)
{
    const char *section = arguments[0].c_str(), *key = arguments[1].c_str();
    const std::string& value = arguments[2];
    const auto keep = [] {
        if (!ui::savePreferences())
            throw Refusal{"prefer: the preference is not kept"};
    };
    if (value == "true" || value == "false") {
        ui::setBoolPref(section, key, value == "true");
        return keep();
    }
    std::int32_t number = 0;
    const char* end = value.data() + value.size();
    if (const auto read = std::from_chars(value.data(), end, number);
        read.ec != std::errc{} || read.ptr != end)
        throw Refusal{inQuotes(onOneLine(value)) + " is neither true, false nor a whole number"};
    ui::setIntPref(section, key, number);
    keep();
}

constexpr Word words[] = {
    {"prefer", "SECTION KEY VALUE", "sets a preference for good: true, false or a number", prefer},
};

}

const WordSubject preferenceWords{"Preferences", words};

}
