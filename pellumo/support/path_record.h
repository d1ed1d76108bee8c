#pragma once

#include "pellumo/api/types.h"

#include <filesystem>
#include <string>
#include <string_view>

// What a Path of the standard file systems points to.
struct PathRecord {
    std::filesystem::path file; // absolute, without "." and ".."
};

namespace pellumo {

// For the host's own code.
Path newPath(const std::filesystem::path& file);

}
