#pragma once

#include "pellumo/api/types.h"

// Some programs tick a box on the page alone, and others take its tick away by the value alone. The
// file is the same, and the box stays ticked. Who opens it hears of that.
void TellOfShownTicks(PDDoc document);
