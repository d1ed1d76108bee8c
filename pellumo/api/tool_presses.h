#pragma once

#include "pellumo/api/pelu_view_user_interface.h"

// Entries 322 and 323 of PeluViewUserInterface. They hand a press to the tool of that type, as if
// nobody had asked for it before. In device units of the page view.

inline constexpr TableEntry<PeluViewUserInterfaceTable, 322,
    void(PageView pageView, Atom tool, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount)>
    toolClick;
inline constexpr TableEntry<PeluViewUserInterfaceTable, 323,
    bool(PageView pageView, Atom tool, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount)>
    toolRightPress;
