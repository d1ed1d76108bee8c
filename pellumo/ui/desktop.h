#pragma once

#include <string>

namespace pellumo::ui {

// The file that was last handed to another program to open. This host starts none.
inline std::string fileHandedToDesktop;

}
