#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/formats/format_settings.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"
#include "forms/util/strings/numbers.h"

#include <array>

namespace {

constexpr ItemId minimumItem = "tex1"_id, maximumItem = "tex2"_id;

// The arguments of a call that may be cut off; those that it lacks are empty.
std::array<CAS::Text, 4> argumentsOf(std::string_view call)
{
    std::array<std::string, 4> pieces;
    std::size_t index = 0;
    int depth = 0;
    for (const char c : call.substr(std::min(call.find('('), call.size() - 1) + 1)) {
        depth += (c == '(') - (c == ')');
        const bool endsPiece = c == ',' && depth == 0;
        if (depth < 0 || (endsPiece && ++index == pieces.size()))
            break;
        if (!endsPiece)
            pieces[index] += c;
    }
    std::array<CAS::Text, 4> arguments;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        arguments[i].setFromUTF8(pieces[i]);
        arguments[i].removeSpaces(false);
    }
    return arguments;
}

std::string boundArguments(const CAS::Text& bound)
{
    return bound.isEmpty() ? "false, 0" : "true, " + bound.utf8();
}

bool isValidRange(const CAS::Text& minimum, const CAS::Text& maximum)
{
    constexpr std::size_t longestBound = 100;
    for (const CAS::Text* bound : {&minimum, &maximum})
        if (bound->byteLength(CAS::TextFormat::pdf) > longestBound)
            return false;
    return minimum.isEmpty() || maximum.isEmpty()
        || ParseDouble(minimum.utf8()) <= ParseDouble(maximum.utf8());
}

class CPropsValidate : public CPropsScriptData {
public:
    CPropsValidate()
        : CPropsScriptData({"PPValidate", IDS_TAB_VALIDATE, 7120, "PI_Forms_Validate"})
    {
    }

private:
    // By their radio buttons.
    enum Mode : ItemId { none = "rad1"_id, range = "rad2"_id, custom = "rad3"_id };

    void loadFromWidgets() override
    {
        CPropsScriptData::loadFromWidgets();
        enableItem(range, HasNumericFormat(scripts));
        setMode(parseValidateScript());
    }

    void onItemChanged(ItemId id) override
    {
        if (id == none || id == range || id == custom)
            setMode(Mode{id});
        else if (id == "edit"_id)
            editScript();
        apply();
    }

    // Without a format for numbers a range is a script like any other.
    Mode parseValidateScript()
    {
        const ScriptKind kind = ClassifyRangeValidateScript(scripts);
        if (kind == ScriptKind::none)
            return none;
        if (kind == ScriptKind::custom || !HasNumericFormat(scripts)) {
            scriptText = scripts.validate;
            return custom;
        }
        const auto [hasMinimum, minimum, hasMaximum, maximum]
            = argumentsOf(scripts.validate.utf8());
        setItemText(minimumItem, IsTrueArgument(hasMinimum) ? minimum : CAS::Text{});
        setItemText(maximumItem, IsTrueArgument(hasMaximum) ? maximum : CAS::Text{});
        return range;
    }

    void setMode(Mode mode)
    {
        mode_ = mode;
        setItemChecked(mode, true);
        enableItems({minimumItem, maximumItem, "yes2"_id, "yes3"_id}, mode == range);
        enableItems({"edit"_id, "java"_id}, mode == custom);
        if (mode != range) {
            setItemText(minimumItem, {});
            setItemText(maximumItem, {});
        }
        if (mode != custom)
            scriptText = {};
        setItemText("java"_id, scriptText);
    }

    // False for a range that is refused.
    bool buildValidateScript()
    {
        if (mode_ != range) {
            scripts.validate = scriptText;
            return true;
        }
        const CAS::Text minimum = getItemText(minimumItem), maximum = getItemText(maximumItem);
        if (!isValidRange(minimum, maximum))
            return false;
        scripts.validate.setFromUTF8(
            "AFRange_Validate(" + boundArguments(minimum) + ", " + boundArguments(maximum) + ");");
        return true;
    }

    void apply() override
    {
        if (buildValidateScript()) {
            saveScripts();
        } else {
            ShowFormsMessageAlert(IDS_ERROR_INVALID_RANGE);
            UITCORE.selectItemText(getItem(minimumItem));
        }
    }

    Mode mode_ = none;
};

}

std::unique_ptr<CFieldPropertyPanel> NewValidatePanel()
{
    return std::make_unique<CPropsValidate>();
}
