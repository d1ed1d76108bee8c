#pragma once

#include "forms/host/values/text.h"

// The desktop application of the online service. Where it isn't found, nothing is launched.
bool FindDesktopApp(CAS::Text& path);
void LaunchDesktopApp(const CAS::Text& argument);
