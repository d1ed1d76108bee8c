#pragma once

#include "pellumo/ui/controls/control.h"

// The text that describes a dialog; docs/dialogs.md has its grammar.

namespace pellumo::ui {

inline constexpr std::size_t deepestResource = 32; // rows, columns and groups in each other
inline constexpr std::size_t mostResourceItems = 2000;
inline constexpr std::size_t longestResourceText = 10000;
inline constexpr std::int32_t largestItemSize = 4000;

struct MalformedResource : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The items, not yet placed, below a group whose label is the dialog's title. Throws
// MalformedResource, which tells the line.
std::shared_ptr<Box> readDialogResource(const std::string& name, std::string_view text);

// Null for a kind that there isn't.
std::shared_ptr<Control> makeItem(const std::string& kind);

}
