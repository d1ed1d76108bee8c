/*
 * Shows a field's validation script as one of three choices, none, a numeric range or a custom
 * script, and writes the choice back. Loading leads from scripts.validate through
 * parseValidateScript to setMode. A change goes through setMode or the script editor where needed,
 * and then to apply, which builds the script and saves it unless the range is refused. Bounds are
 * shown and read with the separators that NumberSeparators takes from the scripts, while the
 * script itself holds them with a plain point. mode_ decides which items count, so it has to be
 * right before a script is built.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/formats/format_settings.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/dialogs/properties/scripts/number_separators.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"
#include "forms/util/strings/numbers.h"
#include "pellumo/api/ascii.h"

#include <array>

namespace {

constexpr ItemId minimumItem = "tex1"_id, maximumItem = "tex2"_id;

// The arguments of a call that may be cut off; those that it lacks are empty.
std::array<CAS::Text, 4> argumentsOf(std::string_view call)
{
    std::array<std::string, 4> pieces;
    std::size_t index = 0;
    int depth = 0;
    // Starts behind the first parenthesis. Without one, or for an empty call, the sum comes to
    // call.size(), so substr gives nothing instead of throwing. Commas within nested parentheses
    // stay in their piece: "f(max(1,2), 3)" gives "max(1,2)" and " 3", and the last parenthesis
    // brings depth to -1, which ends the loop.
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

CAS::Text shownBound(const CAS::Text& argument, NumberSeparators separators)
{
    std::string bound = argument.utf8();
    // Only a plain number gets the other separator, as when "-1.5" is shown as "-1,5". An
    // expression such as "limits.low" keeps its point.
    if (bound.find_first_not_of("+-.0123456789") == bound.npos)
        std::ranges::replace(bound, '.', separators.point);
    return CAS::Text::fromUTF8(bound);
}

// As a script writes the number, empty for an open bound, and nothing for what is no number.
std::optional<std::string> readBound(const CAS::Text& typed, NumberSeparators separators)
{
    constexpr std::size_t longestBound = 100;
    std::string text = typed.utf8();
    std::erase(text, ' ');
    if (text.size() > longestBound)
        return std::nullopt;
    std::string_view rest = text;
    const bool isNegative = rest.starts_with('-');
    if (isNegative || rest.starts_with('+'))
        rest.remove_prefix(1);
    std::string digits;
    bool hasPoint = false;
    for (std::size_t i = 0; i < rest.size(); ++i) {
        // A group separator is skipped if it is not at the start, comes before the point and has
        // exactly three digits behind it. With '.' for groups and ',' as the point, "1.234,5" has
        // its '.' at 1 and the next other character at 5, so "1234.5" results. In "1.23" the
        // digits end at 4, not 5, and the text is refused.
        const bool endsGroup = separators.group && rest[i] == separators.group && !hasPoint && i > 0
            && std::min(rest.find_first_not_of("0123456789", i + 1), rest.size()) == i + 4;
        if (rest[i] == separators.point && !hasPoint) {
            hasPoint = true;
            digits += '.';
        } else if (isASCIIDigit(rest[i])) {
            // "007" shrinks to "7" this way, while "0.5" keeps its zero, since digits is "0." by
            // then.
            if (digits == "0") // which would begin an octal number
                digits.clear();
            digits += rest[i];
        } else if (!endsGroup) {
            return std::nullopt;
        }
    }
    // This has to come before the test for digits, which is there to refuse a lone sign or point
    // and would refuse an open bound too.
    if (text.empty())
        return text;
    if (digits.find_first_of("0123456789") == digits.npos)
        return std::nullopt;
    return (isNegative ? "-" : "") + digits;
}

std::string boundArguments(const std::string& bound)
{
    return bound.empty() ? "false, 0" : "true, " + bound;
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
        // The parsing comes first, as it fills in the bounds or scriptText; setMode then clears
        // what the mode has no use for.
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
        const NumberSeparators separators = NumberSeparators::of(scripts);
        const auto show = [&](ItemId item, const CAS::Text& isBound, const CAS::Text& bound) {
            setItemText(
                item, IsTrueArgument(isBound) ? shownBound(bound, separators) : CAS::Text{});
        };
        show(minimumItem, hasMinimum, minimum);
        show(maximumItem, hasMaximum, maximum);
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
        // With scriptText emptied, buildValidateScript writes an empty script for none.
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
        const NumberSeparators separators = NumberSeparators::of(scripts);
        const auto minimum = readBound(getItemText(minimumItem), separators);
        const auto maximum = readBound(getItemText(maximumItem), separators);
        // Bounds are compared only when both are given, and equal ones are allowed.
        if (!minimum || !maximum
            || (!minimum->empty() && !maximum->empty()
                && ParseDouble(*minimum) > ParseDouble(*maximum)))
            return false;
        scripts.validate.setFromUTF8("AFRange_Validate(" + boundArguments(*minimum) + ", "
            + boundArguments(*maximum) + ");");
        return true;
    }

    void apply() override
    {
        if (buildValidateScript()) {
            saveScripts();
        } else {
            // At this point scripts.validate is as it was and nothing has been saved; the typed
            // bounds stay in their items to be corrected.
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
