#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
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
    restyles, // parts of an XFA form
};

// Whether any script of an XFA form may change how its fields look. Takes the form's XML.
bool mayChangeLooks(std::string_view form);

// Which of these a form's own scripts and actions may do to which fields, by what they say. A
// script that only reads a field does nothing to it. Where it isn't clear, they may.
class ScriptEffects {
public:
    explicit ScriptEffects(CosObj catalog);

    bool may(Effect effect, const std::string& fieldName) const;
    // The fields whose scripts fill in that one, as a choice sets its price. Nothing where others
    // do, too, such as those that run when the form is opened, or where it depends on the day.
    std::optional<std::set<std::string>> fieldsFilling(const std::string& fieldName) const;

private:
    struct Part { // a function, or what stands outside of them
        std::string text;
        std::string owner; // the field whose script it is; empty for others
    };
    using Parts = std::vector<Part>;

    using PartTest = std::function<bool(const Part&)>;

    static Parts findActing(Parts parts, const PartTest& acts);
    static PartTest namingField(const std::string& fieldName);
    void addActionsOf(CosObj object);
    void addScript(std::string_view script, const std::string& owner = {});
    void addXFAScripts(std::string_view design);

    Parts all_;
    std::map<Effect, Parts> acting_;
    std::unordered_map<CosObj, std::string> owners_; // of actions
};

}
