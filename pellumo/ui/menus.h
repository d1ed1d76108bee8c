#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

// Menus and toolbars as the person sees and uses them. Nothing found here needs to be released.

namespace pellumo::ui {

// By name, in the menu bar and the task menus. Null when there is none.
MenuItem findMenuItem(const char* name);
// By name or title, which may lack the dots at its end; in one menu also as "#3". Of several, the
// first that can be chosen.
MenuItem findShownItem(const std::string& wanted);
MenuItem findShownItem(Menu menu, const std::string& wanted);
std::int32_t indexOfItem(Menu menu, const char* name); // in the menu itself; -1 for none
ToolbarButton findShownButton(const std::string& wanted);

// One line an item that is shown, submenus indented: "[name] title", with a "*" before it when it
// is marked and "(...)" around it while it cannot be chosen.
std::string describeMenu(Menu menu, const std::string& indentation = {});
std::string describeToolbar(Toolbar toolbar, const std::string& indentation = {});
std::string describeCommands(); // all menus and toolbars, each below its title

std::string titleOf(MenuItem item);
bool isShown(MenuItem item);
bool isMarked(MenuItem item);

// Chooses the item or button. False when it is hidden or disabled; an error that ends the command
// is shown in an alert, as any other command's.
bool choose(MenuItem item);
bool choose(ToolbarButton button);

}
