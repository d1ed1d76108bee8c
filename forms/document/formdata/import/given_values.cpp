#include "forms/document/formdata/import/given_values.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"

#include <algorithm>
#include <unordered_map>

namespace {

bool isOnFor(CChkBxBasedWidget& button, const FormString& text)
{
    return button.getExportValue() == text
        || (button.getOnState() != Atom::none && StateText(button.getOnState()) == text);
}

template <class Test> bool isAnyButton(CChkBxBasedField& buttons, const Test& test)
{
    for (std::uint32_t i = 0; i < buttons.getWidgetCount(); ++i)
        if (CChkBxBasedWidget* button = buttons.getButton(i); button && test(*button))
            return true;
    return false;
}

bool setButtons(CChkBxBasedField& buttons, const FormString& text)
{
    const std::optional<FormString> known = FindButtonValue(buttons, text);
    // In an XFA form, being off may be a value too.
    const bool isXFA = HasXFAForm(buttons.getDocument());
    if (!known && !isXFA)
        return false;
    const FormString& wanted = isXFA ? text : *known;
    const FieldGuard guard{buttons};
    buttons.setValueText(wanted);
    if (!guard || buttons.getValueKey(FormString::utf16) == wanted)
        return true;
    const bool turnsOff = known == FormString::plain("Off");
    return turnsOff != isAnyButton(buttons, [&](CChkBxBasedWidget& button) {
        return IsWidgetStateCurrentValue(button) && (turnsOff || isOnFor(button, wanted));
    });
}

// Scripts had filled the list of whoever has sent the answer.
void offerAnswers(CChoiceBasedField& field, const std::vector<FormString>& texts)
{
    ChoiceOptionList list = field.buildOptionList(FormString::pdfText);
    const std::size_t count = list.options.size();
    for (const FormString& text : texts)
        if (!text.isEmpty() && std::ranges::none_of(list.options, [&](const ChoiceOption& option) {
                return option.key() == text || option.display == text;
            }))
            list.options.push_back({text, {}});
    if (list.options.size() > count)
        field.setOptionList(list);
}

std::vector<FormString> selectItems(CChoiceBasedField& field, const std::vector<FormString>& texts)
{
    if (KeptAnswers::areBeingSet() && !(field.getFlags() & flagEdit))
        offerAnswers(field, texts);
    const std::vector<ChoiceOption> options = field.buildOptionList(FormString::pdfText).options;
    std::unordered_map<std::u16string, std::uint32_t> items;
    for (std::uint32_t i = 0; i < options.size(); ++i)
        items.emplace(options[i].key().units(), i);
    for (std::uint32_t i = 0; i < options.size(); ++i)
        items.emplace(options[i].display.units(), i);

    std::vector<std::uint32_t> chosen;
    std::vector<FormString> unknown;
    for (const FormString& text : texts)
        if (const auto item = items.find(text.units()); item != items.end())
            chosen.push_back(item->second);
        else
            unknown.push_back(text);
    std::ranges::sort(chosen);
    chosen.erase(std::ranges::unique(chosen).begin(), chosen.end());
    if (chosen.size() > 1 && !(field.getFlags() & flagMultiSelect))
        return texts;

    const FieldGuard guard{field};
    if (!chosen.empty()) {
        const bool isTaken = field.commitSelection(chosen) || !guard
            || field.buildOptionList(FormString::pdfText).selected == chosen;
        return isTaken ? unknown : texts;
    }
    std::vector<FormString> given = texts;
    given.front() = ReadWrittenNumber(field, given.front());
    const auto holdsIt = [&] { return field.getValueStrings(FormString::pdfText) == given; };
    const bool takesAny = options.empty() || field.getFlags() & flagEdit;
    if (texts.size() > 1 || !(takesAny || texts.front().isEmpty()))
        return holdsIt() ? std::vector<FormString>{} : texts;
    return field.setValueText(given.front()) || !guard || holdsIt() ? std::vector<FormString>{}
                                                                    : texts;
}

}

std::optional<FormString> FindButtonValue(CChkBxBasedField& buttons, const FormString& text)
{
    if (!text.isEmpty()
        && isAnyButton(buttons, [&](CChkBxBasedWidget& each) { return isOnFor(each, text); }))
        return text;
    const auto says
        = [&](const char* word) { return text.compareNoCase(FormString::plain(word)) == 0; };
    // A "No" answers the question of a single box. Scripts clear buttons by false and 0.
    if (text.isEmpty() || says("Off") || says("false") || says("0")
        || (says("No") && buttons.getType() == "CheckBox"_atom))
        return FormString::plain("Off");
    // Where the form has no name for it, a ticked box is "On" here and "Yes" in other programs.
    const FormString unnamed = FormString::fromResource(IDS_ON);
    if (says("Yes") && buttons.getType() == "CheckBox"_atom
        && isAnyButton(buttons, [&](CChkBxBasedWidget& each) { return isOnFor(each, unnamed); }))
        return unnamed;
    return std::nullopt;
}

std::vector<FormString> SetGivenTexts(CPDField& field, const std::vector<FormString>& texts)
{
    if (texts.empty())
        return SetGivenTexts(field, {FormString::plain("")});
    if (auto* buttons = dynamic_cast<CChkBxBasedField*>(&field))
        return setButtons(*buttons, texts.front()) ? std::vector<FormString>{} : texts;
    auto* choice = dynamic_cast<CChoiceBasedField*>(&field);
    if (choice && !HasXFAForm(field.getDocument()))
        return selectItems(*choice, texts);
    FormString lines = texts.front();
    for (std::size_t i = 1; i < texts.size(); ++i)
        lines.append(FormString::plain("\r")).append(texts[i]);
    field.setValueText(lines);
    return {};
}

std::vector<FormString> SetGivenValue(CPDField& field, CosObj value)
{
    if (dynamic_cast<CChkBxBasedField*>(&field))
        return SetGivenTexts(field, {MakeValueString(value, FormString::pdfText)});
    if (dynamic_cast<CChoiceBasedField*>(&field))
        return SetGivenTexts(field, ValueStringsFromObject(value, FormString::pdfText));
    field.setValue(value, "V"_atom);
    return {};
}
