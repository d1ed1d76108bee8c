#pragma once

#include "pellumo/api/types.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace pellumo {
struct RemoteFileSystem;
}

// What a Path points to.
struct PathRecord {
    std::filesystem::path file; // absolute, without "." and ".."
    const pellumo::RemoteFileSystem* remote = nullptr; // with one, `file` holds an address instead
    bool isPut = false; // of an address
};

namespace pellumo {

// For the host's own code.
Path newPath(const std::filesystem::path& file);

}
