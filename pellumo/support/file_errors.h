#pragma once

#include "pellumo/api/errors.h"

namespace pellumo {

// What goes wrong with files; the low half of the codes is known to callers.
enum FileError : std::int32_t {
    errFileRead = errFile | 0x07,
    errFileWrite = errFile | 0x08,
    errFilePosition = errFile | 0x09,
    errFileExists = errFile | 0x0A,
    errFileName = errFile | 0x0B,
    errFileDiskFull = errFile | 0x0C,
    errFileIsFolder = errFile | 0x0D,
    errFileInUse = errFile | 0x0E,
    errFolderNotEmpty = errFile | 0x0F,
    errFileNotFound = errFile | 0x11,
    errFileOpen = errFile | 0x12,
    errFileTooLarge = errFile | 0x19,
};

// The code for an errno value; `otherwise` for those that have none of their own.
std::int32_t fileErrorFrom(int systemError, FileError otherwise);

}
