#pragma once

#include <filesystem>

namespace os {

// The folders of the user, as the XDG base directories say. They need not exist.
std::filesystem::path homeFolder();
std::filesystem::path preferencesFolder();
std::filesystem::path dataFolder();
std::filesystem::path cachesFolder();

}
