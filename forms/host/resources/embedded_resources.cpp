/*
 * Finds the plug-in's PNG files in its bundle, for icons by a tidied name and for the cursor by
 * its number. Callers get pointers to the stored bytes, not copies.
 */
#include "forms/host/resources/embedded_resources.h"

#include "forms/host/resources/plugin_bundle.h"
#include "pellumo/api/pelu_view.h"
#include "system/bundle.h"

#include <string>
#include <string_view>

namespace {

// "A-Barcode Lg_N.png" and "A_Barcode_Lg_N_png" both name A_Barcode_Lg_N.png.
std::string fileNameOf(std::string_view name)
{
    std::string fileName;
    // A run of separators shrinks to one underscore, so "A - B.png" first becomes "A_B_png".
    for (const char c : name) {
        const bool separator = c == '-' || c == '.' || c == ' ' || c == '_';
        if (!separator)
            fileName += c;
        else if (!fileName.ends_with('_'))
            fileName += '_';
    }
    // The fourth character from the end is the underscore before "png"; it turns into the full
    // stop, which gives "A_B.png".
    if (fileName.ends_with("_png"))
        fileName.replace(fileName.size() - 4, 1, 1, '.');
    return fileName;
}

const std::string* findPicture(const char* folder, std::string_view name)
{
    return os::findResource(PluginBundle(), folder + fileNameOf(name));
}

}

bool GetEmbeddedIcon(const char* name, const void** bytes, std::uint32_t* size)
{
    const std::string* icon = findPicture("icons/", name);
    *bytes = icon ? icon->data() : nullptr;
    *size = icon ? static_cast<std::uint32_t>(icon->size()) : 0;
    return icon != nullptr;
}

Cursor GetEmbeddedCursor(std::uint16_t number)
{
    constexpr std::uint16_t ownCursor = 1000;
    // Built once, at the first call, and static because callers are given its address. If the
    // picture isn't found, png tells so below and every number gives null.
    static CursorRecord cursor = [] {
        CursorRecord record{ownCursor};
        if (const std::string* picture
            = findPicture("cursors/", std::to_string(ownCursor) + ".png")) {
            record.png = picture->data();
            record.pngLength = static_cast<std::uint32_t>(picture->size());
            record.hotSpot = {6, 0};
        }
        return record;
    }();
    return number == ownCursor && cursor.png ? &cursor : nullptr;
}
