#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>
#include <vector>

namespace pellumo::security {

// Which fields a form's own scripts and actions may fill in, show, hide, and give others of their
// kind, by what these say. A script that only reads a field can't. Where it isn't clear, they may.
class ScriptEffects {
public:
    explicit ScriptEffects(CosObj catalog);

    bool mayHide(const std::string& fieldName) const { return mayReach(hiding_, fieldName); }
    bool mayChangeActions(const std::string& fieldName) const
    {
        return mayReach(changing_, fieldName);
    }
    bool mayChangeCaption(const std::string& buttonName) const
    {
        return mayReach(captioning_, buttonName);
    }
    // What the field's own scripts calculate aside.
    bool mayFillIn(const std::string& fieldName) const { return mayReach(filling_, fieldName); }

private:
    using Parts = std::vector<std::string>; // functions, and what stands outside of them

    void addActionsOf(CosObj object);
    void addScript(std::string_view script);
    void addXFAScripts(std::string_view design);
    static bool mayReach(const Parts& parts, const std::string& fieldName);

    Parts hiding_, filling_, changing_, captioning_;
};

}
