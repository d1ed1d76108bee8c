/*
 * Compares a form before and after data are imported, and tells the person what was lost, changed
 * or not understood. An `XFAImportReport` is made before the import and notes values by the
 * expression of their field, since the nodes may be others afterwards. Once the data are in,
 * readShownValues has to come before tell and hasOtherFixed, which use the prices that it finds.
 * The helpers above sort out what can't be read and what has no field; some free functions use
 * them without a report. The form is looked up again rather than kept, as its model may be
 * replaced.
 */
#include "forms/document/xfa_form/mirror/import_report.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/entry_scripts.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/shown_values.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/document/xfa_form/packets/known_data.h"
#include "forms/engine/base/number_text.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/nodes/field_data.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/results.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "forms/xfa/template/queries/widget_queries.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/numeric_text.h"

#include <cmath>

namespace {

// Null both where the document has no context and where its app model has no form, so callers test
// this one result.
XFAFormModelImpl* formOf(PDDoc document)
{
    piDocumentContext* context = FindDocumentContext(document);
    return context ? GetXFAFormModel(context->getAppModel()) : nullptr;
}

XFAOwnValue describe(XFANodeImpl& field, const xqString& value)
{
    // The lists must not show everything: a password of six characters becomes "******", and a
    // picture becomes a word for it instead of its data. An empty picture stays empty text.
    const XFATag widget = GetXFATag(PeekXFAWidget(field));
    return {NewASTextFromXQString(GetXFAKnownName(&field)),
        widget == XFATag::passwordEdit
            ? CAS::Text::fromUTF8(std::string(value.countCodePoints(), '*'))
            : widget == XFATag::imageEdit && !value.isEmpty()
            ? MakeUIStringTextByKey("$$$/Fields/HasImage")
            : NewASTextFromXQString(value)};
}

// A box or a group of buttons, of which the value turns none on.
bool isUnknownState(XFANodeImpl& node, const xqString& value)
{
    if (auto* group = castObject<XFAExclGroupImpl>(&node))
        return !group->getSelectedMember();
    // A group goes by its selected member alone, but for a box all the tests have to agree. With
    // "1" for on and "0" for off, "yes" is unknown, while "0" is a proper answer.
    auto* field = castObject<XFAFieldImpl>(&node);
    return field && GetXFATag(PeekXFAWidget(node)) == XFATag::checkButton && !field->isOn()
        && value != field->getOffValue() && value != field->getNeutralValue();
}

// What databases and other programs write for themselves, and nobody has entered.
bool isForPrograms(XFADataValueImpl& attribute)
{
    if (!attribute.getXMLNode()->getNamespaceURI().isEmpty())
        return true;
    const std::string name{attribute.getName().view()};
    constexpr std::string_view others[] = {"num", "row", "index", "version", "generated", "created",
        "modified", "timestamp", "type", "class", "lang", "schema", "format", "encoding", "href"};
    // Whole names are compared without regard to case, but the endings with it: "customerId" is
    // for programs, while "paid" is not, although it ends with the same letters.
    const std::string lower = toASCIILower(name);
    return lower == "id" || lower == "rowid" || lower == "recordid" || lower == "modid"
        || lower == "uuid" || lower == "guid" || name.ends_with("ID") || name.ends_with("Id")
        || name.ends_with("_id") || std::ranges::find(others, lower) != std::end(others);
}

constexpr const char* attributeMark = ".@"; // before its name, behind those around it

// The values in it that may have a field, with their names. Rows don't count in these.
template <class Visit>
void forEachValue(XFANodeImpl& group, const std::string& nameOfGroup, const Visit& visit)
{
    const bool isText
        = group.getTag() == XFATag::dataValue; // whose other children are pieces of it
    // Names grow from the record down: `city` in `person` is ".person.city", and its attribute
    // `code` is ".person.city.@code". The report compares these names before and after an import,
    // so they have to be built in the same way both times.
    for (XFANodeImpl* child : group.children()) {
        auto* const value = castObject<XFADataValueImpl>(child);
        const bool isAttribute = value && value->isMetadata();
        if (isAttribute ? isForPrograms(*value) : isText)
            continue;
        const std::string name = nameOfGroup + (isAttribute ? attributeMark : ".")
            + std::string(child->getName().view());
        const auto* const data = XFADataNodeImpl::of(child);
        // A group of data that is bound to a field holds the choices of a list. These have no
        // field of their own and would be taken for unused, so the walk doesn't go into such a
        // group.
        const bool isChoice = data && std::ranges::any_of(data->formNodes, [](XFANodeImpl* node) {
            return node->getTag() == XFATag::field;
        });
        if (value && !value->getValue().trimBlank().isEmpty())
            visit(*value, name);
        if (!isChoice || value) // which may have attributes
            forEachValue(*child, name, visit);
    }
}

// Whether the data have something that no field shows.
bool hasUnusedValue(XFANodeImpl& group)
{
    bool hasUnused = false;
    forEachValue(group, {}, [&](const XFADataValueImpl& value, const std::string&) {
        hasUnused |= value.formNodes.empty();
    });
    return hasUnused;
}

XFANodeImpl* recordOf(XFAFormModelImpl& form)
{
    // The first record of the data window; null without a data model.
    XFADataModelImpl* const data = GetXFADataModel(*form.getAppModel());
    return data ? data->getDataWindow().getRecord(0) : nullptr;
}

// What stands on every page leaves data behind for the next pages that come.
bool hasWholeField(const XFADataValueImpl& value)
{
    return std::ranges::any_of(value.formNodes, [](XFANodeImpl* node) {
        const bool isField = node->getTag() == XFATag::field || node->getTag() == XFATag::exclGroup;
        return isField && !IsOnXFAPageArea(*node);
    });
}

// By name, those for which there is no field. Rows beyond the form's are no such thing.
std::map<std::string, XFAOwnValue> findUnusedValues(XFAFormModelImpl& form)
{
    std::map<std::string, XFAOwnValue> unused, surplus; // that come after one with a field
    XFANodeImpl* const record = recordOf(form);
    if (!record || !hasUnusedValue(*record))
        return unused;
    // `used` asks for a name anywhere, `filled` for a name within one parent. With two rows in the
    // form and three in the data, the third row's ".row.city" has another parent, goes to
    // `unused`, and is erased below because its name is used. A second `city` within a row whose
    // first one has a field goes to `surplus` instead.
    std::set<std::string> used;
    std::set<std::pair<const XFANodeImpl*, std::string>> filled; // by the groups around them
    std::set<std::pair<std::string, std::string>> told;
    forEachValue(*record, {}, [&](XFADataValueImpl& value, const std::string& name) {
        const std::pair place(value.getParent(), name);
        if (!value.formNodes.empty()) {
            used.insert(name);
            if (hasWholeField(value))
                filled.insert(place);
            return;
        }
        // The same text under the same name is listed once, however many rows repeat it. Other
        // texts of that name are joined: "Rome" and "Oslo" become "Rome, Oslo". The size is tested
        // before a text is added, so the list may end up longer than `enough`.
        const CAS::Text text = NewASTextFromXQString(value.getValue());
        if (!told.emplace(name, text.utf8()).second)
            return;
        const auto [entry, isFirst]
            = (filled.contains(place) ? surplus : unused)
                  .try_emplace(name, XFAOwnValue{NewASTextFromXQString(value.getName()), text});
        CAS::Text& values = entry->second.value;
        constexpr std::size_t enough = 1000; // for any list of them
        if (!isFirst && values.utf8().size() < enough)
            values = CAS::Text::fromUTF8(values.utf8() + ", " + text.utf8());
    });
    // Erasing has to come before the merge: the names in `surplus` are in `used` as well and would
    // go with the others. For the same reason no name is in both maps by then, and the merge loses
    // nothing. What a script may read has a use although no field shows it.
    const XFADataReaders readers(*form.getAppModel());
    std::erase_if(unused, [&](const auto& value) {
        return used.contains(value.first) || readers.mayRead(xqString(value.second.field.utf8()));
    });
    // Scripts that name the field mean this.
    if (!readers.mayReadOtherRecords())
        unused.merge(surplus);
    return unused;
}

// What is chosen of a list and none of its items. One that drops down shows its value.
std::vector<xqString> findUnlistedValues(XFANodeImpl& node)
{
    auto* field = castObject<XFAFieldImpl>(&node);
    if (!field || !IsXFAListBox(PeekXFAWidget(node)))
        return {};
    // Where several choices are kept in `exData`, they are looked up one by one; otherwise there
    // is just the raw value of the field. Empty text is no choice and is left out.
    auto* several = castObject<XFAExDataImpl>(PeekXFAValueContent(node));
    std::vector<xqString> values
        = several ? several->getValues() : std::vector{field->getRawValueText()};
    std::erase_if(values, [&](const xqString& value) {
        return value.isEmpty() || !field->lookupDisplayText(value).isEmpty();
    });
    return values;
}

// Texts in fields for numbers, dates and times, what no box, button or item stands for, and what is
// too long.
class UnreadValues {
public:
    void add(XFANodeImpl& node)
    {
        // What can't be read isn't told a second time as too long.
        if (addUnread(node))
            return;
        if (const xqString text = FindTooLongXFAText(node); !text.isEmpty())
            tooLong_.push_back(describe(node, text));
    }

    const std::vector<XFAOwnValue>& numbers() const { return numbers_; }

    // Who imports may still cut a text himself, and is warned.
    void tell(PDDoc document, bool isImport) const
    {
        TellXFAValues(document, numbers_, "$$$/Dialogs/ImportData/UnreadNumbers");
        TellXFAValues(document, fractions_, "$$$/Dialogs/ImportData/Fractions");
        TellXFAValues(document, dates_, "$$$/Dialogs/ImportData/UnreadDates");
        TellXFAValues(document, states_, "$$$/Dialogs/ImportData/UnknownStates");
        TellXFAValues(document, items_, "$$$/Dialogs/ImportData/UnknownItems");
        TellXFAValues(document, tooLong_, "$$$/Dialogs/ImportData/TooLong", isImport);
    }

private:
    bool addUnread(XFANodeImpl& node) // false for any other value
    {
        // The order decides which list a value gets into. Items come first and are read from the
        // field. What follows goes by the bound data, so a field without a data value, or with a
        // blank one, leaves at the test for empty text.
        const std::vector<xqString> unlisted = findUnlistedValues(node);
        for (const xqString& value : unlisted)
            items_.push_back(describe(node, value));
        if (!unlisted.empty())
            return true;
        auto* field = castObject<XFAFieldImpl>(&node);
        auto* data = castObject<XFADataValueImpl>(GetXFABoundData(&node));
        const xqString value = data ? data->getValue().trimBlank() : xqString();
        if (value.isEmpty())
            return false;
        if (isUnknownState(node, value)) {
            states_.push_back(describe(node, value));
            return true;
        }
        if (!field)
            return false;
        const XFANodeImpl* const content = PeekXFAValueContent(node);
        // True where a number is expected and the text is none, not where it is one.
        const bool isNumber = IsXFANumeric(content) && !IsXFANumber(*content, value);
        // A proper number may still lose its decimals. The second test, with 0.5, leaves out
        // fields that keep some of them: one with two places isn't told for 12.755, but one with
        // none is for 12.75. Calculated fields are left out here.
        if (IsXFANumeric(content) && !isNumber && !IsXFACalculated(node)
            && LosesXFADecimals(*field, value) && LosesXFADecimals(*field, "0.5"_xq)) {
            fractions_.push_back(describe(node, value));
            return true;
        }
        // For dates and times the raw value of the field is tested, not the text of the data. One
        // that is empty or has the stored form needs no warning.
        const xqString raw = HoldsXFADateOrTime(*field) ? field->getRawValueText() : xqString();
        if (!isNumber && (raw.isEmpty() || IsXFAStoredDate(*field, raw)))
            return false;
        // A text that an `integer` refuses may still be a number, such as 12.5. It is told with
        // the fractions, while "twelve" goes to the words.
        const bool isFraction
            = content->getTag() == XFATag::integer && std::isfinite(ParseEngineNumber(value, true));
        (!isNumber ? dates_ : isFraction ? fractions_ : numbers_).push_back(describe(node, value));
        return true;
    }

    std::vector<XFAOwnValue> numbers_, fractions_, dates_, states_, items_, tooLong_;
};

// Somebody has filled it in, or emptied it: it holds something else than the template begins with.
// A box that is off was so before, whatever stands for that. The number of a row is the form's own.
bool isAnswered(XFANodeImpl& node)
{
    auto* const design = castObject<XFAProtoableNodeImpl>(&node);
    XFANodeImpl* const proto = design ? design->getProto() : nullptr;
    // Where the template and the form both close the field, a difference isn't what a person has
    // entered. A field that is open in one of them still counts.
    if (proto && GetXFAEffectiveAccess(*proto) != XFAAccess::open
        && GetXFAEffectiveAccess(node) != XFAAccess::open)
        return false;
    const auto isOff = [](XFANodeImpl* each) {
        auto* const field = castObject<XFAFieldImpl>(each);
        return field && GetXFATag(PeekXFAWidget(*field)) == XFATag::checkButton && !field->isOn();
    };
    // An emptied field counts as answered: the template has "5" and the field now has nothing. Two
    // boxes that are both off may hold "" and "0", which differ as texts but not in meaning.
    // Without a node of the template, anything but empty text is an answer.
    return proto
        ? GetXFARawValueText(*proto) != GetXFARawValueText(node) && !(isOff(proto) && isOff(&node))
        : !GetXFARawValueText(node).isEmpty();
}

// Forms keep values of their own in fields that nobody ever sees.
bool isForPeople(XFANodeImpl& node)
{
    const auto isShown
        = [](XFANodeImpl& each) { return GetXFAEffectivePresence(each) == XFAPresence::visible; };
    auto* const design = castObject<XFAProtoableNodeImpl>(&node);
    XFANodeImpl* const proto = design ? design->getProto() : nullptr;
    // The template is asked as well, so a field that is visible there but hidden in the form at
    // the moment still counts as one for people.
    return isShown(node) || (proto && isShown(*proto));
}

UnreadValues findUnread(XFAFormModelImpl& form)
{
    const XFAFormNodes nodes(form);
    UnreadValues unread;
    for (const XFANode& field : nodes.getFields())
        unread.add(*field);
    return unread;
}

}

// The limit is `maxChars` where that is above 0, and otherwise what CountXFACells gives; 0 stands
// for no limit. With a limit of 5, "Berlin" has 6 characters and is returned, while "Paris" gives
// empty text, which means that it fits. Blanks around the text don't count.
xqString FindTooLongXFAText(XFANodeImpl& field)
{
    auto* const text = castObject<XFATextImpl>(PeekXFAValueContent(field));
    const int most = text ? text->getInteger(XFATag::maxChars) : 0,
              longest = most > 0 || !text ? most : CountXFACells(field);
    const xqString value = longest > 0 ? text->getValue().trimBlank() : xqString();
    return std::cmp_greater(value.countCodePoints(), longest) ? value : xqString();
}

// What the template says in a field that is closed both there and in the form, and that isn't
// calculated. Empty text means that the field isn't fixed or that the template has nothing in it;
// callers pass over both.
xqString GetXFAFixedValue(XFANodeImpl& field)
{
    auto* const design = castObject<XFAProtoableNodeImpl>(&field);
    XFANodeImpl* const proto = design ? design->getProto() : nullptr;
    const bool isFixed = proto && GetXFAEffectiveAccess(*proto) != XFAAccess::open
        && GetXFAEffectiveAccess(field) != XFAAccess::open && !IsXFACalculated(field);
    return isFixed ? GetXFARawValueText(*proto) : xqString();
}

std::vector<XFAOwnValue> FindUnusedXFAValues(PDDoc document)
{
    std::vector<XFAOwnValue> unused;
    if (XFAFormModelImpl* const form = formOf(document))
        for (const auto& [name, value] : findUnusedValues(*form))
            unused.push_back(value);
    return unused;
}

// Takes out the row numbers, so that the fields of one column share a name: "a[0].b[12]" becomes
// "a.b". At the first bracket `open` is 2 and the closing one stands at 3, so 3 characters go from
// place 1. When no bracket is left, npos + 1 is 0 and ends the loop.
std::string NameInAllXFARows(std::string expression)
{
    while (const auto open = expression.find('[') + 1)
        expression.erase(open - 1, expression.find(']', open) + 2 - open);
    return expression;
}

// Sorts the fields while the form still has its old values. Calculated ones go to `results_`, and
// to `corrections_` if somebody has overridden them. Those without data and outside of rows go to
// `unbound_`, to be put back. Of the others, the answered ones go to `filled_`, to be searched for
// later. These branches exclude each other, so that no entry is told both as lost and as kept.
XFAImportReport::XFAImportReport(PDDoc document)
    : document_(document)
{
    XFAFormModelImpl* form = formOf(document);
    if (!form)
        return;
    const XFAFormNodes nodes(*form);
    for (const XFANode& field : nodes.getFields()) {
        const xqString value = GetXFARawValueText(*field);
        const XFAOwnValue own{
            NewASTextFromXQString(field->getSOMExpression(form)), NewASTextFromXQString(value)};
        // The present value is noted, not the template's, so that findOtherFixed can pass over a
        // difference that was there before the import.
        if (!GetXFAFixedValue(*field).isEmpty())
            fixed_.emplace(own.field.utf8(), value);
        if (IsXFACalculated(*field)) {
            results_.emplace(own.field.utf8(), value);
            if (!value.isEmpty() && IsXFAResultOverridden(*field))
                corrections_.emplace(own.field.utf8(), value);
        } else if (!HasXFAFieldData(*field) && !IsInXFARow(*field)) {
            // Values that nobody has entered are noted too, since keepUnbound puts them back as
            // well. The flag keeps findKept from telling of them.
            if (!value.isEmpty())
                unbound_.push_back({own, isAnswered(*field) && isForPeople(*field)});
        } else if (!castObject<XFAExclGroupImpl>(field->getParent()) // of a button, its group tells
            && isAnswered(*field))
            filled_.push_back({own, describe(*field, value), NameInAllXFARows(own.field.utf8()),
                HasXFAFieldData(*field)});
    }
    for (const auto& [name, value] : findUnusedValues(*form))
        unusedNames_.insert(name);
}

// Belongs after the import, which has nothing for these fields. One that is bound to data by now,
// or is filled already, keeps what it has.
void XFAImportReport::keepUnbound() const
{
    XFAFormModelImpl* form = unbound_.empty() ? nullptr : formOf(document_);
    if (!form)
        return;
    const XFAFormNodes nodes(*form);
    for (const auto& [before, isEntry] : unbound_)
        if (const XFANode field = nodes.find(before.field.utf8());
            field && !HasXFAFieldData(*field) && IsXFAFieldUnfilled(*field))
            SetXFARawValue(*field, xqString(before.value.utf8()));
}

std::vector<XFAOwnValue> XFAImportReport::findKept(XFAFormModelImpl& form) const
{
    std::vector<XFAOwnValue> kept;
    const XFAFormNodes nodes(form);
    // An entry is told as kept while its field still holds just the old value. For a button within
    // a group, the group tells.
    for (const auto& [before, isEntry] : unbound_)
        if (const XFANode field = isEntry ? nodes.find(before.field.utf8()) : nullptr; field
            && !castObject<XFAExclGroupImpl>(field->getParent())
            && GetXFARawValueText(*field) == xqString(before.value.utf8()))
            kept.push_back(describe(*field, xqString(before.value.utf8())));
    return kept;
}

void XFAImportReport::readShownValues()
{
    XFAFormModelImpl* form = formOf(document_);
    if (!form)
        return;
    // formOf has found a form, so there is a context. The reference holds it during the
    // recalculation below, and its flag stays set until this method is left.
    const xqRef context{FindDocumentContext(document_)};
    const Scoped importing(context->loading().isImporting, true);
    const XFAShownValues values = ReadXFAShownValues(*form);
    uncertain_ = values.listUncertain();
    const XFASetByChoices choices = context->loading().followReplacedData();
    if (!choices.isEmpty() || !values.read.empty())
        context->events().recalculate(); // what its tests say is of the data
    // The fields are listed last and from the form that is there now, so that `prices_` has the
    // nodes which findOtherFixed will meet.
    if (XFAFormModelImpl* const followed = formOf(document_))
        prices_ = ListXFAFieldsForEntries(*followed);
    oldPrices_ = choices.kept;
}

void TellOfRecalculatedXFAValues(
    PDDoc document, const std::vector<XFAReplacedValues::Value>& replaced)
{
    std::vector<XFAOwnValue> values;
    for (const auto& [field, text] : replaced)
        values.push_back(describe(*field, text));
    TellXFAValues(document, values, "$$$/Dialogs/ImportData/Recalculated");
}

void TellOfUnreadXFAValues(PDDoc document)
{
    if (XFAFormModelImpl* form = formOf(document))
        findUnread(*form).tell(document, false);
}

std::vector<XFAOwnValue> FindWordsForXFANumbers(PDDoc document)
{
    XFAFormModelImpl* form = formOf(document);
    return form ? findUnread(*form).numbers() : std::vector<XFAOwnValue>();
}

std::vector<XFAOwnValue> XFAImportReport::findReplaced(XFAFormModelImpl& form,
    const std::unordered_set<const XFANodeImpl*>& given, bool isEmptying) const
{
    // `missing` is how often a value stood in a column before, less how often it stands there now;
    // above 0 it is gone. Take rows "A" and "B", and data that give a single row "B": "A" is
    // missing once, "B" not at all.
    const XFAFormNodes nodes(form);
    // What stands in another row now is not lost. Then that of the other row may be.
    std::map<std::pair<std::string, std::string>, int> missing;
    std::map<std::string, int> moved;
    for (const FilledField& before : filled_)
        ++missing[{before.nameInAllRows, before.value.value.utf8()}];
    for (const XFANode& field : nodes.getFields())
        --missing[{NameInAllXFARows(std::string(field->getSOMExpression(&form).view())),
            std::string(GetXFARawValueText(*field).view())}];

    std::set<std::size_t> lost;
    // The first pass takes fields that have lost their value without new data. The second row held
    // "B", which isn't missing, so it has moved. The second pass takes the remaining fields, as
    // long as something has moved in their column: "A" was overwritten by the "B" that came up,
    // and is lost. Where nothing has moved, new data in place of an entry are just what was
    // imported, and aren't told.
    for (const bool isGiven : {false, true})
        for (std::size_t i = 0; i < filled_.size(); ++i) {
            const auto& [before, shown, name, isInData] = filled_[i];
            const XFANode field = nodes.find(before.field.utf8());
            const bool isKept = field ? given.contains(field.get())
                    || GetXFARawValueText(*field) == xqString(before.value.utf8())
                                      : before.value.isEmpty();
            if (isKept != isGiven || (isGiven && moved[name] <= 0))
                continue;
            // A missing copy is charged to one entry. If two fields held "5" and both have lost
            // it, while one "5" stands in another row now, the first is lost and the second has
            // moved.
            const bool isLost = missing[{name, before.value.utf8()}]-- > 0;
            // Data that empty the form are expected to take what was bound to data. An entry in a
            // row without data is told even then.
            if (isLost && !(isEmptying && isInData))
                lost.insert(i);
            moved[name] += isGiven ? -isLost : !isLost;
        }
    // The set is sorted, so the entries are told in the order in which they were noted, although
    // two passes have found them.
    std::vector<XFAOwnValue> replaced;
    for (const std::size_t i : lost)
        replaced.push_back(filled_[i].shown);
    return replaced;
}

std::vector<XFAOwnValue> XFAImportReport::findOtherFixed(XFAFormModelImpl& form) const
{
    std::vector<XFAOwnValue> others;
    const XFAFormNodes nodes(form);
    for (const XFANode& field : nodes.getFields()) {
        // A fixed field is told when its value is neither the template's nor the one from before
        // the import. With "A" in the template and "B" both before and after, it stays out. So do
        // the fields in `prices_`, which readShownValues fills.
        const xqString fixed = GetXFAFixedValue(*field), value = GetXFARawValueText(*field);
        if (fixed.isEmpty() || prices_.contains(field.get())
            || IsSameXFAValue(*field, fixed, value))
            continue;
        const auto before = fixed_.find(std::string(field->getSOMExpression(&form).view()));
        if (before == fixed_.end() || before->second != value)
            others.push_back(describe(*field, value));
    }
    return others;
}

// Old prices count as well, while their node belongs to the present form; a node of a former model
// says nothing about it.
bool XFAImportReport::hasOtherFixed() const
{
    XFAFormModelImpl* const form = formOf(document_);
    return form
        && (!findOtherFixed(*form).empty()
            || std::ranges::any_of(oldPrices_, [form](const XFANode& price) {
                   return price->getModel() == form && !GetXFAFixedValue(*price).isEmpty();
               }));
}

// Viewers without scripts send the totals of the empty form.
std::unordered_set<const XFANodeImpl*> XFAImportReport::findOtherTotals() const
{
    std::unordered_set<const XFANodeImpl*> others;
    XFAFormModelImpl* const form = formOf(document_);
    for (const auto& value : replaced_.getAll()) {
        if (!form || value.field->getModel() != form || !value.isLost())
            continue;
        // A value that was there before the import is an old result: with "0" in the empty form
        // and "0" in the data, nothing is told when the form now calculates 50. A field that had
        // no result before counts as another.
        const auto before = results_.find(std::string(value.field->getSOMExpression(form).view()));
        if (before == results_.end() || !IsSameXFAValue(*value.field, before->second, value.text))
            others.insert(value.field.get());
    }
    return others;
}

// Texts and dates may say when the form was filled in.
std::vector<XFAReplacedValues::Value> XFAImportReport::findTotalsOfOtherVersion() const
{
    std::vector<XFAReplacedValues::Value> totals = replaced_.getAll();
    const std::unordered_set<const XFANodeImpl*> others = findOtherTotals();
    std::unordered_set<const XFANodeImpl*> correctable;
    // What getValues returns is told by tell itself, and would be listed twice if it stayed here.
    for (const auto& value : replaced_.getValues())
        correctable.insert(value.field.get());
    const auto isNumber = [](std::string_view text) { // "91,58" too, as data from outside have it
        return readNumericText(text)
            || (std::ranges::count(text, ',') == 1 && readNumericText(amountIn(text, ',')));
    };
    std::erase_if(totals, [&](const XFAReplacedValues::Value& total) {
        if (!others.contains(total.field.get())) // or one of a form that was open for a moment
            return true;
        // An amount whose field is empty now is still told, since it is gone. Where words stand
        // now, it isn't taken for a total.
        const xqString now = GetXFARawValueText(*total.field);
        return correctable.contains(total.field.get()) || !isForPeople(*total.field)
            || !isNumber(total.text.view()) || !(now.isEmpty() || readNumericText(now.view()));
    });
    return totals;
}

// The day of an application, say, which the form takes for today's.
std::vector<XFAReplacedValues::Value> XFAImportReport::findMovedDays() const
{
    std::vector<XFAReplacedValues::Value> days = replaced_.getAll();
    const std::unordered_set<const XFANodeImpl*> others = findOtherTotals();
    const auto isCorrectable = [&](const XFANode& field) { // then it is told anyway
        return std::ranges::any_of(
            replaced_.getValues(), [&](const auto& value) { return value.field == field; });
    };
    // A field that is empty now is left out: its calculation has put no other day in place of the
    // old one.
    std::erase_if(days, [&](const XFAReplacedValues::Value& day) {
        return !others.contains(day.field.get()) || isCorrectable(day.field)
            || !isForPeople(*day.field)
            || GetXFATag(PeekXFAValueContent(*day.field)) != XFATag::date
            || GetXFARawValueText(*day.field).isEmpty();
    });
    return days;
}

void XFAImportReport::tell() const
{
    XFAFormModelImpl* form = formOf(document_);
    if (!form)
        return;
    UnreadValues unread;
    const XFAFormNodes nodes(*form);
    std::unordered_set<const XFANodeImpl*> given;
    bool isFilled = false;
    for (const XFANode& field : nodes.getFields()) {
        unread.add(*field);
        // A field is given when its bound data aren't blank and hasFilled doesn't name them. For
        // findReplaced an entry there was replaced by the data, not lost.
        auto* const data = GetXFABoundData(field.get());
        auto* const value = castObject<XFADataValueImpl>(data); // a list may have a group of them
        if (!data || form->merge().hasFilled(*data)
            || (value ? value->getValue() : GetXFARawValueText(*field)).trimBlank().isEmpty())
            continue;
        isFilled |= !IsXFACalculated(*field) && !IsXFAFieldUnfilled(*field);
        given.insert(field.get());
    }
    XFANodeImpl* const record = recordOf(*form);
    // Data empty the form when no given field is an entry and nothing in them lacks a field. The
    // loss of bound entries is then expected, and neither old corrections nor fixed values are
    // brought up.
    const bool isEmptying = !isFilled && !(record && hasUnusedValue(*record));
    const std::vector<XFAOwnValue> replaced = findReplaced(*form, given, isEmptying);
    std::vector<XFAReplacedValues::Value> recalculated = replaced_.getValues();
    // Nodes of a former model have to go first, as the expressions below are asked for within the
    // present form.
    std::erase_if(recalculated, [&](const auto& value) { return value.field->getModel() != form; });
    // Where the data have nothing for a corrected amount, the old correction is shown: with 12.75
    // typed by hand, no text in the data and 10 calculated now, the list says 12.75. The texts are
    // completed before isLost is asked. Totals and days are added after that, because
    // findOtherTotals has asked it for them.
    for (auto& [field, text] : recalculated)
        if (text.isEmpty() && !isEmptying)
            if (const auto before
                = corrections_.find(std::string(field->getSOMExpression(form).view()));
                before != corrections_.end())
                text = before->second;
    std::erase_if(recalculated, [&](const auto& value) { return !value.isLost(); });
    std::ranges::copy(findTotalsOfOtherVersion(), std::back_inserter(recalculated));
    std::ranges::copy(findMovedDays(), std::back_inserter(recalculated));
    TellOfRecalculatedXFAValues(document_, recalculated);
    TellXFAValues(document_, uncertain_, "$$$/Dialogs/ImportData/ReadTwoWays");
    if (!isEmptying)
        TellXFAValues(document_, findOtherFixed(*form), "$$$/Dialogs/ImportData/OtherFixed");
    std::vector<XFAOwnValue> oldPrices;
    for (const XFANode& price : oldPrices_)
        if (price->getModel() == form)
            oldPrices.push_back(describe(*price, GetXFARawValueText(*price)));
    TellXFAValues(document_, oldPrices, "$$$/Dialogs/ImportData/OldPrices");
    unread.tell(document_, true);
    TellXFAValues(document_, replaced, "$$$/Dialogs/ImportData/Emptied");
    TellXFAValues(document_, findKept(*form), "$$$/Dialogs/ImportData/Kept");
    TellXFAValues(document_, findUnused(), "$$$/Dialogs/ImportData/Unused");
}

// True when the import has brought elements that have no field and whose names weren't unused
// before. Attributes are told in the list of findUnused but don't count here; the mark in the name
// tells them apart.
bool XFAImportReport::hasOtherElements() const
{
    XFAFormModelImpl* const form = formOf(document_);
    return form && std::ranges::any_of(findUnusedValues(*form), [&](const auto& value) {
        return !unusedNames_.contains(value.first)
            && value.first.find(attributeMark) == std::string::npos;
    });
}

std::vector<XFAOwnValue> XFAImportReport::findUnused() const
{
    std::vector<XFAOwnValue> unused;
    if (XFAFormModelImpl* const form = formOf(document_))
        for (const auto& [name, value] : findUnusedValues(*form))
            if (!unusedNames_.contains(name))
                unused.push_back(value);
    return unused;
}
