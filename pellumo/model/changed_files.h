#pragma once

#include <filesystem>

namespace pellumo::model {

// Whether the file belongs to an open document, and somebody else has changed it since.
bool isChangedByOthers(const std::filesystem::path& file);

}
