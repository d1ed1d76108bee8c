/*
 * Sets a named field of a document from a text that somebody typed, be it a field of the
 * document's own form or one of an XFA form. SetFieldValueFromText finds the field, turns the text
 * from the terms of the reader field into those of the target, and passes it to setOwnField or
 * setXFAField, which choose a writer by the kind of field. The writers look the text up among the
 * items, states or number forms that the field takes. A refusal shows an alert and comes back as
 * false through the refuse helpers, so that a writer can end with one call. XFA values are written
 * first and validated afterwards, with the former value kept for the way back.
 */
#include "forms/document/workflow/datasets/response_values.h"

#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/workflow/datasets/chosen_items.h"
#include "forms/document/workflow/datasets/undecided_entries.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/formats/date_formats.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/kinds/text/text_field.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/files/file_names.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/captions.h"

#include <algorithm>
#include <optional>
#include <set>

namespace {

using Kind = FieldAdaptor::Kind;

// Both placeholders get the field's name, as messages differ in which of them they use. The result
// is false in every case, so callers return it as their own.
bool refuse(const FieldAdaptor& field, CAS::Text message)
{
    const CAS::Text name = field.getName().toText();
    for (const char* placeholder : {"%0", "%1"})
        message.replaceCString(placeholder, name);
    ShowAlertText(nullptr, message);
    return false;
}

bool refuse(const FieldAdaptor& field, UIStringId reason)
{
    return refuse(field, MakeUIStringText(reason));
}

bool refuseValue(const FieldAdaptor& field)
{
    return refuse(field, IDS_VUV_VALIDATE_WARNING_MESSAGE);
}

bool refuseChange(const FieldAdaptor& field)
{
    return refuse(field, MakeUIStringTextByKey("$$$/Dialogs/ResponseCell/ReadOnly"));
}

// Tells whether the text has a line feed that a single-line field can't hold. A carriage return
// alone doesn't count here.
bool breaksLine(const FieldAdaptor& field, const CAS::Text& value)
{
    return !field.isMultiline() && value.units().find(u'\n') != std::u16string_view::npos;
}

bool refuseText(const char* message, const CAS::Text& name, const CAS::Text& value)
{
    CAS::Text text = MakeUIStringTextByKey(message);
    text.fillIn({NameInMessage(name), value});
    ShowAlertText(nullptr, text);
    return false;
}

// People type a list as its table shows it, where no comma has a backslash. The items tell then
// which commas are theirs.
template <class IsItem>
std::vector<CAS::Text> splitIntoItems(const CAS::Text& list, const IsItem& isItem)
{
    // The text may have its commas marked with backslashes after all. That reading wins when each
    // of its pieces is an item; otherwise the marks are taken out and the commas are sorted out
    // below.
    const std::vector<CAS::Text> marked = SplitChoices(list);
    if (std::ranges::all_of(marked, isItem))
        return marked;
    CAS::Text plain = list;
    plain.replaceCString("\\,", CAS::Text::fromChar(','));
    const std::u16string_view units = plain.units();
    // Where each piece between commas ends, the last one at the end of the text. "Smith, J,Doe"
    // has the ends 5, 8 and 12, thus three pieces.
    std::vector<std::size_t> ends;
    for (std::size_t at = 0; (at = units.find(u',', at)) != units.npos; ++at)
        ends.push_back(at);
    ends.push_back(units.size());
    // From the last item to the first: where the one that begins behind a comma ends.
    std::vector<CAS::Text> items(ends.size());
    // For each piece, the piece behind the item that begins there, or 0 when the rest can't be
    // split into items from there. Zero is free for this, since a successor is at least 1. The
    // additional entry stands for the end of the text and must not be 0, or no item could be the
    // last one.
    std::vector<std::size_t> next(ends.size() + 1, 0);
    next.back() = ends.size();
    // With the items "Smith, J" and "Doe", piece 2 is "Doe" and gets next 3. Piece 1, "J", is no
    // item, nor is "J,Doe", so it stays 0. From piece 0, "Smith" fails, but "Smith, J" is an item
    // and piece 2 can go on, so it gets next 2. The walk below then finds both items.
    for (std::size_t first = ends.size(); first-- > 0;) {
        const std::size_t start = first ? ends[first - 1] + 1 : 0;
        const bool hasBlank = first && units.substr(start).starts_with(u' ');
        // Ends grow from the nearest one, so the shortest item wins among those that leave a rest
        // which can be split, too.
        for (std::size_t last = first; last < ends.size() && !next[first]; ++last) {
            items[first].setFromUnicode(units.substr(start, ends[last] - start));
            if (hasBlank && !isItem(items[first])) // "Mon, Tue"
                items[first].setFromUnicode(units.substr(start + 1, ends[last] - start - 1));
            // An item counts only if what follows it can be split as well. This is why the pieces
            // are done from the back: next[last + 1] is final by now.
            if (next[last + 1] && isItem(items[first]))
                next[first] = last + 1;
        }
    }
    std::vector<CAS::Text> found;
    for (std::size_t at = 0; at < ends.size(); at = next[at]) {
        // No way through the whole list. The callers test the marked pieces again and refuse the
        // one that is no item.
        if (!next[at])
            return marked;
        found.push_back(items[at]);
    }
    return found;
}

// Fields of the document's own form

bool setText(const FieldAdaptor& field, const CAS::Text& given)
{
    CPDField& own = *field.getPDField();
    CAS::Text value = given;
    // A PDF date such as "D:2020..." becomes text in the field's own format, but just for a field
    // whose scripts make it a date. Elsewhere the same letters are plain text.
    if (const FieldScripts scripts = LoadFieldScripts(&own);
        scripts.category == "Date"_atom && given.units().starts_with(u"D:"))
        value = FormatPDFDateByScript(given, scripts.format);
    RemoveTypedGroups(own, value);
    // A text that the field already has, as its stored value or as its shown one, is a success
    // without any write. This comes before the tests below, so a value that is there already isn't
    // refused for its length or its line breaks.
    for (const FormString& present :
        {own.getValueKey(FormString::utf16), own.getValueString(FormString::utf16)}) {
        CAS::Text text = present.toText();
        text.replaceCString("\r", CAS::Text::fromChar('\n')); // as people type it
        if (text.compare(value) == 0)
            return true;
    }
    if (field.getKind() == Kind::text && breaksLine(field, value))
        return refuseValue(field);
    const CAS::Text name = own.getFullName().toText();
    if (RoundsTypedNumber(own, value))
        return refuseText("$$$/Fields/WholeNumber", name, value);
    // An editable combo box comes here, too, and is no CTextField; it then has no limit. A limit
    // of 0 means none as well. Characters are counted, not bytes.
    auto* const text = dynamic_cast<CTextField*>(&own);
    if (const std::uint32_t room = text ? text->getMaxLen() : 0;
        room > 0 && FormString::fromText(value.handle()).charCount() > static_cast<int>(room))
        return refuseText("$$$/Fields/LongNumber", name, value);
    return own.setValueFromText(value.handle()) || refuseValue(field);
}

// By what it shows, as the table does, or else by its value. Several may have one value, and
// numbers may be the value of one item and the text of another.
std::optional<std::uint32_t> findItem(CChoiceBasedField& choice, const CAS::Text& text)
{
    const std::vector<ChoiceOption> items = choice.buildOptionList(FormString::utf16).options;
    const FormString typed = FormString::fromText(text.handle());
    auto item = std::ranges::find_if(
        items, [&](const ChoiceOption& each) { return each.display.compareChars(typed) == 0; });
    // Values are searched only after no item shows the text. With one item that shows "1" and
    // stores "2", and another that shows "2" and stores "1", a typed "2" means the second.
    if (item == items.end())
        item = std::ranges::find_if(
            items, [&](const ChoiceOption& each) { return each.key().compareChars(typed) == 0; });
    return item == items.end() ? std::nullopt : std::optional(item - items.begin());
}

bool selectItems(const FieldAdaptor& field, const std::vector<CAS::Text>& texts)
{
    auto& choice = static_cast<CChoiceBasedField&>(*field.getPDField());
    const bool takesSeveral = choice.getFlags() & flagMultiSelect;
    if (texts.size() > 1 && !takesSeveral)
        return refuse(field, IDS_ERROR_NOT_MULTI_CHOICE_FIELD);
    // Indices are collected before anything is selected, so one unknown text leaves the selection
    // as it was. The set puts them in ascending order and drops duplicates: "B,A,B" selects the
    // same as "A,B".
    std::set<std::uint32_t> found;
    for (const CAS::Text& text : texts)
        if (const auto item = findItem(choice, text))
            found.insert(*item);
        else
            return refuse(field,
                field.getKind() == Kind::listBox && takesSeveral
                    ? IDS_ERROR_NOT_ALL_VALUES_MATCH_CHOICES_LISTBOX
                    : IDS_ERROR_NOT_ALL_VALUES_MATCH_CHOICES);
    const std::vector indices(found.begin(), found.end());
    // The same selection as before is a success and isn't committed again.
    return choice.getSelectedIndices() == indices || choice.commitSelection(indices);
}

bool SetButtonFieldValue(const FieldAdaptor& field, const CAS::Text& value)
{
    auto& button = static_cast<CChkBxBasedField&>(*field.getPDField());
    const auto wanted = FindButtonValue(button, FormString::fromText(value.handle()));
    if (!wanted)
        return refuse(field, IDS_ERROR_VALUE_NOT_MATCH_CHOICES);
    // setState may report false though the button has the wanted state; what counts then is the
    // value that the field holds afterwards.
    return button.setState(*wanted, true) || button.getValueKey(FormString::utf16) == *wanted;
}

bool setOwnField(const FieldAdaptor& field, const CAS::Text& value)
{
    CPDField& own = *field.getPDField();
    if (own.getFlags() & (flagReadOnly | flagFileSelect))
        return refuseChange(field);
    EndUndecided(own);
    bool isSet = false;
    const Atom type = own.getType();
    const bool isChoice = type == "ListBox"_atom || type == "ComboBox"_atom;
    // Casts without a test, so it may be called for list and combo boxes only. The conditions
    // below ask for the type first.
    const auto isItem = [&](const CAS::Text& each) {
        return findItem(static_cast<CChoiceBasedField&>(own), each).has_value();
    };
    // Empty text clears the selection. It has to come before the branches that look for an item,
    // where an empty text would be refused if no item matches it.
    if (isChoice && value.isEmpty())
        isSet = static_cast<CChoiceBasedField&>(own).commitSelection({});
    else if (type == "Tx"_atom
        || (type == "ComboBox"_atom && own.getFlags() & flagEdit && !isItem(value)))
        isSet = setText(field, value);
    else if (type == "ComboBox"_atom)
        isSet = selectItems(field, {value});
    else if (type == "ListBox"_atom)
        isSet = selectItems(field, splitIntoItems(value, isItem));
    else if (type == "CheckBox"_atom || type == "RadioButton"_atom)
        isSet = SetButtonFieldValue(field, value);
    if (isSet)
        own.regenerateAppearances({}, false);
    return isSet;
}

// Fields of XFA forms

// The old value comes back when the field's own test refuses the new one.
template <class Write> bool writeAndValidate(XFANodeImpl& node, const Write& write)
{
    // The raw value is kept, not the formatted one, so that it can be put back exactly. Without a
    // form model, or with validations turned off, the new value stays untested. The alert is left
    // to the caller.
    const xqString former = GetXFARawValueText(node);
    write();
    XFAFormModelImpl* form = XFAFormModelImpl::of(&node);
    if (!form || !form->areValidationsEnabled() || form->isValid(&node, XFADepth::shallow))
        return true;
    SetXFARawValue(node, former);
    return false;
}

bool writeRawValue(const FieldAdaptor& field, const xqString& value)
{
    XFANodeImpl& node = *field.getXFANode();
    return writeAndValidate(node, [&] { SetXFARawValue(node, value); }) || refuseValue(field);
}

bool SetXFATextValue(FieldAdaptor& field, const CAS::Text& value)
{
    if (breaksLine(field, value))
        return refuseValue(field);
    XFAFieldImpl* const own = AsXFAField(field.getXFANode());
    // A text that reads as a number is stored in its raw form and skips the typing limit below,
    // which is about the characters of free text. An empty result means that it is no number for
    // this field, and it goes on as text. A node that is no XFA field has neither.
    const xqString number = own // the table shows "12,50" for 12.5
        ? ReadXFATypedNumber(*own, xqString{value.utf8()}).value_or(xqString{})
        : xqString{};
    if (!number.isEmpty())
        return writeRawValue(field, number);
    if (const std::size_t room = own ? GetXFATypingLimit(*own) : 0;
        room > 0 && FormString::fromText(value.handle()).charCount() > static_cast<int>(room))
        return refuseText("$$$/Fields/LongNumber", field.getName().toText(), value);
    return writeAndValidate(*field.getXFANode(), [&] { field.setValueText(value); })
        || refuseValue(field);
}

// A text that is no date for the reader might be one for the field, whenever its form is opened.
bool SetXFADateValue(FieldAdaptor& field, XFAFieldImpl& reader, const CAS::Text& value)
{
    const xqString text{value.utf8()}, date = ReadXFATypedDate(reader, text);
    // Refused only when all three fail: the reader can't read it, it has no "D:" of a PDF date,
    // and it isn't in the stored form already. The latter two are passed on as typed.
    if (date.isEmpty() && !value.units().starts_with(u"D:") && !IsXFAStoredDate(reader, text))
        return refuseValue(field);
    return writeAndValidate(*field.getXFANode(), [&] {
        field.setValueText(date.isEmpty() ? value : NewASTextFromXQString(date));
    }) || refuseValue(field);
}

bool SetXFACheckBoxValue(const FieldAdaptor& field, XFAFieldImpl& box, const xqString& value)
{
    XFANodeImpl* button = PeekXFAPath(field.getXFANode(), {XFATag::ui, XFATag::checkButton});
    const bool hasNeutral = button && button->getFlag(XFATag::allowNeutral);
    // A state that the box doesn't define compares as empty text. The neutral state counts only
    // where the template allows it.
    const auto isState = [&](const std::optional<xqString>& state) {
        return state.value_or(xqString::getEmpty()) == value;
    };
    if (isState(box.getOnValue()) || isState(box.getOffValue())
        || (hasNeutral && isState(box.getNeutralValue())))
        return writeRawValue(field, value);
    return refuse(field, IDS_ERROR_VALUE_NOT_MATCH_CHOICES);
}

// By what the items show, as the table does, or by what they store.
bool SetXFAListBoxValue(const FieldAdaptor& field, XFAFieldImpl& list, const CAS::Text& value)
{
    const auto [display, save] = list.getItemLists(XFAFieldImpl::Items::peek);
    const auto isIn = [](const auto& items, const CAS::Text& each) {
        return items && items->findItem(xqString{each.utf8().c_str()});
    };
    const auto isItem
        = [&](const CAS::Text& each) { return isIn(save, each) || isIn(display, each); };
    // Stored values are joined by line feeds, the way XFA keeps several choices in one raw value.
    // If the items show "Red" and "Green" and store "r" and "g", "Red,Green" becomes "r\ng".
    // Nothing is written until every item has been found.
    std::string joined;
    for (const CAS::Text& each : splitIntoItems(value, isItem)) {
        if (!isItem(each))
            return refuse(field, IDS_ERROR_VALUE_NOT_MATCH_CHOICES);
        // A text that an item shows is turned into what that item stores, even if another item
        // stores this very text.
        const xqString text{each.utf8().c_str()};
        joined += (joined.empty() ? "" : "\n")
            + std::string{(isIn(display, each) ? list.getBoundItem(text) : text).view()};
    }
    return writeRawValue(field, xqString{joined.c_str()});
}

// Where nobody knew what a code stands for, an item of its own says that, before the one with the
// text. Who chooses this one has decided it.
void dropUndecidedItem(XFAFieldImpl& combo, const xqString& chosen)
{
    const xqString code = combo.getBoundItem(chosen);
    for (std::int32_t i = 0, count = combo.getItemCount(); i < count; ++i)
        if (combo.getSaveItem(i) == code) {
            // Say the first item shows and stores "7", and the next shows "Blue" for "7". Choosing
            // "Blue" deletes the first; choosing "7" itself leaves both. The loop ends at the
            // first item with the code, as a deletion moves the indices of those behind it.
            if (combo.getDisplayItem(i) == code && chosen != code)
                combo.deleteItem(i);
            return;
        }
}

// What the table has is what the field shows; what it stores may be something else.
bool SetXFAComboBoxValue(const FieldAdaptor& field, XFAFieldImpl& combo, const xqString& value)
{
    const auto items = combo.getItemLists(XFAFieldImpl::Items::peek).display;
    if (items && items->findItem(value)) {
        dropUndecidedItem(combo, value);
        return writeRawValue(field, combo.getBoundItem(value));
    }
    XFANodeImpl* choices = PeekXFAPath(field.getXFANode(), {XFATag::ui, XFATag::choiceList});
    // A text that is no item is stored as it is, provided that the list lets people type their
    // own.
    return choices && choices->getFlag(XFATag::textEntry)
        ? writeRawValue(field, value)
        : refuse(field, IDS_ERROR_VALUE_NOT_MATCH_CHOICES);
}

bool isPlainNumber(std::string_view text)
{
    // Takes off one minus sign, if there is one. "-12.5" passes, while "1,5", "1e3", "+5" and a
    // lone "-" don't.
    text.remove_prefix(text.starts_with('-'));
    return !text.empty() && text.find_first_not_of("0123456789.") == text.npos
        && std::ranges::count(text, '.') <= 1;
}

bool SetXFANumericValue(
    const FieldAdaptor& field, XFAFieldImpl& own, XFAFieldImpl& reader, const xqString& value)
{
    // With no reading at all the typed text itself goes on to the test below. An empty reading is
    // tried as an amount.
    xqString number = ReadXFATypedNumber(reader, value).value_or(value);
    if (number.isEmpty())
        number = ReadXFATypedAmount(reader, value); // "(5)", which plain forms take, too
    // The message depends on what was typed: a plain number that this field can't read is a wrong
    // value, other text is no number.
    if (!isPlainNumber(number.view()))
        return isPlainNumber(value.view()) ? refuseValue(field)
                                           : refuse(field, IDS_ERROR_VALUE_NOT_NUMBER);
    // writeRawValue restores the old value only when validation fails. A field that silently
    // changes the number needs this copy: "12.7" stored as "12" differs, so the former value
    // returns and the input is refused. Comparing as numbers lets "5.00" pass for "5".
    const xqString former = GetXFARawValueText(own);
    if (!writeRawValue(field, number))
        return false;
    // A field for whole numbers cuts off the rest.
    if (ParseDouble(GetXFARawValueText(own).view()) == ParseDouble(number.view()))
        return true;
    SetXFARawValue(own, former);
    return refuseValue(field);
}

bool SetXFAExclusionGroupValue(const FieldAdaptor& field, const xqString& value)
{
    auto* group = castObject<XFAExclGroupImpl>(field.getXFANode().get());
    // All stored codes are tried before any caption, so a caption that equals another member's
    // code can't take its place.
    for (const XFAField& member : group->getMembers())
        if (member->getOnValue().value_or(xqString::getEmpty()) == value)
            return writeRawValue(field, value);
    for (const XFAField& member : group->getMembers()) // or as the form shows it
        if (const auto code = member->getOnValue(); code && GetNodeCaptionText(member) == value)
            return writeRawValue(field, *code);
    return refuse(field, IDS_ERROR_VALUE_NOT_MATCH_CHOICES);
}

bool setXFAField(FieldAdaptor& field, const CAS::Text& value, const FieldAdaptor& otherReader)
{
    if (GetXFAEffectiveAccess(*field.getXFANode()) != XFAAccess::open)
        return refuseChange(field);
    const xqString text{value.utf8().c_str()};
    XFAFieldImpl* own = AsXFAField(field.getXFANode());
    // Empty input is handled here for all kinds, so the setters below don't see it. A check box
    // goes to its off value, as an empty one need not be a state of it; the others are emptied.
    // Validation can still refuse that.
    if (value.isEmpty())
        return writeRawValue(field,
            field.getKind() == Kind::checkBox ? own->getOffValue().value_or(xqString::getEmpty())
                                              : xqString::getEmpty());
    // The other field reads dates and numbers only if it is an XFA field of the same kind;
    // otherwise the field reads them itself. The remaining kinds don't use a reader.
    const bool isLike = otherReader.isXFAField() && otherReader.getKind() == field.getKind();
    XFAFieldImpl* const reader = isLike ? AsXFAField(otherReader.getXFANode()) : own;
    switch (field.getKind()) {
    case Kind::text:
        return SetXFATextValue(field, value);
    case Kind::dateTime:
        return SetXFADateValue(field, *reader, value);
    case Kind::checkBox:
        return SetXFACheckBoxValue(field, *own, text);
    case Kind::listBox:
        return SetXFAListBoxValue(field, *own, value);
    case Kind::comboBox:
        return SetXFAComboBoxValue(field, *own, text);
    case Kind::numeric:
        return SetXFANumericValue(field, *own, *reader, text);
    case Kind::exclusionGroup:
        return SetXFAExclusionGroupValue(field, text);
    default:
        return false;
    }
}

}

bool SetFieldValueFromText(
    PDDoc document, const CAS::Text& name, const CAS::Text& typed, const FieldAdaptor& reader)
{
    // No alert here: a document without a state, or one that can't be filled in, is refused
    // silently.
    const DocFormState* state = GetOpenDocuments().getDocStateForDocument(document);
    if (!state || !state->canFillIn())
        return false;
    // A document without such a field has nothing to change, which counts as success; false is
    // kept for values that weren't set.
    FieldAdaptor field = FindFieldAdaptor(document, name);
    if (!field)
        return true;
    EndUndecidedChoice(field, reader);
    // A text that the reader shows as an item is taken as it stands. Otherwise it is put into the
    // terms of the target field first.
    const CAS::Text value = ShowsItem(reader, typed) ? typed : ReadChoicesAs(field, reader, typed);
    if (!field.getPDField())
        return setXFAField(field, value, reader);
    CPDField* const other = reader.getPDField();
    // Between two fields of PDF forms the value is rewritten from the reader's form to that of the
    // target. A PDF date stays untouched, since setText recognizes it by its "D:" and formats it
    // itself.
    const bool isRewritten = other && !value.units().starts_with(u"D:");
    return setOwnField(field,
        isRewritten
            ? RewriteValue(*field.getPDField(), *other, FormString::fromText(value.handle()))
                  .toText()
            : value);
}
