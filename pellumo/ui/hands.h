#pragma once

#include "pellumo/api/views.h"
#include "pellumo/ui/controls/control.h"

#include <deque>

// Dialogs, bars and panels as the person sees and uses them: the program's words and the tests
// share these. While a dialog is modal, nothing else is within reach.
//
// An item is named by its id without the blanks behind it, its label, or the number that
// describeWindows gives it, and is looked for in the topmost window that has it. A row is named by
// the text that it shows, or as "#3". What can't be done throws Refused.

namespace pellumo::ui {

// Each window's title, then a line for each visible item with id, kind, label and value, and below
// it its entries, rows or nodes.
std::string describeWindows();

// Types a text and leaves the item, turns it "on" or "off", picks a row, or gives a colour.
// "ITEM:ROW" with "on" or "off" adds the row to the selection or takes it out.
void setItem(const std::string& item, const std::string& value);
// Presses a button, link or tab; "ITEM:ROW" hits the picture in front of a row. Refused also when
// OK leaves its dialog open.
void clickItem(const std::string& item);
void doubleClickRow(const std::string& item, const std::string& row);
void dragRow(const std::string& tree, const std::string& row, TreePosition position,
    const std::string& target);
void contextClickItem(const std::string& item);
void hoverOverItem(const std::string& item, bool inside);

// What the item doesn't take is the window's: Tab leaves the item, Return presses the default item
// and Escape cancels.
void pressKeyIn(const std::string& item, char16_t key, std::int32_t modifiers = 0);
void typeInto(const std::string& item, std::u16string_view text); // and stays

// Moves the topmost window.
void moveWindow(std::int32_t left, std::int32_t top);
void resizeWindow(std::int32_t width, std::int32_t height);
void closeWindow();

// The replies go to the enabled edits and lists of the modal dialog, in their order, and the dialog
// is confirmed. Those that are left over stay.
void fillInAndConfirm(std::deque<std::string>& replies);

// By name or title: in the menus, on the toolbars, and last in the context menu of what is
// selected.
void chooseCommand(const std::string& name);

// An error alert that the action brings up is closed, and its message is thrown afterwards.
void refusingErrorAlerts(const std::function<void()>& action);

Control& findControl(const std::string& item); // for tests to look at

// Before plug-ins unload.
void closeAllWindows();

}
