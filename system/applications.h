#pragma once

#include <filesystem>
#include <string>

namespace os {

// Starts another program, which lives on its own: a folder "Name.app" with its code in the file
// "Name". An empty argument is none. False when it can't be started.
bool launchApplication(const std::filesystem::path& folder, const std::string& argument);

}
