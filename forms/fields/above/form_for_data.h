#pragma once

#include "forms/host/files/path.h"

// Data name their form. A response is opened from the file that gathers it, and lies in a temporary
// one meanwhile: its form is the one that went out, if that is known. No path for no file.
// forms/document/workflow/ answers.
CAS::Path FindFormForData(PDDoc document);
