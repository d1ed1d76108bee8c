/*
 * Translates the codes that an import has put into the lists of an XFA form, when they were chosen
 * in another version or translation of it. ReadXFAChoices first looks for the form that the data
 * name, then judges from prices, unknown items, field names and the report whether the versions
 * differ, and last goes through the fields. Lists are rewritten or emptied in a first pass, plain
 * text fields in a second one that relies on what the first has seen. What doesn't fit goes to the
 * misfits.
 */
#include "forms/document/formdata/import/xfa_choices.h"

#include "forms/document/formdata/export/field_selection.h"
#include "forms/document/formdata/form_of_data.h"
#include "forms/document/formdata/import/misfits.h"
#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/import_report.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/widget_queries.h"

#include <algorithm>
#include <set>

namespace {

// Null for data that name none.
std::unique_ptr<SourceForm> findFormOf(const CAS::Path& data, PDDoc document)
{
    // An error while the named form is looked up leaves this null, so the data are then treated
    // like data that name no form.
    std::unique_ptr<SourceForm> source;
    if (GetInputKind(data) == InputKind::xdp)
        tryHost([&] {
            const FormIdentity named = GetIdentityOfFormInXDP(data);
            if (!named.address.isEmpty())
                source = std::make_unique<SourceForm>(named, data, document);
        });
    return source;
}

// The named file may be of yet another version by now.
bool haveSamePrices(PDDoc form, PDDoc filled)
{
    // Only a constant that both forms have, with different values, makes them differ. One that the
    // named form lacks is passed over, and so is one that only the named form has.
    const ExportRow prices = ReadXFAConstants(form);
    return std::ranges::all_of(ReadXFAConstants(filled), [&](const auto& price) {
        const auto own = prices.find(price.first);
        return own == prices.end() || own->second.compare(price.second) == 0;
    });
}

std::vector<xqString> chosenIn(XFANodeImpl& field)
{
    // A choice of several items is kept as extended data, one value for each item; otherwise the
    // raw value is the one code, and an empty one means that nothing is chosen.
    if (auto* const several = castObject<XFAExDataImpl>(PeekXFAValueContent(field)))
        return several->getValues();
    const xqString value = GetXFARawValueText(field);
    return value.isEmpty() ? std::vector<xqString>{} : std::vector{value};
}

// Only another version of the form offers it.
bool hasUnknownItem(const XFANode& field)
{
    // A list that takes typed text proves nothing, since a value outside its items may have been
    // written there by hand.
    const ListItems items = ReadListItems(field);
    XFANodeImpl* const list = PeekXFAWidget(*field);
    return !items.empty() && GetXFATag(list) == XFATag::choiceList
        && !list->getFlag(XFATag::textEntry)
        && std::ranges::any_of(chosenIn(*field), [&](const xqString& code) {
               return !FindItemText(items, NewASTextFromXQString(code).units());
           });
}

// By name, whether it holds anything.
using NamesInData = std::map<std::string, bool, std::less<>>;

NamesInData collectNames(xqElementImpl& root)
{
    NamesInData names;
    // A list of elements still to visit takes the place of recursion, so deeply nested data don't
    // use up the stack.
    for (std::vector<xqElementImpl*> left{&root}; !left.empty();) {
        xqElementImpl* const element = left.back();
        left.pop_back();
        // One element with content is enough for its name: with <a/> and <a>1</a>, "a" holds
        // something. Attributes always count as filled, so they can't be taken for empty fields.
        names[std::string{element->getLocalName().view()}] |= element->getFirstChild() != nullptr;
        for (const auto& attribute : element->getAttributes())
            names[std::string{attribute->getLocalName().view()}] = true;
        for (xqNodeImpl* child = element->getFirstChild(); child; child = child->getNextSibling())
            if (auto* const inner = castObject<xqElementImpl>(child))
                left.push_back(inner);
    }
    return names;
}

// Who exports XML from an open form has what that calculates, or all of its fields, the empty ones,
// too. Where such data lack a field of this form, or have one more, they are of another
// version.
bool haveOtherFields(
    const XFAFormNodes& nodes, const CAS::Path& data, const XFAImportReport& report)
{
    if (GetInputKind(data) != InputKind::xml)
        return false;
    CAS::File file;
    file.open(data, fileOpenRead);
    const NamesInData names = collectNames(*LoadInputXML(file)->getDocumentElement());
    // The first of two signs that the data list all fields: a name that is empty wherever it
    // occurs. The other, below, is a value for a calculated field.
    bool areWhole = std::ranges::any_of(names, [](const auto& name) { return !name.second; });
    bool lackField = false;
    std::set<std::string, std::less<>> known;
    // Both the data nodes and the form nodes count, with all their parents, since the names of
    // groups stand in the data too.
    const auto addNames = [&](const XFANode& part) {
        for (XFANodeImpl* node = GetXFABoundData(part.get()); node; node = node->getParent())
            known.emplace(node->getName().view());
        for (XFANodeImpl* node = part.get(); node; node = node->getParent())
            known.emplace(node->getName().view());
    };
    for (const XFANode& group : nodes.getRows()) // which may have no fields
        addNames(group);
    for (const XFANode& field : nodes.getFields()) {
        addNames(field);
        XFANodeImpl* const value = GetXFABoundData(field.get());
        // A field without data of its own, or of a kind that exports may omit, says nothing when
        // it is missing.
        if (!value || MayBeLeftOutOfXFAData(*field))
            continue;
        const auto name = names.find(value->getName().view());
        areWhole = areWhole || (name != names.end() && name->second && IsXFACalculated(*field));
        // A row that may occur zero times may be missing with its fields, so it is no sign of
        // another version.
        lackField = lackField || (name == names.end() && !IsInOptionalXFARow(*field));
    }
    const auto isOther
        = [&](const auto& name) { return !name.second && !known.contains(name.first); };
    // Take a form with the text fields a and b. Data with only <a/> list an empty field, so they
    // should be whole, and the missing b shows another version. Data with only <a>1</a>, where a
    // is not calculated, may just have left out an empty b, so the answer is false.
    return areWhole
        && (lackField || std::ranges::any_of(names, isOther) || report.hasOtherElements());
}

CAS::Text textFromUnits(std::u16string_view units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return text;
}

}

bool MayBeLeftOutOfXFAData(XFANodeImpl& field)
{
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return widget == XFATag::button || widget == XFATag::signature || widget == XFATag::passwordEdit
        || widget == XFATag::imageEdit || widget == XFATag::barcode;
}

bool LackTextsOf(PDDoc form, const std::map<std::u16string, bool>& texts)
{
    bool areSomeEmpty = false, lackOne = false;
    // Only text fields that are shown and belong to every export are compared; a missing field of
    // another kind would prove nothing.
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            if (field->getType() != "Tx"_atom || !field->hasWidgets() || !IsInAllExports(*field))
                return true;
            const auto text = texts.find(WithoutIndices(field->getFullName().units()));
            if (text != texts.end()) {
                areSomeEmpty = areSomeEmpty || text->second;
            } else if (!lackOne) {
                // A field without an XFA node can't stand in an optional row, so its absence
                // counts.
                const XFANode node = field->getXFANode(true);
                lackOne = !node || !IsInOptionalXFARow(*node);
            }
            return true;
        });
    // Both are needed: if no text is named as empty, a missing one may simply have been empty.
    return areSomeEmpty && lackOne;
}

bool IsInOptionalXFARow(XFANodeImpl& field)
{
    // Looks at every level above the field, as an optional row may hold further groups. The field
    // itself is not looked at.
    for (XFANodeImpl* node = field.getParent(); node; node = node->getParent())
        if (const XFAInstance* const instance = XFAInstance::of(node);
            instance && instance->getManager() && instance->getManager()->getMin() == 0)
            return true;
    return false;
}

bool DependOnXFALists(XFAFormModelImpl& form, const std::unordered_set<const XFANodeImpl*>& totals)
{
    // Without totals the fields needn't be gathered at all. Otherwise one list whose value is read
    // by the calculation of one of the totals is enough.
    return !totals.empty()
        && std::ranges::any_of(XFAFormNodes{form}.getFields(), [&](const XFANode& list) {
               return !ReadListItems(list).empty()
                   && std::ranges::any_of(form.queues().getReaders(*list),
                       [&](const XFANodeImpl* reader) { return totals.contains(reader); });
           });
}

void ReadXFAChoices(
    PDDoc document, const CAS::Path& data, const XFAImportReport& report, ImportMisfits& misfits)
{
    const piDocumentContext* const context = FindDocumentContext(document, true);
    XFAFormModelImpl* const form = context ? GetXFAFormModel(context->getAppModel()) : nullptr;
    if (!form)
        return;
    const std::unique_ptr<SourceForm> source = findFormOf(data, document);
    const PDDoc theirForm = source ? source->get() : nullptr;
    // Sure means that the named form was found and no constant it shares with the open one has
    // another value.
    const bool isSure = theirForm && haveSamePrices(theirForm, document);
    const XFAFormNodes nodes{*form};
    // The last two tests only guess from the data, so they are used just when the named form can't
    // be had. Unknown items are tried first, as comparing the fields reads the whole file again.
    const bool isOtherVersion = misfits.areOfOtherVersion() || report.hasOtherFixed()
        || (source && source->isOtherVersion())
        || (!theirForm
            && (std::ranges::any_of(nodes.getFields(), hasUnknownItem)
                || haveOtherFields(nodes, data, report)));
    const std::unordered_set<const XFANodeImpl*> otherTotals = report.findOtherTotals();
    if (isOtherVersion || !otherTotals.empty())
        misfits.setOtherVersion();
    // With the named form at hand and equal prices there is no doubt, even about another version.
    // Otherwise any sign of other totals or another version makes the choices doubtful.
    const bool isUncertain = !isSure
        && (isOtherVersion || !report.findTotalsOfOtherVersion().empty()
            || DependOnXFALists(*form, otherTotals));
    // Stays empty when the named form has other prices but nothing shows another version; the
    // codes are then read by the lists of the open form.
    const FormLists theirs
        = theirForm && (isSure || isOtherVersion) ? ReadFormLists(theirForm) : FormLists{};
    std::optional<bool> isTranslation; // which takes long to tell, and is seldom asked
    const auto hasOtherLanguage = [&] {
        if (!isTranslation)
            isTranslation = !theirs.hasLanguageOf(ReadFormLists(*form));
        return *isTranslation;
    };
    // The place of the value in the data is the key, reduced to the first rows: all rows of a
    // table share the list of the first one. Null when the other form has no list there.
    const auto findTheirItems = [&](XFANodeImpl& value) {
        const auto list = theirs.items.find(std::u16string{
            InFirstRows(CAS::Text::fromUTF8(WithoutXFARoot(
                            std::string{value.getSOMExpression().view()}, ColumnNames::ofData)))
                .units()});
        return list == theirs.items.end() ? nullptr : &list->second;
    };
    std::set<const XFANodeImpl*> seen; // several fields may show the same data
    std::vector<XFANode> texts;
    for (const XFANode& field : nodes.getFields()) {
        const ListItems own = ReadListItems(field);
        XFANodeImpl* const value = GetXFABoundData(field.get());
        // Kept for the second pass: such a field may have been a list in the other form.
        if (own.empty() && value && !theirs.items.empty()
            && FieldAdaptor{field}.getKind() == FieldAdaptor::Kind::text)
            texts.push_back(field);
        // Data shown by several fields must be translated once: a second turn would take the new
        // code for an old one.
        if (own.empty() || !value || !seen.insert(value).second)
            continue;
        const ListItems* const list = findTheirItems(*value);
        // Without a list of theirs, the form's own items serve for both sides.
        const ListItems& others = list ? *list : own;
        const CAS::Text name = NewASTextFromXQString(GetXFAKnownName(field));
        std::string chosen;
        bool isOther = false;
        for (const xqString& code : chosenIn(*field)) {
            const std::u16string given{NewASTextFromXQString(code).units()};
            auto item = FindChosenItem(own, others, given);
            if (!item && hasOtherLanguage()) // which has other texts, and the same codes
                item = given;
            // An item that was not found differs from the given code as well, so a refused choice
            // also leads to the rewrite below, which leaves it out.
            isOther = isOther || item != given;
            if (!item) {
                misfits.addRefused({name, textFromUnits(*FindItemText(others, given))});
                continue;
            }
            (chosen += chosen.empty() ? "" : "\n") += textFromUnits(*item).utf8();
            const auto* const text = FindItemText(own, *item);
            // In doubt, the choice is noted by its text. One whose text equals its code is left
            // out, and so is a value without an item in a field where other values are allowed.
            if (isUncertain && (text ? *text != *item : hasUnknownItem(field)))
                misfits.addOtherItem(name, text ? *text : *item);
        }
        // Written only when a code has changed. If "1" becomes "3" and "2" is refused, "3" is
        // left; if all are refused, the field becomes empty.
        if (isOther)
            SetXFARawValue(*field, xqString{chosen});
    }
    // Where people write now what they have chosen there, a code would say nothing.
    for (const XFANode& field : texts) {
        XFANodeImpl* const value = GetXFABoundData(field.get());
        // Data that a list also shows were dealt with above and must keep their code. That can
        // only be known once the first pass has gone through all fields.
        const ListItems* const list = seen.contains(value) ? nullptr : findTheirItems(*value);
        const CAS::Text code = NewASTextFromXQString(GetXFARawValueText(*field));
        // If their list has the item "2" with the text "Blue", the field gets "Blue". A value that
        // is no code of that list stays as it is.
        if (const auto* shown = list ? FindItemText(*list, code.units()) : nullptr)
            SetXFARawValue(*field, xqString{textFromUnits(*shown).utf8()});
    }
}
