#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/cab.h"

// Who has sent the data of a form, when, and with which submission: what its sender's viewer has
// written into a comment of an XML file. No cabinet where there is none.
CAS::Cab ReadResponseProperties(const CAS::Path& data);
