/*
 * Puts given values into the fields of a document and hands back the texts that were found not to
 * fit. SetGivenValue turns an object into texts for buttons and lists, and SetGivenTexts then
 * takes the way for the kind of field: setButtons, selectItems or plain text. SetGivenFields goes
 * over named fields in turns, because scripts that run for one field may change, fill or remove
 * another. That is why it looks fields up by name before each use, while the setters hold a
 * FieldGuard and stop using the field once that turns false.
 */
#include "forms/document/formdata/import/given_values.h"

#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/rich_text.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <string>
#include <unordered_map>
#include <unordered_set>

namespace {

// A text may be the export value or the name of the on state. A button without an on state is
// compared by its export value alone, so that no text matches Atom::none.
bool isOnFor(CChkBxBasedWidget& button, const FormString& text)
{
    return button.getExportValue() == text
        || (button.getOnState() != Atom::none && StateText(button.getOnState()) == text);
}

// Stops at the first button that passes, so a test may leave what it has found in a captured
// variable. Places without a button are skipped.
template <class Test> bool isAnyButton(CChkBxBasedField& buttons, const Test& test)
{
    for (std::uint32_t i = 0; i < buttons.getWidgetCount(); ++i)
        if (CChkBxBasedWidget* button = buttons.getButton(i); button && test(*button))
            return true;
    return false;
}

// What somebody could choose in a form in XFA. Its lists that drop down show any text.
bool isXFAItem(XFANodeImpl& node, const FormString& text)
{
    const xqString value = XQStringFromFormString(text);
    const auto isOn = [&](const XFAField& button) { return button->getOnValue() == value; };
    if (auto* const group = castObject<XFAExclGroupImpl>(&node))
        return std::ranges::any_of(group->getMembers(), isOn);
    auto* const field = castObject<XFAFieldImpl>(&node);
    if (!field)
        return true;
    // A check button also takes its off and neutral values, which are values of their own in XFA.
    if (GetXFATag(PeekXFAWidget(node)) == XFATag::checkButton)
        return isOn(field) || field->getOffValue() == value || field->getNeutralValue() == value;
    // The text may be the value of an item or what the item shows, so it is looked up both ways.
    return !IsXFAListBox(PeekXFAWidget(node)) || !field->lookupDisplayText(value).isEmpty()
        || !field->getBoundItem(value).isEmpty();
}

xqString offValueOf(XFANodeImpl& node)
{
    auto* const field = castObject<XFAFieldImpl>(&node);
    return field ? field->getOffValue().value_or(xqString{}) : xqString{};
}

// True when the buttons end up as the text asks, or when scripts have removed the field meanwhile,
// as nothing is left to report then.
bool setButtons(CChkBxBasedField& buttons, const FormString& text)
{
    const std::optional<FormString> known = FindButtonValue(buttons, text);
    // In an XFA form, being off may be a value too, and else there is none.
    const bool isXFA = HasXFAForm(buttons.getDocument());
    if (!known && !isXFA)
        return false;
    const XFANode node = isXFA ? buttons.getXFANode(true) : nullptr;
    // A word such as "false" that only means off is replaced by the template's own off value. With
    // an off value of "2", "false" is written as "2", while a text that the template itself knows
    // stays as it is.
    const FormString wanted = node && known == FormString::plain("Off") && !isXFAItem(*node, text)
        ? NewFormStringFromXQString(offValueOf(*node))
        : known.value_or(text);
    const FieldGuard guard{buttons};
    if (XFAFormOfFields* form = node ? FindXFAFormOfFields(buttons.getDocument()) : nullptr)
        form->setFieldValue(buttons, node, XQStringFromFormString(wanted));
    if (!guard)
        return true;
    buttons.setValueText(wanted);
    if (!guard || buttons.getValueKey(FormString::utf16) == wanted)
        return true;
    const bool turnsOff = known == FormString::plain("Off");
    // The value may read differently from what was written, so the buttons themselves decide.
    // Turning off has worked if no button is on; turning on has worked if a button that is on
    // answers to the wanted text.
    return turnsOff != isAnyButton(buttons, [&](CChkBxBasedWidget& button) {
        return IsWidgetStateCurrentValue(button) && (turnsOff || isOnFor(button, wanted));
    });
}

// What the items are called, to people or in data.
std::unordered_set<std::u16string> textsOf(const std::vector<ChoiceOption>& options)
{
    std::unordered_set<std::u16string> texts;
    for (const ChoiceOption& option : options) {
        texts.insert(option.key().units());
        texts.insert(option.display.units());
    }
    return texts;
}

// Scripts had filled the list of whoever has sent the answer.
void offerAnswers(CChoiceBasedField& field, const std::vector<FormString>& texts)
{
    ChoiceOptionList list = field.buildOptionList(FormString::pdfText);
    const std::size_t count = list.options.size();
    // Insertion into this set fails for texts that the list has already and for repeated ones, so
    // each new text becomes one item. The list is set only if it has grown.
    std::unordered_set<std::u16string> known = textsOf(list.options);
    for (const FormString& text : texts)
        if (!text.isEmpty() && known.insert(text.units()).second)
            list.options.push_back({text, {}});
    if (list.options.size() > count)
        field.setOptionList(list);
}

// Takes them out of the texts.
std::vector<FormString> takeUnknownXFAItems(CPDField& field, std::vector<FormString>& texts)
{
    std::vector<FormString> unknown;
    // Without a node every text counts as known and stays. The same holds while kept answers are
    // being set, so those are not held against the template's items.
    const XFANode node = KeptAnswers::areBeingSet() ? nullptr : field.getXFANode(true);
    auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field);
    std::erase_if(texts, [&](const FormString& text) {
        const bool isKnown = !node || text.isEmpty() || (buttons && FindButtonValue(*buttons, text))
            || isXFAItem(*node, text);
        if (!isKnown)
            unknown.push_back(text);
        return !isKnown;
    });
    return unknown;
}

// Expects at least one text. Returns the texts that the field hasn't taken, in the spelling that
// they have after the lookup below.
std::vector<FormString> selectItems(CChoiceBasedField& field, const std::vector<FormString>& given)
{
    std::vector<FormString> texts = given;
    const auto own = textsOf(field.buildOptionList(FormString::pdfText).options);
    constexpr std::size_t mostOfScripts = 5000; // that another copy of the form may offer besides
    // Keys and displayed texts both count here: three items with different ones make 6, so up to
    // 5006 texts are looked at. More are refused as a whole before any costly lookup.
    if (texts.size() > own.size() + mostOfScripts)
        return texts;
    std::vector<CAS::Text> others;
    const auto isOther = [&](const FormString& text) { return !own.contains(text.units()); };
    for (const FormString& text : texts | std::views::filter(isOther))
        others.push_back(text.toText());
    if (!others.empty())
        others = GetValuesOfItems(field, others); // "Paris" for "paris"
    // GetValuesOfItems has to return one text for each of the others in the same order, since this
    // iterator moves on only at those. Each text is tested before it is replaced, so both passes
    // pick the same ones.
    auto value = others.begin();
    for (FormString& text : texts)
        if (isOther(text))
            text = FormString::fromText((value++)->handle());
    if (KeptAnswers::areBeingSet() && !(field.getFlags() & flagEdit))
        offerAnswers(field, texts);
    // Read again, because offerAnswers may have added items.
    const std::vector<ChoiceOption> options = field.buildOptionList(FormString::pdfText).options;
    std::unordered_map<std::u16string, std::uint32_t> items;
    // emplace keeps the first entry, so keys win over displayed texts and earlier items over later
    // ones. With item 0 as key "2" shown as "1", and item 1 as key "1" shown as "2", the text "1"
    // chooses item 1.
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
    // An item named twice, by its key and by its display, counts once: 2, 0, 2 becomes 0, 2.
    // Otherwise a list for a single choice would refuse it below, and the comparison with the
    // selected items would fail.
    std::ranges::sort(chosen);
    chosen.erase(std::ranges::unique(chosen).begin(), chosen.end());
    // Nothing tells which of several items is meant where only one may be chosen, so all are
    // handed back and the field stays as it is.
    if (chosen.size() > 1 && !(field.getFlags() & flagMultiSelect))
        return texts;

    const FieldGuard guard{field};
    if (!chosen.empty()) {
        // A commit that reports failure still counts if the selection is the wanted one already.
        // Then only the unknown texts are left over.
        const bool isTaken = field.commitSelection(chosen) || !guard
            || field.buildOptionList(FormString::pdfText).selected == chosen;
        return isTaken ? unknown : texts;
    }
    std::vector<FormString> written = texts;
    written.front() = ReadWrittenNumber(field, written.front());
    const auto holdsIt = [&] { return field.getValueStrings(FormString::pdfText) == written; };
    const bool takesAny = options.empty() || field.getFlags() & flagEdit;
    // No item matched. Several texts, or one that a closed list doesn't offer, are not written;
    // they pass only if the field holds exactly them already. A single empty text goes on and
    // clears the list.
    if (texts.size() > 1 || !(takesAny || texts.front().isEmpty()))
        return holdsIt() ? std::vector<FormString>{} : texts;
    return field.setValueText(written.front()) || !guard || holdsIt() ? std::vector<FormString>{}
                                                                      : texts;
}

}

// The XFA node decides where there is one, and the field's own entries do so otherwise.
bool IsCalculated(CPDField& field)
{
    const XFANode node = field.getXFANode(true);
    return (node ? FieldAdaptor{node} : FieldAdaptor{field}).isCalculated();
}

bool HasXFAResult(CPDField& field)
{
    const XFANode node = field.getXFANode(true);
    return node && IsCalculated(field) && !GetXFARawValueText(*node).isEmpty();
}

// Gives the value to set for a text, "Off" for none, or nothing if no button fits. Exact matches
// come first, so "0" switches on a button that is exported as "0" and means off only where there
// is no such button.
std::optional<FormString> FindButtonValue(CChkBxBasedField& buttons, const FormString& text)
{
    if (!text.isEmpty()
        && isAnyButton(buttons, [&](CChkBxBasedWidget& each) { return isOnFor(each, text); }))
        return text;
    // Holds the match after the search, since isAnyButton stops right after the test that assigned
    // it.
    FormString unreadable;
    if (isAnyButton(buttons, [&](CChkBxBasedWidget& each) {
            unreadable = each.getExportValue();
            return !text.isEmpty() && ReadableState(unreadable) == text;
        }))
        return unreadable;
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
    return FindButtonOfText(buttons, text);
}

std::vector<FormString> SetGivenTexts(CPDField& field, const std::vector<FormString>& given)
{
    // No texts at all means clearing, which is done with one empty text. GetTexts may return such
    // an empty list for a choice field.
    if (given.empty())
        return SetGivenTexts(field, {FormString::plain("")});
    std::vector<FormString> texts = given;
    std::vector<FormString> unknown = takeUnknownXFAItems(field, texts);
    // Everything was foreign to the template, so the field keeps its value. The code below relies
    // on at least one text.
    if (texts.empty())
        return unknown;
    if (auto* buttons = dynamic_cast<CChkBxBasedField*>(&field))
        return setButtons(*buttons, texts.front()) ? std::vector<FormString>{} : texts;
    auto* choice = dynamic_cast<CChoiceBasedField*>(&field);
    if (choice && !HasXFAForm(field.getDocument()))
        return selectItems(*choice, texts);
    // Lists in XFA forms come here too, with one line for each choice: "a" and "b" become "a\rb".
    FormString lines = texts.front();
    for (std::size_t i = 1; i < texts.size(); ++i)
        lines.append(FormString::plain("\r")).append(texts[i]);
    field.setValueText(lines);
    return unknown;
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

std::vector<FormString> GetTexts(CPDField& field)
{
    auto* const choice = dynamic_cast<CChoiceBasedField*>(&field);
    return choice ? choice->getValueStrings(FormString::pdfText)
                  : std::vector{field.getValueKey(FormString::utf16)};
}

namespace {

// Which of the fields data fill in, or empty.
class GivenXFAFields {
public:
    // Has to be built before anything is set, as it records the values from before. Without an XFA
    // form it stays empty and follow does nothing.
    GivenXFAFields(PDDoc document, const std::vector<FormString>& names)
        : form_{HasXFAForm(document) ? FindDocumentContext(document) : nullptr}
    {
        for (const FormString& name : form_ ? names : std::vector<FormString>{})
            if (CPDField* const field = FindFieldByName(GetAllFields(document, true), name))
                if (const XFANode node = field->getXFANode(true))
                    before_.emplace(node.get(), GetXFARawValueText(*node));
    }

    // Their scripts run, as if a person had entered all that.
    void follow() const
    {
        if (!form_ || !form_->getDocument())
            return;
        const auto isNamed = [&](XFANodeImpl& field) { return before_.contains(&field); };
        const auto isGiven = [&](XFANodeImpl& field) {
            const auto before = before_.find(&field);
            const xqString now = GetXFARawValueText(field);
            // A field that was empty and still is doesn't count as filled in. One that the data
            // have emptied does, so its scripts run.
            return before != before_.end() && !(now.isEmpty() && before->second.isEmpty());
        };
        form_->loading().noteBesideChoices(form_->loading().followData({isGiven, isNamed}).kept);
    }

private:
    const xqRef<piDocumentContext> form_;
    std::unordered_map<const XFANodeImpl*, xqString> before_;
};

}

// The function is called with isFinal false only for a list that gets a second turn. For a list, a
// text field and a checked field the calls are list (false), text (true), checked (true), list
// (true).
void SetGivenFields(PDDoc document, const std::vector<FormString>& names,
    const std::function<void(CPDField&, std::size_t place, bool isFinal)>& set)
{
    // A list is tried first, and again once it has its items. What an XFA form calculates is right
    // once that has its values, and taken for a correction before.
    enum Turn { any, checked, list, calculated };
    const auto find = [&](std::size_t place) {
        return FindFieldByName(GetAllFields(document, true), names[place]);
    };
    std::vector<Turn> turns;
    for (std::size_t i = 0; i < names.size(); ++i) {
        CPDField* const field = find(i);
        // Fields with a validation action wait until the others have their values, as their
        // scripts may look at those.
        const bool isChecked = field && !HasXFAForm(document)
            && PDModel.isActionValid(GetTriggerAction(field->getDict(), "V"_atom, true));
        const bool isList = dynamic_cast<CChoiceBasedField*>(field);
        const bool isTotal = field && HasXFAForm(document) && IsCalculated(*field);
        turns.push_back(isChecked ? checked : isTotal ? calculated : isList ? list : any);
    }
    const bool areChecked = std::ranges::find(turns, checked) != turns.end();
    std::map<std::size_t, std::vector<FormString>> taken;
    const auto setThose = [&](std::initializer_list<Turn> due, bool isFinal) {
        for (std::size_t i = 0; i < names.size(); ++i) {
            CPDField* field = std::ranges::find(due, turns[i]) != due.end() ? find(i) : nullptr;
            if (!field)
                continue;
            set(*field, i, isFinal || turns[i] != list);
            // Looked up again, because setting it may have run scripts that removed it. Rich text
            // and file paths are left out, since only plain texts are recorded for putting back.
            field = areChecked ? find(i) : nullptr;
            if (field && !IsRichTextField(*field) && !(field->getFlags() & flagFileSelect))
                taken[i] = GetTexts(*field);
        }
    };
    const GivenXFAFields ofXFA{document, names};
    setThose({any, list}, !areChecked);
    ofXFA.follow();
    if (std::ranges::find(turns, calculated) != turns.end()) {
        if (piDocumentContext* const form = FindDocumentContext(document)) {
            const bool calculates = GetDocCalculateFlag(document);
            // Calculation is switched on for this one run, even where the document has it off, and
            // put back afterwards.
            SetDocCalculateFlag(document, true);
            form->recalculate();
            // After that the document must not be touched, not even to restore the flag.
            if (!GetDocScriptState(document, false)) // a script has closed it
                return;
            SetDocCalculateFlag(document, calculates);
        }
        setThose({calculated}, true);
    }
    if (!areChecked)
        return FollowGivenEntries(document, names);
    setThose({checked}, true);
    setThose({list}, true);
    FollowGivenEntries(document, names);

    // Leaves only fields that still exist and whose value has changed since it was recorded. If
    // the script of a checked field has emptied a field that took "Paris", "Paris" is put back.
    // All are compared before the first is restored, so restoring one can't affect the choice.
    std::erase_if(taken, [&](const auto& value) {
        CPDField* const field = find(value.first);
        return !field || GetTexts(*field) == value.second;
    });
    // Has to live through the loop: SetGivenTexts asks KeptAnswers whether answers are being set,
    // and then adds missing items to a closed list instead of refusing them.
    const KeptAnswers asGiven{document};
    for (const auto& [place, texts] : taken)
        if (CPDField* field = find(place)) {
            SetGivenTexts(*field, texts);
            field->regenerateAppearances({}, false);
        }
}
