#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace os {

struct KeyboardSource {
    std::string id;
    std::vector<std::string> languages; // such as "he" or "en_US"; the first is its own

    bool operator==(const KeyboardSource&) const = default;
};

// The keyboards that the user has enabled. Until others are set there is one, for his locale.
const std::vector<KeyboardSource>& keyboardSources();
// The first becomes the current one.
void setKeyboardSources(std::vector<KeyboardSource> sources);

std::optional<KeyboardSource> currentKeyboardSource(); // nothing when there is none at all
bool selectKeyboardSource(const KeyboardSource& source); // false for one that isn't enabled

// When the next key that waits in the event queue was pressed, in seconds; 0 when none waits.
std::uint32_t pendingKeyEventTime();
void setKeyEventPending(bool isPending); // for whoever has the queue

// Whether more input is on its way, so that nobody gets to see what the window would show before.
bool isInputWaiting();
void setInputWaiting(bool isWaiting); // for him too

}
