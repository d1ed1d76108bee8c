/*
 * Keeps the list of enabled keyboards with the index of the current one, and two marks about
 * waiting input, which are set from outside and only read back here.
 */
#include "system/keyboards.h"

#include "system/clock.h"
#include "system/locale.h"

#include <algorithm>

namespace os {
namespace {

std::uint32_t pendingSince = 0;
bool hasInputWaiting = false;

struct Keyboards {
    std::vector<KeyboardSource> sources{{userLocale(), {userLocale()}}};
    std::size_t current = 0;
};

Keyboards& keyboards()
{
    static Keyboards all;
    return all;
}

}

const std::vector<KeyboardSource>& keyboardSources()
{
    return keyboards().sources;
}

void setKeyboardSources(std::vector<KeyboardSource> sources)
{
    // The index goes back to 0 with the new list, so it can't point past a shorter one.
    keyboards() = {std::move(sources)};
}

std::optional<KeyboardSource> currentKeyboardSource()
{
    const auto& [sources, current] = keyboards();
    return sources.empty() ? std::nullopt : std::optional{sources[current]};
}

bool selectKeyboardSource(const KeyboardSource& source)
{
    auto& [sources, current] = keyboards();
    const auto found = std::ranges::find(sources, source);
    // An unknown source leaves the current one as it was.
    if (found != sources.end())
        current = found - sources.begin();
    return found != sources.end();
}

std::uint32_t pendingKeyEventTime()
{
    return pendingSince;
}

bool isInputWaiting()
{
    return hasInputWaiting;
}

void setInputWaiting(bool isWaiting)
{
    hasInputWaiting = isWaiting;
}

void setKeyEventPending(bool isPending)
{
    // The 1 tells a key pressed in the first second from none: 59 ticks give 1, 120 give 3.
    pendingSince = isPending ? 1 + tickCount() / 60 : 0;
}

}
