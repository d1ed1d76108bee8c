#pragma once

#include <filesystem>

namespace os {

// The folders of the user, as the XDG base directories say. They need not exist.
std::filesystem::path homeFolder();
std::filesystem::path preferencesFolder();
std::filesystem::path dataFolder();
std::filesystem::path cachesFolder();

// What the program keeps of its user in the first two of these tells to whom he sends which form.
// Its own folders there, which this creates, let nobody else in.
void closeOwnFolders();

}
