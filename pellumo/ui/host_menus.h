#pragma once

#include <span>

namespace pellumo::ui {

struct MenuDescription;

struct MenuItemDescription {
    const char* name;
    const char* title;
    const MenuDescription* submenu = nullptr;
};

struct MenuDescription {
    const char* name;
    std::span<const MenuItemDescription> items;
    const char* title = ""; // of one that is no submenu
};

// The menus with which the host starts. Plug-ins find the items by name and give them their
// commands; an item that gets none stays disabled.
const MenuDescription& formsMenuDescription();
const MenuDescription& formTasksMenuDescription();

// The types of the tools that make form fields; menu items and tools bear the same names.
std::span<const MenuItemDescription> fieldTools();

}
