#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/types.h"

// The program that loaded the plug-in, and the files around both.

// Whether it is the process in which a web browser runs its plug-ins.
bool IsBrowserPluginHost();
std::string GetHostVersionText(); // "11.0.22"
// Submissions to servers then write header lines with CR LF, else with LF alone.
bool LacksPDFViewerVersion();
// Whether the user has asked to cancel what is going on; long loops ask now and then.
bool CheckUserCancel();

// The path of the executable itself, where the bundle has a link to it. No path when it can't be
// had.
CAS::Path GetPluginExecutablePath();
// A file of that name among the user's preferences or else beside the program. No path when there
// is none.
CAS::Path FindSupportFile(const char* name);
// An embedded resource, for the caller to close; null when there is none of that name.
ByteStream OpenResourceStream(const char* name);
