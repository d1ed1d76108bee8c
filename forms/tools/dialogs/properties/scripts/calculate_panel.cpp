/*
 * Edits a field's calculation script in one of four modes, chosen by radio buttons: none, a
 * built-in operation over named fields, a script of the user's own, or simplified notation.
 * Loading classifies the stored script and fills the data of the mode it finds; setMode() then
 * clears the data of the other modes and enables the matching items. A change runs in the opposite
 * direction, as apply() builds the whole script again from the current mode and saves it. Changes
 * other than a switch of mode also run the field's calculation.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/fields/formats/simplified_notation.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/dialogs/properties/scripts/number_separators.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"

namespace {

struct Operation {
    const char* name;
    UIStringId label;
};
// The list pop1 is filled in this order, so its selected index picks the name that goes into the
// script. A new operation needs nothing more than a row here.
constexpr Operation operations[] = {
    {"SUM", IDS_CALCULATE_SUM},
    {"PRD", IDS_CALCULATE_PRODUCT},
    {"AVG", IDS_CALCULATE_AVG},
    {"MIN", IDS_CALCULATE_MINIMUM},
    {"MAX", IDS_CALCULATE_MAXIMUM},
};

// As scripts write it: 1.5 for 1,5 and 1234.5 for 1.234,5.
std::u16string numberForScript(std::u16string_view typed, NumberSeparators separators)
{
    std::u16string number{typed};
    const std::size_t last = number.find_last_of(u".,");
    if (last == number.npos)
        return number;
    const char16_t mark = number[last];
    // The last mark counts as the decimal one if it occurs once. In 1,234,567 the comma repeats,
    // so the marks are dropped and 1234567 remains.
    const bool isOnlyMark = number.find(mark) == last;
    // A single comma with exactly three characters after it is ambiguous, and the group separator
    // settles it: 1,234 becomes 1234 if that is a comma, and 1.234 if not.
    const bool isGroup = number.find_first_of(u".,") == last && mark == u','
        && separators.group == ',' && number.size() == last + 4;
    const std::u16string decimals = isOnlyMark && !isGroup ? u'.' + number.substr(last + 1) : u"";
    if (!decimals.empty())
        number.resize(last);
    // The decimals were cut off beforehand, because this removes periods and commas alike. For
    // 1.234,5 it turns 1.234 into 1234, and .5 is put back after it.
    std::erase_if(number, [](char16_t unit) { return unit == u'.' || unit == u','; });
    return number + decimals;
}

std::u16string translateSimplifiedNotation(
    std::u16string_view notation, NumberSeparators separators)
{
    if (notation.empty())
        return {};
    // The notation itself goes in front as a comment. parseCalculateScript() looks for it with
    // FindNotation(), so without it the script would come back as a custom one.
    std::u16string script = NotationAsComment(notation) + u"event.value=";
    for (const NotationPiece& piece : ReadSimplifiedNotation(notation)) {
        // A field's value may be text, which + would join instead of adding, hence the conversion
        // to a number.
        if (piece.kind == NotationPiece::fieldName)
            script += u"AFMakeNumber(getField(" + QuoteForScript(piece.text) + u").value)";
        else if (piece.kind == NotationPiece::number)
            script += numberForScript(piece.text, separators);
        else
            script += piece.text;
    }
    return script;
}

class CPropsCalculate : public CPropsScriptData {
public:
    CPropsCalculate()
        : CPropsScriptData({"PPCalculate", IDS_TAB_CALCULATE, 7020, "PI_Forms_Calculate"})
    {
    }

private:
    // By their radio buttons.
    enum Mode : ItemId {
        none = "rad1"_id,
        simple = "rad2"_id,
        custom = "rad3"_id,
        notation = "rad4"_id,
    };

    void initItems() override
    {
        CPropsScriptData::initItems();
        for (const Operation& operation : operations)
            addListEntries("pop1"_id, {operation.label});
    }

    void loadFromWidgets() override
    {
        CPropsScriptData::loadFromWidgets();
        // A default that parseCalculateScript() may replace, so it has to come first.
        selectListEntry("pop1"_id, 0);
        setMode(parseCalculateScript());
    }

    void onItemChanged(ItemId id) override
    {
        if (id == none || id == simple || id == custom || id == notation) {
            setMode(Mode{id});
            apply();
        } else if (id == "pop1"_id || (id == "edit"_id && editScript())
            || (id == "edi1"_id && editSimplifiedNotation())
            || (id == "pick"_id
                && pickFields(
                    CPropsSelFieldsDialog::calculate, IDS_FIELD_SELECT, IDS_SELECT_CALC, false))) {
            // The step is opened before the script is saved and stays open until the calculation
            // has run, so it spans both.
            const ValueStep step{viewDocument, ValueStep::command};
            apply();
            if (CPDField* field = getFirstField())
                RunOwnCalculation(*field);
        }
    }

    // Besides naming the mode, this fills the data that goes with it: field names, script text or
    // notation. It must therefore run before setMode(), which keeps just the data of the mode it
    // is given.
    Mode parseCalculateScript()
    {
        const std::u16string script{scripts.calculate.units()};
        if (script.empty())
            return none;
        if (ClassifySimpleCalculateScript(scripts) == ScriptKind::builtIn) {
            const std::vector<FormString> strings = ReadScriptStrings(script);
            // The first string in the script is the operation and the rest are field names, as in
            // SUM, a, b. Case is ignored in the comparison.
            for (std::int32_t i = 0; i < std::ssize(operations) && !strings.empty(); ++i)
                if (strings.front().compareNoCase(FormString::plain(operations[i].name)) == 0)
                    selectListEntry("pop1"_id, i);
            loadFieldNamesFromScript(scripts.calculate);
            return simple;
        }
        const auto typed = FindNotation(script);
        if (!typed) {
            // Whatever is neither built in nor made from notation is kept word for word, so that
            // saving it again changes nothing.
            scriptText = scripts.calculate;
            return custom;
        }
        simplifiedNotation.setFromUnicode(*typed);
        return notation;
    }

    void setMode(Mode mode)
    {
        mode_ = mode;
        setItemChecked(mode, true);
        enableItems({"pop1"_id, "yes2"_id, "pick"_id, "flds"_id}, mode == simple);
        enableItems({"edit"_id, "java"_id}, mode == custom);
        enableItems({"edi1"_id, "jav2"_id}, mode == notation);
        // Data of the other modes is dropped here, so going from a custom script to another mode
        // and back starts with an empty one. buildCalculateScript() relies on this.
        if (mode != simple)
            fieldNames.clear();
        if (mode != custom)
            scriptText = {};
        if (mode != notation)
            simplifiedNotation = {};
        showFieldNames();
        setItemText("java"_id, scriptText);
        setItemText("jav2"_id, simplifiedNotation);
    }

    CAS::Text buildCalculateScript()
    {
        // Already the result for two modes: the script itself for custom, and an empty text for
        // none, where setMode() has cleared it.
        CAS::Text script = scriptText;
        if (mode_ == notation) {
            script.setFromUnicode(translateSimplifiedNotation(
                simplifiedNotation.units(), NumberSeparators::of(scripts)));
        } else if (mode_ == simple) {
            // With SUM and the fields a and b, the three parts make a call like
            // AFSimple_Calculate("SUM", new Array ("a", "b")); which parseCalculateScript() can
            // take apart again.
            script.setFromUTF8(std::string{"AFSimple_Calculate(\""}
                + operations[getSelectedListIndex("pop1"_id)].name + "\", new Array (");
            appendQuotedFieldNames(script);
            script.append(CAS::Text::fromBytes("));"));
        }
        return script;
    }

    void apply() override
    {
        scripts.calculate = buildCalculateScript();
        saveScripts();
    }

    Mode mode_ = none;
};

}

std::unique_ptr<CFieldPropertyPanel> NewCalculatePanel()
{
    return std::make_unique<CPropsCalculate>();
}
