#pragma once

#include "pellumo/api/as_extra.h"

// What some file systems do beside what all of them do. Operations have names, and their parameters
// and answers stand in a cabinet.
//
// "authenticate" logs in to the server of the path, which must be there. "username" and "password"
// are what it is told; without them the person is asked when it wants to know. After an error
// "responseCode" is the server's status.
//
// "move" gives a folder, with all that is in it, the address "target", where nothing may be yet.

// 0 when the file system of the path has the operation.
inline constexpr TableEntry<ASExtraTable, 111,
    std::int32_t(FileSystem fileSystem, Path path, const char* operation)>
    queryFileSysOperation;
// 0, or an error.
inline constexpr TableEntry<ASExtraTable, 24,
    std::int32_t(FileSystem fileSystem, Path path, const char* operation, HostCab parameters)>
    doFileSysOperation;
