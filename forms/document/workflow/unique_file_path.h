#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"

// A place beside the model where nothing is yet: "name_suffix.pdf", "name_suffix_0001.pdf" and so
// on. Without an extension it is the model's. No path without a model.
CAS::Path UniqueFilePath(const CAS::Path& model, const CAS::Text& suffix, const char* extension);
