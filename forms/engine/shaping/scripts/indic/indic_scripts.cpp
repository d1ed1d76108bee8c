/*
 * Picks and creates the class that shapes a given Indic script in the model asked for.
 */
#include "forms/engine/shaping/scripts/indic/indic_scripts.h"

#include "forms/engine/shaping/scripts/indic/devanagari_script2.h"
#include "forms/engine/shaping/scripts/indic/members.h"

namespace shaping {

namespace {

// With one class given, Second is the same as First, so the script has one implementation and the
// model makes no difference.
template <class First, class Second = First>
std::unique_ptr<WRScript> make(FenlixImpl& engine, IndicModel model)
{
    if (model == IndicModel::second)
        return std::make_unique<Second>(engine);
    return std::make_unique<First>(engine);
}

}

std::unique_ptr<WRScript> makeIndicScript(FenlixImpl& engine, ScriptCode code, IndicModel model)
{
    using enum ScriptCode;
    // Devanagari, Oriya and Malayalam name two classes, and the model chooses between them.
    switch (code) {
    case devanagari:
        return make<WRDevanagariScript, WRDevanagariScript2>(engine, model);
    case gurmukhi:
        return make<WRGurmukhiScript>(engine, model);
    case gujarati:
        return make<WRGujaratiScript>(engine, model);
    case oriya:
        return make<WROriyaScript, WROriyaScript2>(engine, model);
    case bengali:
        return make<WRBengaliScript>(engine, model);
    case tamil:
        return make<WRTamilScript>(engine, model);
    case telugu:
        return make<WRTeluguScript>(engine, model);
    case kannada:
        return make<WRKannadaScript>(engine, model);
    case malayalam:
        return make<WRMalayalamScript, WRMalayalamScript2>(engine, model);
    case sinhala:
        return make<WRSinhaleseScript>(engine, model);
    case burmese:
        return make<WRBurmeseScript>(engine, model);
    // Any code not listed above ends up here, not just Tibetan, so a caller must check that the
    // script is one of these before asking. A new script needs a case of its own.
    default:
        return make<WRTibetanScript>(engine, model);
    }
}

}
