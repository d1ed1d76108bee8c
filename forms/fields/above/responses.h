#pragma once

#include "forms/host/files/path.h"
#include "pellumo/api/types.h"

#include <optional>
#include <vector>

// The forms inside a file that gathers responses, which can be opened while that one is open;
// nothing for any other document. forms/document/workflow/ answers.
std::optional<std::vector<CAS::Path>> ListResponseFiles(PDDoc document);
