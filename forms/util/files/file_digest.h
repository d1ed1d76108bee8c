#pragma once

#include "forms/host/files/path.h"
#include "forms/util/values/md5.h"

// Of all that the file holds.
MD5Digest DigestFile(const CAS::Path& path);
