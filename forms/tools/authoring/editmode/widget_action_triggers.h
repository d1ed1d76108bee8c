#pragma once

#include "pellumo/api/types.h"

#include <span>

// When a widget can perform actions, with the user-interface string that says so.
struct WidgetActionTrigger {
    Atom trigger;
    std::int32_t title;
};
std::span<const WidgetActionTrigger> GetWidgetActionTriggers();
