#pragma once

#include <filesystem>

namespace pellumo::support {

// Whether the file is in the folder of this process for what it has made itself.
bool isTemporaryFile(const std::filesystem::path& file);

// A process that was killed leaves its folder behind, with all that the person had typed. Removes
// those of his that no process has locked.
void removeForsakenFolders();

}
