#pragma once

#include <cstddef>
#include <filesystem>

namespace pellumo::model {

// Whether the file belongs to an open document, and somebody else has changed it since.
bool isChangedByOthers(const std::filesystem::path& file);

// Tells what the file holds from anything else; that of a missing file is that of an empty one.
std::size_t hashOfFile(const std::filesystem::path& path);

// How often documents have been saved into that file in this run, as signing does.
int timesSavedInto(const std::filesystem::path& file);

}
