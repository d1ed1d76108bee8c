#pragma once

#include "pellumo/api/font_engine.h"

#include <string>

namespace pellumo::fonts {

// These throw the framework's error, as the font engine's.
[[noreturn]] void raiseFontError(TpxFont font, const char* message);
[[noreturn]] void raiseNamedError(TpxErrorID id, std::string name, const char* message);

}
