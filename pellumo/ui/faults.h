#pragma once

#include <functional>
#include <string>

namespace pellumo::ui {

// Hears when a plug-in asks for a dialog or an item that isn't there, or makes a call that doesn't
// fit the item. Plug-ins skip what is missing and drop errors, so nobody else would ever know.
// Unless it is replaced, the line goes to standard error.
std::function<void(const std::string& fault)>& faultListener();

}
