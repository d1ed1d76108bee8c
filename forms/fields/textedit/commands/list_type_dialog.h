#pragma once

#include <cstdint>

class TextFormatToolbar;
enum class ListFormat : std::uint32_t;

// Asks how a list is to be numbered, and has the toolbar apply what the person confirms.
void RunListTypeSelectionDialog(
    TextFormatToolbar& toolbar, ListFormat format, std::int32_t start, bool continues);
