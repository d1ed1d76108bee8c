#pragma once

#include "forms/host/files/path.h"

// Whether a mail program has put the file there to have its attachment opened. Such files don't
// last.
bool IsMailAttachmentPath(const CAS::Path& path);
