#pragma once

#include "pellumo/api/pelu_view.h"

// A new item of a host menu. Its title is a user-interface string, a text that stays the caller's,
// or a string in the encoding of the user interface.
struct MenuItemDescription {
    std::int32_t titleId = -1;
    HostText title = nullptr;
    const char* name = ""; // also the title when there is no other

    Menu submenu = nullptr;
    bool longMenusOnly = false;
    char shortcut = 0;
    std::uint16_t modifiers = 0;
    HostImage icon = nullptr;
    std::int32_t position = 0;

    void* clientData = nullptr;
    ExecuteProc execute = nullptr;
    TestProc enabled = nullptr;
    TestProc marked = nullptr;
    TestProc visible = nullptr;
};
MenuItem NewMenuItem(const MenuItemDescription& description); // the caller releases it
void AddMenuItemFromDescription(Menu menu, const MenuItemDescription& description);
void AddMenuSeparator(Menu menu, std::int32_t position);
