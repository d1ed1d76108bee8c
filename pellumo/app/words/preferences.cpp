/*
 * Stores a preference from the words SECTION KEY VALUE and saves it at once. A key without a slash
 * is set straight away as a boolean or a whole number. One with slashes goes into a table of the
 * section, which is fetched, changed through nested cabs and set again. A plain value of another
 * kind is refused, and so is a save that fails.
 */
#include "pellumo/ui/preferences.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/refusal.h"
#include "pellumo/app/words/words.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/ui/ui.h"

#include <charconv>

namespace pellumo {
namespace {

// In a section in the section, for a key with slashes.
void putNested(HostCab section, const std::string& key, const std::string& value)
{
    const std::size_t end = key.find('/');
    if (end == key.npos)
        return value == "true" || value == "false"
            ? text::putCabBool(section, key.c_str(), value == "true")
            : text::putCabText(section, key.c_str(), text::newTextFromString(value.c_str(), 2));
    const std::string name = key.substr(0, end);
    if (!text::getCabCab(section, name.c_str()))
        text::putCabCab(section, name.c_str(), text::newCab());
    // The cab for the first name is there by now, made above if need be, and the rest of the key
    // goes one level down: "b/c" puts "c" into the cab "b".
    putNested(text::getCabCab(section, name.c_str()), key.substr(end + 1), value);
}

void prefer(FormUser&, Arguments arguments)
{
    const char *section = arguments[0].c_str(), *key = arguments[1].c_str();
    const std::string& value = arguments[2];
    const auto keep = [] {
        if (!ui::savePreferences())
            throw Refusal{"prefer: the preference is not kept"};
    };
    if (const std::size_t end = arguments[1].find('/'); end != std::string::npos) {
        const std::string name = arguments[1].substr(0, end);
        CabCabinet inner{ui::getPrefTable(section, name.c_str())};
        if (!inner)
            inner.reset(text::newCab());
        putNested(inner.get(), arguments[1].substr(end + 1), value);
        // release() gives the cab away, so that inner doesn't free it at the end of the block.
        ui::setPrefTable(section, name.c_str(), inner.release());
        return keep();
    }
    if (value == "true" || value == "false") {
        ui::setBoolPref(section, key, value == "true");
        return keep();
    }
    std::int32_t number = 0;
    const char* end = value.data() + value.size();
    // The whole value has to be read: "12a" stops at the "a", and an empty value or one beyond 32
    // bits gives an error.
    if (const auto read = std::from_chars(value.data(), end, number);
        read.ec != std::errc{} || read.ptr != end)
        throw Refusal{inQuotes(onOneLine(value)) + " is neither true, false nor a whole number"};
    ui::setIntPref(section, key, number);
    keep();
}

constexpr Word words[] = {
    {"prefer", "SECTION KEY VALUE",
        "sets a preference for good: true, false or a number; a text for a KEY/KEY", prefer},
};

}

const WordSubject preferenceWords{"Preferences", words};

}
