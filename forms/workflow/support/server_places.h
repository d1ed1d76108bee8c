#pragma once

#include "forms/host/files/path.h"

#include <string>

// Files and folders that others reach too, by their addresses.

// Where something of that address is: on a web server, or in the local folder of a share. No path
// when it can't be reached from here.
CAS::Path PathOfServerURL(const std::string& url);
// Empty for what lies on no server. That of a share's folder ends with a slash.
std::string ServerURLOfPath(const CAS::Path& path);

// False unless all of it was written, and the server has taken it.
bool CopyFileTo(const CAS::Path& source, const CAS::Path& target);
// Also when it isn't there.
bool RemoveServerFolder(const CAS::Path& folder);
