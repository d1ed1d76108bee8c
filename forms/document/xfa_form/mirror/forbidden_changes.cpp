#include "forms/document/xfa_form/mirror/forbidden_changes.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/former_entries.h"
#include "forms/document/xfa_form/mirror/kept_rows.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/signed_revision.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/typed_elsewhere.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/told_value.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/dom/tree/lists.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/model/template_scripts.h"
#include "pellumo/api/amount_marks.h"
#include "pellumo/api/changes_since.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/entry_request.h"
#include "pellumo/api/late_entries.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/placeholder_item.h"
#include "pellumo/api/same_entry.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <functional>
#include <iterator>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

constexpr int noChanges = 1;

// Which changes it allows to others; nothing for a signature that only approves the form.
std::optional<int> certificationLevel(CosObj signatureField)
{
    const CosObj signature = GetSignature(signatureField);
    const CosObj references
        = IsDict(signature) ? Cos.getDictEntry(signature, "Reference"_atom) : signature;
    if (IsArray(references))
        for (const CosObj reference : GetArrayItems(references)) {
            if (!IsDict(reference)
                || Cos.getNameAtom(Cos.getDictEntry(reference, "TransformMethod"_atom))
                    != "DocMDP"_atom)
                continue;
            constexpr int fillIn = 2; // where it doesn't say
            const CosObj rules = Cos.getDictEntry(reference, "TransformParams"_atom);
            const auto level = IsDict(rules) ? GetDictValueOfType(rules, "P"_atom, CosKind::integer)
                                             : std::nullopt;
            return level ? Cos.getInteger(*level) : fillIn;
        }
    return std::nullopt;
}

// What the field holds that nobody is to read, or can; empty for a value that can be told.
std::string kindOfSecret(const XFANode& field)
{
    const XFATag widget = GetXFATag(PeekXFAChoice(field, XFATag::ui));
    return widget == XFATag::passwordEdit ? "password"
        : widget == XFATag::imageEdit     ? "picture"
                                          : "";
}

std::string describeChange(
    const XFANode& before, const xqString& was, const XFANode& now, const xqString& is)
{
    if (const std::string kind = kindOfSecret(before); !kind.empty())
        return is.isEmpty() ? " has no " + kind + " any more" : " has another " + kind;
    const xqString said = TellXFAValue(*before, was), says = TellXFAValue(*now, is);
    const bool isSeen = said != says; // and not rounded away
    return " was \"" + std::string{(isSeen ? said : was).view()} + "\" and is \""
        + std::string{(isSeen ? says : is).view()} + '"';
}

struct Change {
    XFANode before, now; // `now` is null for one that went with its row
    xqString name, was, is;
    bool isForbidden;
};

// What somebody has typed elsewhere, "90,000.00", becomes the number that it is, as when the form
// is opened.
void readAsTyped(PDDoc document, XFAFormModelImpl& form)
{
    const XFATypedElsewhere typed{document, form};
    ReadXFAShownValues(form, std::bind_front(&XFATypedElsewhere::notationOf, &typed));
}

// Whether both are one entry for everybody: the language of a field tells which amount a text is.
bool isSameEntryOf(XFANodeImpl& node, const xqString& one, const xqString& other)
{
    if (IsSameXFAValue(node, one, other) || isSameText(one.view(), other.view()))
        return true;
    XFAFieldImpl* const field = AsXFAField(&node);
    if (!field || GetXFATag(PeekXFAWidget(node)) != XFATag::textEdit)
        return false;
    const xqString sign = GetXFAPageLocale(*field).getDecimalSymbol();
    return !haveOtherDecimals(one.view(), other.view())
        && isSameEntry(one.view(), other.view(), sign.length() == 1 ? sign.view().front() : '\0');
}

// Another program may have written "12.500" into the data for what is 12500 in the form's language.
bool mayBeTypedAmount(XFANodeImpl& node, const xqString& value)
{
    return IsXFANumeric(PeekXFAValueContent(node)) && FindAmountMarks(value.view()).open;
}

// The present form is still to be opened, so that `stored` is read in its place.
void leaveOutWrittenAnew(std::vector<Change>& changes, PDDoc signedDocument,
    XFAFormModelImpl& signedForm, PDDoc document, XFAStoredValues& stored)
{
    std::vector<bool> wereInData;
    for (const Change& each : changes)
        wereInData.push_back(each.was == GetXFARawValueText(*each.before));
    readAsTyped(signedDocument, signedForm);
    for (std::size_t i = 0; i < changes.size(); ++i)
        if (wereInData[i])
            changes[i].was = GetXFARawValueText(*changes[i].before);

    if (XFAFormModelImpl* const form = stored.merge()) {
        // What stands in the document's fields alone fills gaps of the data.
        std::unordered_map<std::string, xqString> inFields;
        if (std::ranges::any_of(changes, [](const Change& each) { return each.is.isEmpty(); }))
            for (const XFAOwnValue& own : stored.findOwnValues())
                if (own.fillsGap)
                    inFields.emplace(own.field.utf8(), xqString(own.value.utf8()));
        const XFAFormNodes nodes{*form};
        std::vector<Change*> inData;
        for (Change& each : changes) {
            const std::string name{each.name.view()};
            if (const auto own = inFields.find(name); own != inFields.end() && each.is.isEmpty())
                each.is = own->second;
            if (const XFANode node = nodes.find(name);
                node && each.now && each.is == GetXFARawValueText(*node)) {
                each.now = node;
                inData.push_back(&each);
            }
        }
        readAsTyped(document, *form);
        for (Change* const each : inData)
            each->is = GetXFARawValueText(*each->now);
    }
    std::erase_if(changes, [](const Change& each) {
        return isSameEntryOf(*each.before, GetXFARawValueText(*each.before), each.is);
    });
}

std::string describe(const std::vector<Change>& changes, bool areForbidden)
{
    constexpr int most = 50;
    int count = 0;
    std::string lines;
    for (const Change& each : changes)
        if (each.isForbidden == areForbidden && ++count <= most)
            lines += "\n\"" + std::string{each.name.view()} + '"'
                + describeChange(each.before, each.was, each.now ? each.now : each.before, each.is);
    return count <= most ? lines : lines + "\nand " + std::to_string(count - most) + " more";
}

bool isOpen(XFANodeImpl& field)
{
    return GetXFAEffectiveAccess(field) == XFAAccess::open;
}

bool isTyped(XFANodeImpl& field)
{
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return widget == XFATag::textEdit || widget == XFATag::numericEdit
        || widget == XFATag::dateTimeEdit;
}

bool isEmptyBox(XFANodeImpl& field)
{
    auto* const box = castObject<XFAFieldImpl>(&field);
    return box && GetXFATag(PeekXFAWidget(field)) == XFATag::checkButton && !box->isOn();
}

// How somebody has signed the form: for others to fill in, with texts of his own there or without,
// or as it is.
enum class Signed { toBeFilledIn, asPrepared, asFilledIn };

// What the form begins with doesn't count where it only asks to be filled in. Nor does a choice,
// unless nobody may change that, or its signer has agreed to it; he hasn't to an empty box.
bool isFilledIn(XFANodeImpl& field, Signed state)
{
    if (auto* const list = castObject<XFAFieldImpl>(&field); list
        && GetXFATag(PeekXFAWidget(field)) == XFATag::choiceList
        && isPlaceholderItem(list->getFormattedValue().view()))
        return false;
    const xqString value = GetXFARawValueText(field);
    const bool counts = !isOpen(field)
        || (isTyped(field) && !isEntryRequest(value.view(), field.getName().view()))
        || (state != Signed::toBeFilledIn && !isEmptyBox(field)
            && (!isTyped(field)
                || (state == Signed::asFilledIn
                    && !isRequestInWords(value.view(), field.getName().view()))));
    return !(counts ? value.isEmpty() : IsXFAFieldUnfilled(field));
}

bool isPreparedByAuthor(const XFANode& field)
{
    return isTyped(*field) && isOpen(*field) && !IsXFACalculated(*field)
        && GetXFAEffectivePresence(*field) == XFAPresence::visible
        && isPreparedText(GetXFARawValueText(*field).view(), field->getName().view());
}

// Whether somebody has taken away what the form begins with there, and not just left it empty. On a
// certified form others may enter something else, but for amounts.
bool isDefaultStruckOut(XFANodeImpl& field, XFANodeImpl& now, bool isApproved)
{
    auto* const design = castObject<XFAProtoableNodeImpl>(&field);
    if (!design || !design->getProto() || !GetXFARawValueText(field).isEmpty())
        return false;
    const xqString standard = GetXFARawValueText(*design->getProto());
    return !standard.isEmpty()
        && (isApproved || saysWholeAmount(standard.view())
            || IsSameXFAValue(now, standard, GetXFARawValueText(now)));
}

// And no name, which somebody may have cleared for that of the next one.
bool isTickOrAmount(XFANodeImpl& field)
{
    return GetXFATag(PeekXFAWidget(field)) == XFATag::checkButton
        || saysWholeAmount(GetXFARawValueText(field).view());
}

bool mayHoldEntry(XFANodeImpl& field)
{
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return widget != XFATag::signature && widget != XFATag::button
        && GetXFATag(field.getParent()) != XFATag::exclGroup; // which tells the choice
}

// Without data, the document's field has the last word, where there is one.
xqString valueOf(XFANodeImpl& node, CPDField* field)
{
    return field && !HasXFAFieldData(node) && !SaysXFAValue(*field, node)
        ? XQStringFromFormString(GetWholeValue(*field))
        : GetXFARawValueText(node);
}

bool isVisibleField(XFANodeImpl& field)
{
    return GetXFAEffectivePresence(field) == XFAPresence::visible;
}

// The scripts that may have run since somebody signed the form: those of fields that still say the
// same have not, unless they are buttons.
class ScriptsSinceSigned {
public:
    ScriptsSinceSigned(XFAFormModelImpl& signedForm, const XFAFormNodes& present)
    {
        for (const XFANode& field : present.getFields())
            if (const XFANodeImpl* data = GetXFABoundData(field.get()); data && isOpen(*field))
                entered_.insert(data);
        const XFAList scripts = makeRef<XFAListImpl>();
        signedForm.collectScripts(*scripts, {});
        for (std::size_t i = 0; i < scripts->getLength(); ++i) {
            const auto& script = static_cast<const TemplateScriptRecord&>(*scripts->getItem(i));
            XFANodeImpl& owner = *script.node;
            if (script.kind == XFAActivityCode::calculate) {
                calculations_ += script.text.view();
                continue;
            }
            const XFANode now
                = present.find(std::string{owner.getSOMExpression(&signedForm).view()});
            const bool isField
                = owner.getTag() == XFATag::field || owner.getTag() == XFATag::exclGroup;
            if (!isField || !now || !isOpen(owner)
                || GetXFATag(PeekXFAWidget(owner)) == XFATag::button
                || !IsSameXFAValue(*now, GetXFARawValueText(owner), GetXFARawValueText(*now)))
                events_.append(script.text.view())
                    .append("\n")
                    .append(owner.getName().view())
                    .append("\n");
        }
    }

    // Where nobody may fill in a field, as the price of what is chosen, they do, or it repeats what
    // is entered elsewhere.
    bool maySet(XFANodeImpl& field) const
    {
        const std::string name{field.getName().view()};
        return entered_.contains(GetXFABoundData(&field)) || events_.find(name) != std::string::npos
            || events_.find(".nodes") != std::string::npos || isAssigned(name);
    }

private:
    // Others only ask for it.
    bool isAssigned(const std::string& name) const
    {
        const std::string_view script = calculations_;
        for (std::size_t at = 0; (at = script.find(name, at)) != script.npos; ++at) {
            std::string_view rest = script.substr(at + name.size());
            if (rest.starts_with(".rawValue"))
                rest.remove_prefix(9);
            rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size()));
            if (rest.starts_with('=') && !rest.starts_with("=="))
                return true;
        }
        return false;
    }

    std::unordered_set<const XFANodeImpl*> entered_;
    std::string events_, calculations_;
};

// Otherwise the form itself may have removed a row, and brings it for a choice.
bool doButtonsAloneChangeRows(XFAFormModelImpl& form)
{
    const XFAList scripts = makeRef<XFAListImpl>();
    form.collectScripts(*scripts, {});
    for (std::size_t i = 0; i < scripts->getLength(); ++i) {
        const auto& script = static_cast<const TemplateScriptRecord&>(*scripts->getItem(i));
        const bool isOfButton = script.node->getTag() == XFATag::field
            && GetXFATag(PeekXFAWidget(*script.node)) == XFATag::button;
        if (!isOfButton && script.text.view().find("Instance") != std::string_view::npos)
            return false; // "addInstance", "setInstances"
    }
    return true;
}

// The row of a field with which the form begins, and that can be removed; null without one.
XFANodeImpl* findRowOfBlankForm(XFANodeImpl& field)
{
    XFANodeImpl* row = nullptr;
    for (XFANodeImpl* node = field.getParent(); node; node = node->getParent()) {
        const XFAInstance* const instance = XFAInstance::of(node);
        XFAFormInstanceManagerImpl* const rows = instance ? instance->getManager() : nullptr;
        if (!rows)
            continue;
        const auto place = static_cast<std::int32_t>(instance->getPlace());
        if (place >= rows->getElement(XFATag::occur)->getInteger(XFATag::initial))
            return nullptr;
        if (!row && place >= rows->getMin())
            row = node;
    }
    return row;
}

// What the fields of a form were when somebody signed it, in whichever rows they stood.
using FormerFields = std::unordered_map<const XFANodeImpl*, XFANode>;

// What stands there again in rows that the signer had removed. A row in which somebody has filled
// in anything is one that he needed.
std::vector<Change> findRowsPutBack(
    XFAFormModelImpl& form, const FormerFields& formerFields, const XFAFormNodes& present)
{
    std::vector<std::pair<const XFANodeImpl*, Change>> found;
    std::unordered_set<const XFANodeImpl*> filledIn;
    for (const XFANode& field : present.getFields()) {
        const XFANodeImpl* const row = findRowOfBlankForm(*field);
        if (!row || !mayHoldEntry(*field) || IsXFACalculated(*field))
            continue;
        if (formerFields.contains(field.get()))
            continue;
        if (!IsXFAFieldUnfilled(*field))
            filledIn.insert(row);
        else if (isOpen(*field) && isVisibleField(*field) && isFilledIn(*field, Signed::asFilledIn))
            found.push_back({row,
                {field, field, field->getSOMExpression(&form), {}, GetXFARawValueText(*field),
                    false}});
    }
    std::vector<Change> changes;
    for (auto& [row, change] : found)
        if (!filledIn.contains(row))
            changes.push_back(std::move(change));
    if (!changes.empty() && !doButtonsAloneChangeRows(form))
        changes.clear();
    return changes;
}

// The form in two states, with the fields of its document.
struct FormState {
    const XFAFormNodes& nodes;
    CPDFieldTree* fields;

    CPDField* findField(const std::string& name) const
    {
        return FindFieldByName(fields, NewFormStringFromXQString(xqString(name)));
    }
    // What a program that knows no XFA has written there; the data have nothing of it.
    xqString ownValue(const std::string& name, XFANodeImpl& node) const
    {
        CPDField* const field = findField(name);
        return field && !SaysXFAValue(*field, node) ? XQStringFromFormString(GetWholeValue(*field))
                                                    : xqString{};
    }
};

bool isEverythingSigned(const FormState& before, const FormState& now)
{
    return std::ranges::none_of(before.nodes.getFields(), [&](const XFANode& each) {
        if (GetXFATag(PeekXFAWidget(*each)) != XFATag::signature)
            return false;
        const std::string name{each->getSOMExpression(XFAFormModelImpl::of(each.get())).view()};
        CPDField *const was = before.findField(name), *const is = now.findField(name);
        return !was || !IsFieldSigned(*was) || !is || !IsFieldSigned(*is);
    });
}

using ValuesByField = std::unordered_map<std::string, xqString>;

// The entries that came once nobody was left to sign, but for those that a signature has left open
// on purpose. What was `filledAlone` counts in the place of the data.
std::string describeLateEntriesSince(const std::vector<piFieldMDP>& locks, const FormState& before,
    const FormState& now, const FormerFields& formerFields, const std::vector<Change>& replaced,
    const ValuesByField& filledAlone)
{
    if (!isEverythingSigned(before, now))
        return {};
    std::vector<SignatureLock> known;
    std::vector<std::unordered_set<const XFANodeImpl*>> locked; // by those that have a manifest
    for (const piFieldMDP& lock : locks) {
        std::ranges::move(ReadSignatureLocks(lock.getPDFField()), std::back_inserter(known));
        if (lock.hasLock())
            for (auto& nodes = locked.emplace_back(); const XFANode& node : lock.getLockedNodes())
                nodes.insert(node.get());
    }
    std::unordered_set<std::string> told;
    for (const Change& each : replaced)
        told.emplace(each.name.view());
    std::vector<std::pair<std::string, std::string>> entries;
    for (const XFANode& node : now.nodes.getFields()) {
        if (!mayHoldEntry(*node) || !isOpen(*node) || !isVisibleField(*node)
            || (IsXFACalculated(*node) && !IsXFAResultOverridden(*node)))
            continue;
        const std::string name{node->getSOMExpression(XFAFormModelImpl::of(node.get())).view()};
        const xqString value = isFilledIn(*node, Signed::asFilledIn) ? GetXFARawValueText(*node)
                                                                     : now.ownValue(name, *node);
        const auto signedAs = formerFields.find(node.get());
        const XFANode former = signedAs == formerFields.end() ? nullptr : signedAs->second;
        const auto filled = filledAlone.find(name);
        if (value.isEmpty() || told.contains(name)
            || (former && filled != filledAlone.end() && SaysXFAText(*former, filled->second))
            || (former
                && (isFilledIn(*former, Signed::asFilledIn)
                    || !before.ownValue(name, *former).isEmpty())))
            continue;
        const FormString fieldName = NewFormStringFromXQString(xqString(name));
        if (std::ranges::none_of(
                known, [&](const SignatureLock& lock) { return !lock.covers(fieldName); })
            && std::ranges::all_of(
                locked, [&](const auto& nodes) { return nodes.contains(node.get()); })) {
            const std::string kind = kindOfSecret(node);
            entries.emplace_back(
                name, kind.empty() ? std::string{TellXFAValue(*node, value).view()} : "a " + kind);
        }
    }
    return describeLateEntries(entries);
}

// What another program has filled in without the data, and counts all the same.
ValuesByField listFilledAlone(PDDoc document, XFAFormModelImpl& form)
{
    ValuesByField values;
    for (const XFAOwnValue& own : FindXFAOwnValues(document, form))
        if (own.fillsGap && !own.corrects)
            values.emplace(own.field.utf8(), xqString(own.value.utf8()));
    return values;
}

// "600.00 EUR", however it is written. Zero is none.
bool isAmount(const FormString& text)
{
    return std::ranges::any_of(std::array{false, true}, [&](bool hasDecimalComma) {
        const FormString amount = ReadTypedAmount(text, hasDecimalComma);
        return readNumericText(amount.toText().utf8()).value_or(0) != 0;
    });
}

// A box that is off says so in the form's own word only where that is open.
FormString entryIn(CPDField& field)
{
    const Atom type = field.getType();
    const bool isBox = type == "CheckBox"_atom || type == "RadioButton"_atom;
    return isBox && IsBlankValue(field.CPDField::getEntry("V"_atom)) ? FormString::plain("Off")
                                                                     : GetWholeValue(field);
}

// Whether somebody has signed what the document's field says now.
bool wasSigned(
    CPDField& field, const FormString& name, PDDoc document, std::optional<SignedRevision>& last)
{
    if (!last)
        last.emplace(document);
    CPDField* const asSigned
        = last->get() ? FindFieldByName(GetAllFields(last->get(), true), name) : nullptr;
    return asSigned && entryIn(*asSigned) == entryIn(field);
}

// Only the pages of a live form have room for more rows once somebody has signed it.
std::optional<XFAKeptRows> findKeptRows(PDDoc document, const XFAFormNodes& asSigned,
    XFAFormModelImpl& signedForm, XFAFormModelImpl& form)
{
    if (!XFANeedsDynamicRender(document))
        return std::nullopt;
    XFAKeptRows::Entries entries;
    for (const XFANode& field : asSigned.getFields())
        if (!IsXFACalculated(*field)) // as the number of a row, which follows its place
            entries.emplace(field->getSOMExpression(&signedForm).view(),
                TellXFAValue(*field, GetXFARawValueText(*field)).view());
    return XFAKeptRows{entries, form};
}

XFAChangesSinceSigned findChangesSince(const piFieldMDP& lock, const std::vector<piFieldMDP>& all,
    PDDoc document, XFAFormModelImpl& form, std::optional<ValuesByField>& filledAlone,
    std::optional<SignedRevision>& last, std::unordered_set<std::string>& signedEntries)
{
    const std::optional<int> certification = certificationLevel(lock.getPDFField());
    const bool isClosed = certification == noChanges;
    std::unordered_set<const XFANodeImpl*> locked;
    for (const XFANode& node : lock.getLockedNodes())
        locked.insert(node.get());
    const SignedRevision revision{document, lock.getPDFField()};
    if (!revision.get() || revision.get() == document)
        return {};
    XFAStoredValues stored{revision.get()};
    XFAFormModelImpl* const signedForm = stored.merge();
    if (!signedForm)
        return {};
    if (const XFANode outdated = signedForm->state().outdatedForm)
        KeepFormerXFAEntries(*signedForm, *outdated);
    if (const ValuesByField signedAlone = listFilledAlone(revision.get(), *signedForm);
        !signedAlone.empty()) {
        const XFAFormNodes nodes{*signedForm};
        for (const auto& [name, value] : signedAlone)
            if (const XFANode node = nodes.find(name))
                SetXFAAnswer(*node, value);
    }
    if (!filledAlone)
        filledAlone = listFilledAlone(document, form); // the form takes these only later
    // Of what the PDF itself locks the viewer tells, which knows nothing of the form's own locks.
    const std::vector<SignatureLock> knownLocks = ReadSignatureLocks(lock.getPDFField());
    const auto isKnownToViewer = [&](const FormString& name) {
        return isClosed || std::ranges::any_of(knownLocks, [&](const SignatureLock& each) {
            return each.covers(name);
        });
    };
    CPDFieldTree *const fields = GetAllFields(document, true),
                        *const signedFields = GetAllFields(revision.get(), true);
    const XFAFormNodes asSigned{*signedForm}, present{form};
    const bool isLast = DigSigPrivHFT.isLastSignature(document, lock.getPDFField());
    std::optional<XFAStoredValues> opened; // outlives what is told of its fields
    std::vector<Change> changes;
    const Signed state = !certification                                 ? Signed::asFilledIn
        : std::ranges::any_of(asSigned.getFields(), isPreparedByAuthor) ? Signed::asPrepared
                                                                        : Signed::toBeFilledIn;
    std::optional<ScriptsSinceSigned> scripts; // once they are asked for
    const std::set<std::string> struckOut = ReadStruckOutEntries(lock.getPDFField());
    const std::optional<XFAKeptRows> rows = findKeptRows(document, asSigned, *signedForm, form);
    FormerFields formerFields;
    for (const XFANode& before : asSigned.getFields()) {
        xqString name = before->getSOMExpression(signedForm);
        const std::string formerName{name.view()};
        XFANode now = present.find(formerName);
        const bool isForbidden = isClosed || (now && locked.contains(now.get()));
        if (rows && !isForbidden) {
            now = present.find(rows->findName(formerName));
            name = now ? now->getSOMExpression(&form) : name;
        }
        if (now)
            formerFields.emplace(now.get(), before);
        // What the form calculates is its own, until somebody approves or corrects it; its 0 of
        // empty fields is no amount.
        const bool isApprovedAmount = !certification && IsXFACalculated(*before)
            && isAmount(NewFormStringFromXQString(GetXFARawValueText(*before)));
        const bool isOwn = !isApprovedAmount && IsXFACalculated(*before)
            && !IsXFAResultOverridden(*before)
            && (!(now && IsXFAResultOverridden(*now))
                || isSameValue(GetXFARawValueText(*before).view(), "0"));
        const FormString fieldName = NewFormStringFromXQString(name);
        CPDField *const signedField = FindFieldByName(signedFields, fieldName),
                        *const field = FindFieldByName(fields, fieldName);
        // Only scripts show what some answers ask for, and none have run in the signed form.
        const bool isVisible = isVisibleField(*before) || (now && isVisibleField(*now))
            || (signedField && signedField->hasWidgets()
                && FieldAdaptor{*signedField}.isVisible(revision.get()));
        // What others had signed there was struck out, and not just left empty.
        const bool isEntry = isFilledIn(*before, state) || signedEntries.contains(formerName)
            || (now
                && (isDefaultStruckOut(*before, *now, !certification)
                    || (struckOut.contains(formerName)
                        && (!certification || isTickOrAmount(*now)))));
        if (isEntry)
            signedEntries.insert(formerName);
        if (!(isForbidden || (!isOwn && isEntry && isVisible)) || !mayHoldEntry(*before))
            continue;
        if (!now) { // with its row
            const bool isAgreedTo = state == Signed::asFilledIn && isEntry; // as the form had it
            if (isOpen(*before) && (isAgreedTo || !IsXFAFieldUnfilled(*before)))
                changes.push_back({before, nullptr, name, GetXFARawValueText(*before), {}, false});
            continue;
        }
        const bool showsChange = signedField && field && entryIn(*signedField) != entryIn(*field);
        if (isForbidden && showsChange && isKnownToViewer(fieldName))
            continue;
        // By which some programs empty a field.
        const bool isTakenOut = showsChange && IsNull(field->CPDField::getEntry("V"_atom));
        xqString was = valueOf(*before, signedField),
                 is = isTakenOut && !HasXFAFieldData(*now) ? xqString() : valueOf(*now, field);
        // The form calculates that again, and tells where it is another amount.
        if (isApprovedAmount && is.isEmpty() && signedField && field && !showsChange)
            continue;
        const auto filled = filledAlone->find(std::string{name.view()});
        const bool isFilledSince = filled != filledAlone->end();
        if (isFilledSince) {
            if (!showsChange || SaysXFAText(*before, filled->second))
                continue;
            is = filled->second;
        }
        // Who fills in the fields alone has the data follow once the form is opened here.
        const bool wasShown = signedField && HasXFAFieldData(*now)
            && !IsNull(signedField->CPDField::getEntry("V"_atom)) // of a box that is off
            && !GetWholeValue(*signedField).isEmpty() && SaysXFAValue(*signedField, *now);
        if (!isFilledSince && ((was == is && !showsChange) || !mayBeTypedAmount(*now, is))
            && (wasShown || isSameEntryOf(*before, was, is))) {
            // What nobody has signed gives way to the form's data, which is told.
            if (!showsChange || (!isTakenOut && SaysXFAValue(*field, *now))
                || (!isForbidden && (isLast || !wasSigned(*field, fieldName, document, last))))
                continue;
            was = XQStringFromFormString(GetWholeValue(*signedField));
            is = XQStringFromFormString(GetWholeValue(*field));
        }
        if (!isForbidden && !isOwn && !isApprovedAmount && !isOpen(*before)) {
            if (!scripts)
                scripts.emplace(*signedForm, present);
            if (scripts->maySet(*now))
                continue;
        }
        changes.push_back({before, now, name, was, is, isForbidden});
    }
    if (!changes.empty())
        leaveOutWrittenAnew(
            changes, revision.get(), *signedForm, document, opened.emplace(document));
    if (!certification)
        std::ranges::move(
            findRowsPutBack(form, formerFields, present), std::back_inserter(changes));
    std::string replaced = describe(changes, false);
    if (!replaced.empty() && DigSigPrivHFT.hasSignedAgain(document, lock.getPDFField()))
        replaced.clear();
    std::string late;
    if (!certification && isLast)
        late = describeLateEntriesSince(
            all, {asSigned, signedFields}, {present, fields}, formerFields, changes, *filledAlone);
    return {describe(changes, true), replaced, late};
}

}

XFAChangesSinceSigned FindXFAChangesSinceSigned(piDocumentContext& context, XFAFormModelImpl& form)
{
    CPDFieldTree* const fields = GetAllFields(context.getDocument(), true);
    XFAChangesSinceSigned changes;
    const std::clock_t start = std::clock();
    const std::vector<piFieldMDP> locks = FindSignedXFALocks(context);
    std::optional<ValuesByField> filledAlone; // which is the same for all
    std::optional<SignedRevision> last; // and so is this
    std::unordered_set<std::string> signedEntries; // which a former signer has seen filled in
    std::vector<const piFieldMDP*> inOrder;
    for (const piFieldMDP& lock : locks)
        inOrder.push_back(&lock);
    std::ranges::stable_sort(
        inOrder, {}, [](const piFieldMDP* lock) { return GetEndOfSignature(lock->getPDFField()); });
    for (const piFieldMDP* const each : inOrder) {
        const piFieldMDP& lock = *each;
        // The form is merged anew for each. One that claims hundreds would keep people waiting.
        constexpr std::clock_t seconds = 15;
        changes.isComplete = std::clock() - start < seconds * CLOCKS_PER_SEC;
        if (!changes.isComplete)
            break;
        const std::string signature = '"'
            + escapeDirectionMarks(fields->computeFullName(lock.getPDFField()).toText().utf8())
            + '"';
        const auto add = [&](std::string& all, const std::string& lines) {
            if (!lines.empty())
                addChangesSince(all, signature, escapeDirectionMarks(lines.substr(1)) + '\n');
        };
        const XFAChangesSinceSigned since = findChangesSince(
            lock, locks, context.getDocument(), form, filledAlone, last, signedEntries);
        add(changes.forbidden, since.forbidden);
        add(changes.replaced, since.replaced);
        changes.late += since.late;
    }
    for (std::string* const lines : {&changes.forbidden, &changes.replaced})
        if (!lines->empty())
            lines->pop_back(); // the end of the last line
    return changes;
}
