#pragma once

#include "pellumo/support/path_record.h"
#include "pellumo/support/remote_files.h"

// What a HostFile points to.
struct HostFileRecord {
    int descriptor = -1; // -1 once the system has taken it back
    FileSystem fileSystem = nullptr;
    PathRecord path;
    std::uint16_t openMode = 0;
    std::uint32_t mode = 0; // bits that callers set for one another
    std::unique_ptr<pellumo::RemoteFile> remote; // in the place of the descriptor
};

namespace pellumo {

// To its file system, an open file is known by another handle.
inline HostFile fileOf(MachineFile machineFile)
{
    return reinterpret_cast<HostFile>(machineFile);
}

}
