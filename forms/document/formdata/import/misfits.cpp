/*
 * Collects what did not go smoothly when data were imported into a form, and words it for the
 * person afterwards. During the import, fields are recorded by name with the texts they had or
 * were given. When the messages are made, the fields are looked up again by name and their present
 * values are compared with the records, so fields that scripts have removed meanwhile drop out.
 * noteKept has to run before the values are set, since it records the state before and the names
 * that later comparisons go through. Signs of another version of the form are gathered on the way
 * and decide whether doubtful choices are told at all.
 */
#include "forms/document/formdata/import/misfits.h"

#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/import/xfa_choices.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/typed_format.h"
#include "forms/fields/base/typed_text.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"

#include <set>
#include <string>
#include <unordered_set>
#include <utility>

namespace {

// Brings a text into the form in which values of this field can be compared. A text that an XFA
// field can't read as an amount is kept as it is, so that it still differs from others.
FormString amountOf(CPDField& field, const FormString& text)
{
    XFAFieldImpl* const own = AsXFAField(field.getXFANode(true));
    if (!own)
        return ValueForScripts(field, text);
    const xqString amount = ReadXFATypedAmount(*own, XQStringFromFormString(text));
    return amount.isEmpty() ? text : NewFormStringFromXQString(amount);
}

bool isSameAmount(const FormString& one, const FormString& other)
{
    return isSameValue(one.toText().utf8(), other.toText().utf8());
}

// Empty where there are none.
CAS::Text sentenceOf(const std::vector<XFAOwnValue>& values, const char* key)
{
    if (values.empty())
        return {};
    CAS::Text text = MakeUIStringTextByKey(key);
    text.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(values)));
    return text;
}

CAS::Text sentenceOfNames(const std::vector<CAS::Text>& names, const char* key)
{
    if (names.empty())
        return {};
    constexpr std::size_t mostNamed = 10;
    CAS::Text text = MakeUIStringTextByKey(key);
    // At most ten names are spelled out, however many there are. Marks of writing direction in a
    // name could reorder the words around it, so they are escaped.
    text.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(names.size(), mostNamed,
            [&](std::size_t i) { return escapeDirectionMarks(names[i].utf8()); })));
    return text;
}

void addSentence(CAS::Text& message, const CAS::Text& sentence)
{
    // The space goes only between two sentences that both exist, so an empty part leaves no gap at
    // the start or end.
    if (!message.isEmpty() && !sentence.isEmpty())
        message.append(CAS::Text::fromUTF8(" "));
    message.append(sentence);
}

void showMessage(ViewDoc view, const CAS::Text& message, CAVAlert::Icon icon)
{
    // Callers may pass any sentence without checking, as an empty one opens no alert.
    if (!message.isEmpty())
        CAVAlert{view}.run(icon, AlertRecord::ok, message.handle());
}

// Nobody has filled it in, nor a script for him.
bool isFixed(CPDField& field)
{
    const XFANode node = field.getXFANode(true);
    // Outside XFA the read-only flag is enough. With XFA the raw value must also still be the
    // fixed one, because a script may have filled in a read-only field.
    return (field.getFlags() & flagReadOnly)
        && (!node || GetXFAFixedValue(*node) == GetXFARawValueText(*node));
}

FormString valueOf(CPDField& field)
{
    // Takes the raw value from the XFA form where there is one, because that is what the fixed
    // value is compared with as well.
    const XFANode node = field.getXFANode(true);
    return node ? NewFormStringFromXQString(GetXFARawValueText(*node))
                : ValueForScripts(field, field.getValueKey(FormString::utf16));
}

bool dependsOnXFAList(CPDField& total)
{
    // Each step may be missing: the node, the context, the form model. A field without XFA
    // therefore simply depends on no list.
    const XFANode node = total.getXFANode(true);
    const piDocumentContext* const context
        = node ? FindDocumentContext(total.getDocument(), true) : nullptr;
    XFAFormModelImpl* const form = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    return form && DependOnXFALists(*form, {node.get()});
}

// People could fill it in, if a script showed it. The parts of XFA forms are shown where data fill
// them in.
bool isHiddenEntry(CPDField& field)
{
    const PDDoc document = field.getDocument();
    return !HasXFAForm(document) && !(field.getFlags() & flagReadOnly) && !IsCalculated(field)
        && !FieldAdaptor{field}.isVisible(document);
}

}

// That is its default. Numbers may have none, and stand there all the same.
FormString GetFixedValue(CPDField& field)
{
    if (const XFANode node = field.getXFANode(true))
        return NewFormStringFromXQString(GetXFAFixedValue(*node));
    // An empty answer means that there is no fixed value, as for fields that people fill in or the
    // form calculates.
    if (!(field.getFlags() & flagReadOnly) || IsCalculated(field))
        return {};
    const FormString standard
        = MakeValueString(GetInheritedEntry(field.getDict(), "DV"_atom), FormString::utf16);
    // Three outcomes: a default is returned as scripts would see it; a number without one counts
    // with the value it has now; anything else gives the empty default.
    return !standard.isEmpty()                         ? ValueForScripts(field, standard)
        : GetTypedFormat(field) == TypedFormat::number ? valueOf(field)
                                                       : standard;
}

bool HasOtherFixedValue(CPDField& field, const FormString& given)
{
    // An empty given value leaves this empty too, so data that say nothing never count as a
    // contradiction.
    const FormString own = given.isEmpty() ? FormString{} : GetFixedValue(field);
    return !own.isEmpty() && !isSameAmount(own, amountOf(field, given));
}

void ImportMisfits::addRefused(CPDField& field, const FormString& value)
{
    // Hidden before it is stored, so the list holds no password in readable form and can go into a
    // message unchanged.
    refused_.push_back({field.getFullName().toText(), HidePassword(field, value.toText())});
}

void ImportMisfits::addRefused(XFAOwnValue value)
{
    refused_.push_back(std::move(value));
}

void ImportMisfits::addAction(CPDField& field)
{
    addChange(actions_, field.getFullName());
}

void ImportMisfits::addOtherItems(CPDField& field)
{
    addChange(items_, field.getFullName());
}

void ImportMisfits::addOtherLook(const FormString& name)
{
    addChange(looks_, name);
}

// Each field is told once, with what counts most.
void ImportMisfits::addChange(std::vector<CAS::Text>& changes, const FormString& name)
{
    // One set serves all three lists. A field first noted for its actions is not noted again for
    // its items or look, so callers have to report the most important change first.
    if (changed_.insert(name.toText().utf8()).second)
        changes.push_back(name.toText());
}

void ImportMisfits::addUncertain(CPDField& field, const FormString& value)
{
    uncertain_.push_back({field.getFullName().toText(), value.toText()});
}

void ImportMisfits::addCodes(CPDField& field, const std::vector<FormString>& codes)
{
    // Without items there is nothing that a code could stand for.
    if (!HasItems(field))
        return;
    const ListItems items = ReadListItems(field);
    const ButtonNumbers numbers = ReadButtonNumbers(field);
    auto* const buttons = dynamic_cast<CChkBxBasedField*>(&field);
    for (const FormString& code : codes) {
        const CAS::Text value = buttons ? GetValueOfButton(*buttons, code.toText()) : code.toText();
        const std::u16string own{value.units()};
        // The code is known and the item shows something else: with an item J that shows "Japan",
        // the person is told "Japan" rather than the code.
        if (const auto* text = FindItemText(items, own); text && *text != own)
            addOtherItem(field.getFullName().toText(), *text);
        else if (!text && (numbers.contains(own) || !(own == code.units())))
            addOtherItem(field.getFullName().toText(), own);
        else if (!own.empty() && !items.empty() && !buttons && !(field.getFlags() & flagEdit)
            && !HasItem(items, own)) { // only another version offers it
            addOtherItem(field.getFullName().toText(), own);
            setOtherVersion();
        }
    }
}

void ImportMisfits::addShared(CPDField& list, const std::vector<FormString>& codes)
{
    // A field without items gets an empty list, in which no code is found.
    const ListItems items = HasItems(list) ? ReadListItems(list) : ListItems{};
    for (const FormString& code : codes)
        if (const auto* item = FindSharedItem(items, code.units()))
            shared_.emplace_back(list.getFullName().toText()).value.setFromUnicode(*item);
}

void ImportMisfits::addOtherItem(const CAS::Text& list, const std::u16string& shown)
{
    choices_.emplace_back(list).value.setFromUnicode(shown);
}

bool IsKnownToBegin(CPDField& field)
{
    const auto read = [&](Atom key) {
        return MakeValueString(GetInheritedEntry(field.getDict(), key), FormString::pdfText);
    };
    // Several chosen items stand in an array, which is not compared with the default as one text.
    const bool hasSeveralItems = IsArray(GetInheritedEntry(field.getDict(), "V"_atom));
    // A check box is never taken as untouched, so its state is treated as an answer even when it
    // equals the default.
    return field.getType() != "CheckBox"_atom
        && (HasDefaultValue(field) || (!hasSeveralItems && read("V"_atom) == read("DV"_atom)));
}

void ImportMisfits::noteKept(PDDoc document, const std::vector<FormString>& givenNames)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    // Pointers serve only within this method. What is kept for later goes by name, because scripts
    // may remove fields before the messages are made.
    std::unordered_set<const CPDField*> given;
    std::unordered_set<const XFADataNodeImpl*> givenData; // that other fields may show, too
    const auto dataOf = [](CPDField& field) {
        const XFANode node = field.getXFANode(true);
        return node ? GetXFABoundData(node.get()) : nullptr;
    };
    for (const FormString& name : givenNames)
        if (CPDField* const field = FindFieldByName(fields, name)) {
            given.insert(field);
            given_.push_back({document, name, {}});
            // Fields bound to the same data change along with a given one, so they must not be
            // told as kept.
            givenData.insert(dataOf(*field));
            if (isHiddenEntry(*field))
                hidden_.push_back({document, name, valueOf(*field)});
        }
    // Fields without bound data have added null here. Left in, it would match every other unbound
    // field, and none of those would be noted as kept.
    givenData.erase(nullptr);
    fields->forEachField(true, [&](CPDField* field) {
        const Atom type = field->getType();
        const CosObj value = GetInheritedEntry(field->getDict(), "V"_atom);
        // Buttons, signatures, blanks, fixed and calculated values and those that the form began
        // with are no entries of a person.
        const bool isEntered = type != "Button"_atom && type != "Sig"_atom && !IsBlankValue(value)
            && !isFixed(*field) && !IsCalculated(*field) && !IsKnownToBegin(*field);
        if (isEntered && !given.contains(field) && !givenData.contains(dataOf(*field)))
            addKept(*field);
        // An XFA form tells of these itself, and a box without its tick is an answer.
        else if (isEntered && type != "CheckBox"_atom && !HasXFAForm(document))
            entered_.push_back({document, field->getFullName(), GetToldValue(*field)});
        return true;
    });
}

void ImportMisfits::compareFields(PDDoc document)
{
    std::unordered_set<std::u16string> given;
    for (const EnteredValue& each : given_)
        given.emplace(each.field.units());
    // The walk answers true only if the check held for the fields, so a single missing one points
    // to another version. Fields without widgets, or that some exports leave out, may be missing
    // without meaning anything.
    const bool areAllGiven = GetAllFields(document, true)->forEachField(true, [&](CPDField* field) {
        return !field->hasWidgets() || !IsInAllExports(*field)
            || given.contains(std::u16string{field->getFullName().units()});
    });
    if (!areAllGiven || lacksFields())
        setOtherVersion();
}

void ImportMisfits::compareTexts(PDDoc document)
{
    std::map<std::u16string, bool> texts;
    for (const EnteredValue& each : given_)
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), each.field))
            texts[WithoutIndices(each.field.units())] |= valueOf(*field).isEmpty();
    if (lacksFields() || LackTextsOf(document, texts))
        setOtherVersion();
}

void ImportMisfits::addKept(CPDField& field)
{
    kept_.push_back({field.getDocument(), field.getFullName(), GetToldValue(field)});
}

void ImportMisfits::addGiven(CPDField& field, const FormString& value)
{
    // The present value is recorded as the one before, so this has to be called before the given
    // value is set.
    if (const FormString own = GetFixedValue(field); !own.isEmpty())
        fixed_.push_back({field.getDocument(), field.getFullName(), own, valueOf(field)});
    // Only text fields with a calculation of their own are noted here, and only outside XFA. An
    // empty total says nothing about the prices behind it.
    if (field.getType() == "Tx"_atom && !value.isEmpty() && !HasXFAForm(field.getDocument())
        && HasCalculation(field.getDict()))
        addTotal(field, value);
}

void ImportMisfits::addTotal(CPDField& field, const FormString& value)
{
    totals_.push_back({field.getDocument(), field.getFullName(), value, valueOf(field)});
}

bool ImportMisfits::isAnswered(const EnteredValue& each)
{
    // Judged by the field as it is now, not by the recorded text. A field that has been removed
    // counts as unanswered.
    CPDField* const field = FindFieldByName(GetAllFields(each.document, true), each.field);
    return field && !IsBlankValue(GetInheritedEntry(field->getDict(), "V"_atom)) && !isFixed(*field)
        && !IsCalculated(*field);
}

std::vector<ImportMisfits::GivenTotal> ImportMisfits::findRecalculated() const
{
    std::vector<GivenTotal> found;
    for (const GivenTotal& total : totals_)
        if (CPDField* field = FindFieldByName(GetAllFields(total.document, true), total.field);
            field
            && !isSameAmount(amountOf(*field, total.value),
                amountOf(*field, field->getValueKey(FormString::utf16))))
            found.push_back(total);
    return found;
}

std::vector<XFAOwnValue> ImportMisfits::listRecalculated() const
{
    std::vector<XFAOwnValue> list;
    for (const GivenTotal& total : findRecalculated())
        if (CPDField* field = FindFieldByName(GetAllFields(total.document, true), total.field))
            list.push_back({total.field.toText(), HidePassword(*field, total.value.toText())});
    return list;
}

std::vector<XFAOwnValue> ImportMisfits::listOtherFixed() const
{
    std::vector<XFAOwnValue> list;
    for (const auto& [document, name, own, before] : fixed_)
        if (CPDField* field = FindFieldByName(GetAllFields(document, true), name)) {
            const FormString now = valueOf(*field);
            // Told only if the value is neither the form's own nor the one from before the import.
            // With 10 fixed and 10 before, a 12 now is told; with 12 already there before, it is
            // not, because the data did not bring it.
            if (!isSameAmount(own, now) && !isSameAmount(before, now))
                list.push_back({name.toText(), HidePassword(*field, now.toText())});
        }
    return list;
}

std::vector<XFAOwnValue> ImportMisfits::listOldPrices() const
{
    std::vector<XFAOwnValue> list;
    std::vector<FormString> names;
    for (const EnteredValue& each : given_)
        names.push_back(each.field);
    // The document is taken from the first entry below, which must therefore exist.
    if (names.empty())
        return list;
    const PDDoc document = given_.front().document;
    if (HasXFAForm(document)) {
        piDocumentContext* const form = FindDocumentContext(document);
        // Hands over the list and leaves an empty one behind, so a second call for the same XFA
        // form finds nothing, although this method is const.
        return form ? std::exchange(form->loading().besideChoices, {}) : list;
    }
    for (const FormString& name : FindAmountsOfOtherEntries(document, names))
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), name))
            list.push_back({name.toText(), GetToldValue(*field)});
    return list;
}

std::vector<XFAOwnValue> ImportMisfits::listHidden() const
{
    std::vector<XFAOwnValue> list;
    for (const auto& [document, name, before] : hidden_)
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), name); field
            && isHiddenEntry(*field) && FieldAdaptor{*field}.isFilled()
            && !isSameAmount(before, valueOf(*field)))
            list.push_back({name.toText(), GetToldValue(*field)});
    return list;
}

std::vector<XFAOwnValue> ImportMisfits::listFractions() const
{
    std::vector<XFAOwnValue> list;
    for (const EnteredValue& each : given_)
        if (CPDField* const field = FindFieldByName(GetAllFields(each.document, true), each.field);
            field && !HasXFAForm(each.document) && !IsCalculated(*field)
            && RoundsTypedNumber(*field, valueOf(*field).toText()))
            list.push_back({each.field.toText(), GetToldValue(*field)});
    return list;
}

std::size_t ImportMisfits::countAnswered() const
{
    return static_cast<std::size_t>(std::ranges::count_if(given_, isAnswered));
}

// But for what the form has changed since, by what the data have entered.
std::vector<XFAOwnValue> ImportMisfits::listKept() const
{
    std::vector<XFAOwnValue> list;
    for (const EnteredValue& each : kept_)
        if (CPDField* const field = FindFieldByName(GetAllFields(each.document, true), each.field);
            field && GetToldValue(*field).compare(each.value) == 0)
            list.push_back({each.field.toText(), each.value});
    return list;
}

std::vector<XFAOwnValue> ImportMisfits::listEmptied() const
{
    std::vector<XFAOwnValue> list;
    // First the answers that the data did not mention and that are blank now, for example because
    // a script cleared them.
    for (const EnteredValue& each : kept_)
        if (CPDField* const field = FindFieldByName(GetAllFields(each.document, true), each.field);
            field && IsBlankValue(GetInheritedEntry(field->getDict(), "V"_atom)))
            list.push_back({each.field.toText(), each.value});
    // Then the given fields that had an answer and lack one now, but only if at least one given
    // field is answered.
    if (std::ranges::any_of(given_, isAnswered)) // or else they are there to empty the form
        for (const EnteredValue& each : entered_)
            if (!isAnswered(each))
                list.push_back({each.field.toText(), each.value});
    return list;
}

// Other prices may be those of another version. So may those be that the form calculates from what
// was chosen, but for what viewers without scripts send: the total of the empty form.
std::vector<XFAOwnValue> ImportMisfits::listUncertainChoices() const
{
    // A copy, since choices are dropped from it here while the recorded ones have to stay for
    // further calls.
    std::vector<XFAOwnValue> choices = choices_;
    std::set<std::pair<std::string, std::string>> refused; // data may have thousands for a list
    for (const XFAOwnValue& each : refused_)
        refused.emplace(each.field.utf8(), each.value.utf8());
    std::erase_if(choices, [&](const XFAOwnValue& choice) { // whose list shows none of them
        return refused.contains({choice.field.utf8(), choice.value.utf8()});
    });
    // With another version already noted, or fixed values that differ, no further sign is needed
    // and all the choices are told.
    if (choices.empty() || areOfOtherVersion_ || !listOtherFixed().empty())
        return choices;
    const std::vector<GivenTotal> recalculated = findRecalculated();
    const bool haveOtherPrices = std::ranges::any_of(recalculated, [&](const GivenTotal& total) {
        CPDField* const field = FindFieldByName(GetAllFields(total.document, true), total.field);
        // A recalculated total counts only if it also differs from the one before the import. If
        // the empty form had 0 and now calculates 100, a given 120 hints at other prices, but a
        // given 0 does not. The total must also have to do with choices, either by what asked_
        // holds for it or by an XFA list it depends on.
        return field && !isSameAmount(amountOf(*field, total.value), total.before)
            && (asked_.haveAnyFor(std::u16string{total.field.units()}) || dependsOnXFAList(*field));
    });
    return haveOtherPrices ? choices : std::vector<XFAOwnValue>{};
}

void ImportMisfits::tell(ViewDoc view, ImportedBy by) const
{
    const bool isByPerson = by == ImportedBy::person;
    const auto show
        = [&](const CAS::Text& message, CAVAlert::Icon icon) { showMessage(view, message, icon); };
    // Shown whoever started the import; the lists in the block below are for a person who did it
    // himself.
    show(sentenceOf(listRecalculated(), "$$$/Dialogs/ImportData/Recalculated"), CAVAlert::note);
    if (isByPerson) {
        show(sentenceOf(listOtherFixed(), "$$$/Dialogs/ImportData/OtherFixed"), CAVAlert::note);
        show(sentenceOf(listOldPrices(), "$$$/Dialogs/ImportData/OldPrices"), CAVAlert::note);
        show(sentenceOf(listHidden(), "$$$/Dialogs/ImportData/Hidden"), CAVAlert::note);
        show(sentenceOf(listFractions(), "$$$/Dialogs/ImportData/Fractions"), CAVAlert::note);
        show(sentenceOf(listEmptied(), "$$$/Dialogs/ImportData/Emptied"), CAVAlert::note);
        show(sentenceOf(uncertain_, "$$$/Dialogs/ImportData/Uncertain"), CAVAlert::note);
        show(sentenceOf(shared_, "$$$/Dialogs/ImportData/SharedCodes"), CAVAlert::note);
        show(sentenceOf(listUncertainChoices(), "$$$/Dialogs/ImportData/OtherChoices"),
            CAVAlert::note);
    }
    // Without a person only the refused values are told, not the data that were left out.
    CAS::Text message = isByPerson ? describeLeftOut() : describeRefused();
    // Chosen before the kept answers are added. They alone make a note, while a warning needs
    // something lost or refused.
    const auto icon = message.isEmpty() ? CAVAlert::note : CAVAlert::warning;
    if (isByPerson)
        addSentence(message, sentenceOf(listKept(), "$$$/Dialogs/ImportData/Kept"));
    show(message, icon);
}

void ImportMisfits::tellOfChanges(ViewDoc view) const
{
    // Each list gets a message of its own, and an empty one gets none.
    for (const auto& [names, key] : {std::pair{&actions_, "$$$/Dialogs/ImportData/OtherActions"},
             std::pair{&items_, "$$$/Dialogs/ImportData/OtherItems"},
             std::pair{&looks_, "$$$/Dialogs/ImportData/OtherLooks"}})
        showMessage(view, sentenceOfNames(*names, key), CAVAlert::note);
    if (hasDocumentScripts_)
        showMessage(view, MakeUIStringTextByKey("$$$/Dialogs/ImportData/Scripts"), CAVAlert::note);
}

CAS::Text ImportMisfits::describeLeftOut() const
{
    // What was lost comes first and refused values after it. Either may be empty, and if both are,
    // tell sees an empty message and shows no warning for it.
    CAS::Text message = describeLost();
    addSentence(message, describeRefused());
    return message;
}

CAS::Text ImportMisfits::describeLost() const
{
    // Returns before the general sentence, which would otherwise claim a loss that did not happen.
    if (lost_.empty())
        return {};
    CAS::Text message = MakeUIStringText(IDS_IMPTXT_SOMEDATANOTIMPORTED);
    addSentence(message, sentenceOf(lost_, "$$$/Dialogs/ImportData/LeftOut"));
    return message;
}

CAS::Text ImportMisfits::describeRefused() const
{
    return sentenceOf(refused_, "$$$/Dialogs/ImportData/Refused");
}
