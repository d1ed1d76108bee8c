/*
 * Loads interface strings by index or key. An index becomes a key through a table built at compile
 * time; the guarded loader makes the plug-in's resources current, and the loader by key then fills
 * the text and applies the filter.
 */
#include "forms/host/resources/ui_strings.h"

#include "forms/host/resources/resource_context.h"
#include "forms/host/resources/ui_form_strings.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/uitcore.h"

#include <array>

namespace {

constexpr auto keys = [] {
    // Numbers without a KEY line stay null. One at or above uiStringCount would not compile, as
    // the table is a constant.
    std::array<const char*, uiStringCount> keys{};
#define KEY(index, key) keys[index] = #key;
#include "forms/host/resources/ui_string_keys.inc"
#undef KEY
    return keys;
}();

// Null for an index that names no text.
const char* keyOf(std::int32_t index)
{
    return index >= 0 && index < uiStringCount ? keys[static_cast<std::size_t>(index)] : nullptr;
}

// The filter that a person set for all texts; 0 for none.
std::int16_t uiStringFilter()
{
    // Read once, so a changed preference counts only in the next process. Values outside 4 to 6
    // mean no filter.
    static const auto filter = [] {
        const std::int32_t value = PeluView.getIntPref("AVPrivate", "uiStringFilter", 0);
        return static_cast<std::int16_t>(value >= 4 && value <= 6 ? value : 0);
    }();
    return filter;
}

}

void LoadUIStringByIndex(std::int32_t index, HostText text)
{
    if (const char* key = keyOf(index))
        LoadUIStringGuarded(key, text);
}

void LoadUIStringByKey(const char* key, HostText text)
{
    if (!text)
        return;
    // Emptied first so that no earlier content remains if the host loads nothing.
    ASExtra.makeTextEmpty(text);
    PeluViewUserInterface.loadLocalizedString(UITCORE.getResourceContext(), key, text);
    if (const std::int16_t filter = uiStringFilter())
        tryHost([&] { ASExtra.filterText(text, filter); });
}

void LoadUIStringGuarded(const char* key, HostText text)
{
    const StKWTResourceContext context;
    LoadUIStringByKey(key, text);
}

char* LoadUIStringToBuffer(std::int32_t index, char* buffer, std::uint16_t size)
{
    LoadUIStringBytes(index, buffer, size);
    // With size 0 nothing was written, so the size is tested before the buffer is read.
    return size > 0 && *buffer ? buffer : nullptr;
}

CAS::Text MakeUIStringText(std::int32_t id)
{
    CAS::Text text = CAS::Text::fromTextHandle(nullptr);
    if (id >= 1)
        tryHost([&] {
            CAS::Text loaded;
            LoadUIStringByIndex(id, loaded.handle());
            // Replaced only after loading has succeeded; a failure leaves the text made from null.
            text = std::move(loaded);
        });
    return text;
}

CAS::Text MakeUIStringTextByKey(const std::string& key)
{
    CAS::Text text;
    LoadUIStringGuarded(key.c_str(), text.handle());
    return text;
}
