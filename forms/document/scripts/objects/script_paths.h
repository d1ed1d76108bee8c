#pragma once

#include "forms/host/files/path.h"
#include "forms/util/strings/form_string.h"

// Scripts name files by device-independent paths; relative ones start beside the document's own
// file.

enum class PathBase { localFile, anyFile }; // where that file may lie for it

// No path for a null name, or one that can't be read.
CAS::Path ResolveScriptPath(
    PDDoc document, const FormString& name, PathBase base = PathBase::localFile);
// The path that the name has on the file system, where it is relative to no file.
CAS::Path ResolveScriptPath(FileSystem fileSystem, const FormString& name);
