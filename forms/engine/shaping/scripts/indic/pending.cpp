#include "forms/engine/shaping/scripts/indic/indic_scripts.h"

namespace shaping {

// No syllables are formed yet: these scripts get a glyph for each character.
std::unique_ptr<WRScript> makeIndicScript(FenlixImpl& engine, ScriptCode, IndicModel)
{
    return std::make_unique<WRScript>(engine);
}

}
