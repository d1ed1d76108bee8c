#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo {

// All that a file holds, or a host error.
std::string readWholeFile(HostFile file);
std::string readWholeFile(FileSystem fileSystem, Path path);

}
