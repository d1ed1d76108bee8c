#pragma once

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/model/position.h"

#include <optional>

// The place of the last line that says anything: what somebody has typed may end with empty ones.
// `end` is where the text ends.
std::optional<xqMeasureRect> FindLastXFALine(const xqTextDisplay& text, xqTextPosn end);
