#pragma once

#include <string>
#include <string_view>

namespace pellumo::ui {

// For texts that forms and servers wrote: what would steer the terminal, and so could hide or forge
// a line, is shown as "\x1B". Only tabs and line ends stay, each of these as a line feed.
std::string escapeControls(std::string_view text);

// Puts a line on standard error. Further lines of the text are indented: none passes for one of the
// program's own. What is very long lacks its middle.
void tellPerson(const std::string& text);

}
