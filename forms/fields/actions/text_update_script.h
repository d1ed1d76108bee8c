#pragma once

#include "pellumo/api/types.h"

// Adds the plug-in's own script "!ZRVK::TextUpdate.js" to the document's scripts, unless it is
// there.
void InstallTextUpdateScript(ViewDoc view);
