#pragma once

#include "forms/engine/shaping/types.h"

namespace shaping {

// The script of the system's text encoding; unknown when it isn't the system that is asked about.
ScriptCode GetSystemScript(bool system);
// Hebrew when there is a keyboard for it, and else Arabic.
ScriptCode GetRightToLeftKeyboardScript();

}
