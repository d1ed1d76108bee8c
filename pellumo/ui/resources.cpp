/*
 * Looks up strings, data, icons and colors by key, number or name. Strings and data come from the
 * bundle of a resource context, or from the main bundle when the context leads to none. The
 * strings of a bundle are parsed at the first request, and they and the icons are kept until the
 * program ends, so icon pointers stay valid while data is handed out as copies.
 */
#include "pellumo/support/byte_stream.h"
#include "pellumo/support/memory.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/image.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "system/bundle.h"
#include "system/keyboards.h"

#include <algorithm>
#include <list>
#include <string_view>
#include <unordered_map>

namespace pellumo::ui {
namespace {

// A backslash before n or t gives a line end or a tab, and before another character just that
// character. The second of two backslashes is consumed with the first, so \\n becomes a backslash
// and an n, not a line end. A lone backslash at the end stays.
std::string unescape(std::string_view escaped)
{
    std::string text;
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        if (escaped[i] != '\\' || i + 1 == escaped.size()) {
            text += escaped[i];
            continue;
        }
        const char next = escaped[++i];
        text += next == 'n' ? '\n' : next == 't' ? '\t' : next;
    }
    return text;
}

// One string a line: its key, a tab, and the text with \n, \t and \\ as escapes.
using Strings = std::unordered_map<std::string_view, std::string>;

// The keys are views into the file's text, which therefore has to outlive the map. Only the values
// are copies.
Strings parseStrings(std::string_view file)
{
    Strings strings;
    while (!file.empty()) {
        const std::string_view line = file.substr(0, file.find('\n'));
        // The last line may lack its line end. Then size + 1 is one more than what is left, and
        // remove_prefix must not be given more than that.
        file.remove_prefix(std::min(file.size(), line.size() + 1));
        // A line without a tab is skipped. Of two lines with the same key the first counts, since
        // emplace doesn't replace.
        if (const std::size_t tab = line.find('\t'); tab != line.npos)
            strings.emplace(line.substr(0, tab), unescape(line.substr(tab + 1)));
    }
    return strings;
}

// Keeps the maps by the address of the bundle. A bundle without the file gets an empty map, so it
// is not searched again at the next request.
const Strings& stringsOf(const os::Bundle& bundle)
{
    static auto& all = *new std::unordered_map<const os::Bundle*, Strings>;
    if (const auto known = all.find(&bundle); known != all.end())
        return known->second;
    const std::string* file = os::findResource(bundle, "en/strings.txt");
    return all.emplace(&bundle, file ? parseStrings(*file) : Strings{}).first->second;
}

}

const os::Bundle& bundleOf(const ResourceContext* context)
{
    const os::Bundle* bundle = context ? os::bundleOfResourceMap(context->resourceMap) : nullptr;
    return bundle ? *bundle : os::mainBundle();
}

// When the key is missing, text stays as it was and the caller has to use the result. The key must
// not be null.
bool loadLocalizedString(const ResourceContext* context, const char* key, HostText text)
{
    const Strings& strings = stringsOf(bundleOf(context));
    const auto found = strings.find(key);
    if (found == strings.end())
        return false;
    setUTF8(text, found->second);
    return true;
}

void* loadResourceData(
    const ResourceContext* context, std::uint32_t type, std::int32_t id, std::int32_t* length)
{
    std::string name;
    // The type is four characters in one number, the highest byte first: 0x54455854 with id 5
    // gives "TEXT/5".
    for (int shift = 24; shift >= 0; shift -= 8)
        name += static_cast<char>(type >> shift);
    const std::string* data = os::findResource(bundleOf(context), name + "/" + std::to_string(id));
    if (!data)
        return nullptr;
    *length = static_cast<std::int32_t>(data->size());
    return copyForCaller(*data);
}

// A number without a string of its own sets an empty text, so nothing tells the caller that it is
// unknown.
void getStringById(std::int32_t id, HostText text)
{
    switch (id) {
    case 0:
        return setUTF8(text, "(mixed)");
    case 13:
        return setUTF8(text,
            "The font may not be embedded. On a computer that does not have it, the field will be "
            "shown in another font.");
    case 15:
        return setUTF8(text,
            "The symbolic font may not be embedded. On a computer that does not have it, the field "
            "will show other characters.");
    case 21:
        return setUTF8(text, "The font can't be used: support for Japanese is not installed.");
    case 22:
        return setUTF8(
            text, "The font can't be used: support for Simplified Chinese is not installed.");
    case 23:
        return setUTF8(
            text, "The font can't be used: support for Traditional Chinese is not installed.");
    case 24:
        return setUTF8(text, "The font can't be used: support for Korean is not installed.");
    case 25:
        return setUTF8(text, "The font can't be used: support for its script is not installed.");
    default:
        return setUTF8(text, "");
    }
}

// Reads each stream to its end and closes it, so the caller must not use the streams afterwards.
// If two have the same state, the later one counts.
HostImage newImageFromStreams(std::int32_t, const ImageStateStream* states, std::int32_t count)
{
    IconImage image;
    for (std::int32_t i = 0; i < count; ++i) {
        image.looks[states[i].state] = readToEnd(states[i].stream);
        support::closeStream(states[i].stream);
    }
    // Nobody gives icons back, and menus ask for the same ones again and again.
    static auto& icons = *new std::list<IconImage>;
    // Icons are the same when all their states hold the same bytes. The list then grows only with
    // new pictures, and adding to it leaves the pointers already handed out valid.
    const auto known = std::find_if(icons.begin(), icons.end(),
        [&](const IconImage& other) { return other.looks == image.looks; });
    return known == icons.end() ? &icons.emplace_back(std::move(image)) : &*known;
}

HostImage getIconByName(const char* name)
{
    if (!name || !*name)
        return nullptr;
    static auto& icons = *new std::unordered_map<std::string, IconImage>;
    // Makes the entry at the first request. The same name gives the same pointer later, as a
    // growing unordered_map doesn't move its elements.
    IconImage& icon = icons[name];
    icon.name = name;
    return &icon;
}

// Goes by the first language of the keyboard, up to an underscore: "ar_EG" is compared as "ar" and
// gives 4. No keyboard, no language or one that isn't listed gives 0.
std::int32_t getInputScript()
{
    constexpr std::pair<std::string_view, std::int32_t> scripts[]
        = {{"ar", 4}, {"he", 5}, {"th", 21}, {"fa", 31}, {"ur", 31}};
    const auto keyboard = os::currentKeyboardSource();
    if (!keyboard || keyboard->languages.empty())
        return 0;
    const std::string& language = keyboard->languages.front();
    for (const auto& [name, script] : scripts)
        if (language.substr(0, language.find('_')) == name)
            return script;
    return 0;
}

HostColor getUIColor(std::int32_t index)
{
    constexpr HostColor highlight{1, {0xB333, 0xD555, fixedOne, 0}};
    constexpr HostColor black{1, {}};
    return index == 0 ? highlight : black;
}

}
