#pragma once

#include <cstdint>

// The codes of host errors that callers know by their numbers.
enum HostError : std::int32_t {
    errGeneral = 1,
    errOutOfMemory = 2,
    errBadParameter = 0x40000003,
    errBadForm = 0x40000004, // a loop or too deep a nesting in the form's field hierarchy
    errMissingLibrary = 0x40000007,
    errNotSupported = 0x40000009,
    errNotPermitted = 0x20030028, // by the security of the document
    errUnreadableDoc = 0x4003000C,
    errFile = 0x400A0000, // with the file system's own code in its low 16 bits
};
