#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::security {

// What a script or an action does to fields.
enum class Effect : std::uint8_t {
    hides, // or shows
    fillsIn, // but for what the field's own scripts calculate
    givesActions,
    givesCaption, // or an icon
    moves,
    describes, // to screen readers
    givesChoices,
    formats, // values of an XFA form
    colours,
};

// Which of these a form's own scripts and actions may do to which fields, by what they say. A
// script that only reads a field does nothing to it. Where it isn't clear, they may.
class ScriptEffects {
public:
    explicit ScriptEffects(CosObj catalog);

    bool may(Effect effect, const std::string& fieldName) const;

private:
    using Parts = std::vector<std::string>; // functions, and what stands outside of them

    void addActionsOf(CosObj object);
    void addScript(std::string_view script);
    void addXFAScripts(std::string_view design);

    Parts all_;
    std::map<Effect, Parts> acting_;
};

}
