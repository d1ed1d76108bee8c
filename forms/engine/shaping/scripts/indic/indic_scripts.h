#pragma once

#include "forms/engine/shaping/scripts/script.h"

namespace shaping {

// Only Devanagari, Malayalam and Oriya have a second one.
enum class IndicModel { first, second };

// For the codes from Devanagari to Burmese, and Tibetan.
std::unique_ptr<WRScript> makeIndicScript(FenlixImpl& engine, ScriptCode code, IndicModel model);

}
