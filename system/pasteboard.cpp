/*
 * Keeps copied data in a map by flavour. Putting a flavour again replaces its bytes, and get hands
 * out a copy.
 */
#include "system/pasteboard.h"

namespace os {

void Pasteboard::put(const std::string& flavour, std::string bytes)
{
    flavours_[flavour] = std::move(bytes);
}

std::optional<std::string> Pasteboard::get(const std::string& flavour) const
{
    const auto found = flavours_.find(flavour);
    return found == flavours_.end() ? std::nullopt : std::optional{found->second};
}

Pasteboard& generalPasteboard()
{
    static Pasteboard pasteboard;
    return pasteboard;
}

}
