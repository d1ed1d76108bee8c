/*
 * Maps a key with its modifiers to a procedure. The latest registration is found first and hides
 * earlier ones for the same keys.
 */
#include "pellumo/view/shortcuts.h"

#include "pellumo/view/call_out.h"

#include <algorithm>
#include <vector>

namespace pellumo::view {
namespace {

struct Shortcut {
    char16_t key;
    std::int16_t modifiers;
    ExecuteProc proc;
    void* clientData;
};

std::vector<Shortcut> shortcuts; // the latest first

auto findShortcut(char16_t key, std::int16_t modifiers)
{
    // Modifiers must match exactly; one more held down makes it another shortcut.
    return std::ranges::find_if(shortcuts,
        [&](const Shortcut& each) { return each.key == key && each.modifiers == modifiers; });
}

}

void registerShortcut(char16_t key, std::int16_t modifiers, ExecuteProc proc, void* clientData)
{
    shortcuts.insert(shortcuts.begin(), {key, modifiers, proc, clientData});
}

// Removes the latest registration only. If the keys were registered twice, the earlier procedure
// runs again.
void unregisterShortcut(char16_t key, std::int16_t modifiers)
{
    if (const auto found = findShortcut(key, modifiers); found != shortcuts.end())
        shortcuts.erase(found);
}

bool runShortcut(char16_t key, std::int16_t modifiers)
{
    const auto found = findShortcut(key, modifiers);
    if (found == shortcuts.end())
        return false;
    // Works on a copy, since the procedure may unregister itself and so remove the entry.
    callOut([shortcut = *found] { shortcut.proc(shortcut.clientData); });
    return true;
}

}
