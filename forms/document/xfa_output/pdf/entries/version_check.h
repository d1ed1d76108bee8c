#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Gives the document scripts that run when it is opened: a viewer that is too old for forms of that
// version, which is ten times XFA's, says so and offers an update. Scripts that the document has
// already stay. Versions below 2.1 ask for nothing.
void AddVersionCheckScripts(PDDoc document, std::int64_t templateVersion);
