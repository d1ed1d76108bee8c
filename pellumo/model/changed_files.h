#pragma once

#include <filesystem>

namespace pellumo::model {

// Whether the file belongs to an open document, and somebody else has changed it since.
bool isChangedByOthers(const std::filesystem::path& file);

// How often documents have been saved into that file in this run, as signing does.
int timesSavedInto(const std::filesystem::path& file);

}
