/*
 * Takes down what people have entered into a form and later tells them which of these values
 * something else has replaced. The constructor of EntriesBefore reads the entries through
 * VisitEntries and ReadEntry; tellOfReplaced finds the fields again by their full names, compares
 * the texts and hands the differences to TellXFAValues. Forms with a document context are read
 * from the XFA form model, others from the PDF field tree, and visitFields hides that difference
 * from its callers.
 */
#include "forms/document/xfa_form/entries.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/told_value.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/typed_values.h"
#include "forms/xfa/template/queries/known_name.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/same_entry.h"

#include <map>
#include <unordered_map>

namespace {

// An import tells itself what it has emptied.
struct Message {
    const char* key;
    bool tellsEmptied;
};
const std::map<ReplacedBy, Message> messages{
    {ReplacedBy::data, {"$$$/Dialogs/ImportData/Replaced", false}},
    {ReplacedBy::answer, {"$$$/Dialogs/ImportData/AnswerReplaced", true}},
    {ReplacedBy::scriptsAfterSending, {"$$$/Dialogs/Submit/EntriesChangedAfter", true}},
};

void visitFields(PDDoc document, const std::function<void(const FieldAdaptor&)>& visit)
{
    if (const piDocumentContext* const form = FindDocumentContext(document)) {
        const XFANode model = form->getFormModel();
        if (!model)
            return;
        const XFAFormNodes nodes(*model);
        // The members of an exclGroup are passed over, so that one choice is not told again for
        // each of its buttons.
        for (const XFANode& field : nodes.getFields())
            if (GetXFATag(field->getParent()) != XFATag::exclGroup)
                visit(FieldAdaptor{field});
        return;
    }
    CPDFieldTree* const fields = GetAllFields(document, true);
    if (!fields)
        return;
    const DamageHeldBack damage{*fields}; // which is told to whoever fills it in
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        visit(field);
        return true;
    });
}

}

XFAOwnValue ReadEntry(const FieldAdaptor& field)
{
    if (CPDField* const own = field.getPDField())
        return {own->getFullName().toText(), GetToldValue(*own)};
    const XFANode node = field.getXFANode();
    const xqString value = GetXFARawValueText(*node);
    // A password becomes one asterisk for each code point: "abc" is told as "***".
    return {NewASTextFromXQString(GetXFAKnownName(node)),
        NewASTextFromXQString(field.getKind() == FieldAdaptor::Kind::password
                ? xqString(std::string(value.countCodePoints(), '*'))
                : TellXFAValue(*node, value))};
}

void VisitEntries(PDDoc document, const std::function<void(const FieldAdaptor&)>& visit)
{
    visitFields(document, [&](const FieldAdaptor& field) {
        if (field.isFilled() && !field.isCalculated() && !field.isReadOnly()
            && field.getKind() != FieldAdaptor::Kind::signature && field.isVisible(document))
            visit(field);
    });
}

bool IsSameFieldText(std::string_view one, std::string_view other, char decimalSign)
{
    // Nothing is compared as "0", so "" and "0" are the same here.
    const auto withNothing = [](std::string_view text) { return text.empty() ? "0" : text; };
    return isSameEntry(withNothing(one), withNothing(other), decimalSign) || isSameText(one, other);
}

EntriesBefore::EntriesBefore(PDDoc document)
    : document_{document}
{
    VisitEntries(document, [&](const FieldAdaptor& field) {
        entries_.push_back({std::u16string{field.getName().units()}, ReadEntry(field)});
    });
}

void EntriesBefore::tellOfReplaced(ReplacedBy by) const
{
    const auto& [message, tellsEmptied] = messages.at(by);
    // Each ReplacedBy needs its row in `messages`, as at() throws for a missing one.
    if (entries_.empty() || !PeluView.findViewDoc(document_))
        return;
    // Every old name starts out with an empty text, so a field that has gone since then counts as
    // emptied.
    std::unordered_map<std::u16string, std::string> present;
    for (const Entry& entry : entries_)
        present.emplace(entry.name, "");
    // Not VisitEntries, which would leave out fields that are now empty, hidden or read-only.
    visitFields(document_, [&](const FieldAdaptor& field) {
        if (const auto found = present.find(std::u16string{field.getName().units()});
            found != present.end())
            found->second = ReadEntry(field).value.utf8();
    });
    std::vector<XFAOwnValue> replaced;
    for (const Entry& entry : entries_) {
        const std::string was = entry.shown.value.utf8(), &now = present[entry.name];
        // An empty field is decided by tellsEmptied alone, before the comparison, which would take
        // "0" and nothing for the same. From "12" to "15" the text becomes "12, now 15", and for
        // an emptied field "12, now empty".
        if (now.empty() ? tellsEmptied : !IsSameFieldText(was, now))
            replaced.push_back({entry.shown.field,
                CAS::Text::fromUTF8(was + ", now " + (now.empty() ? "empty" : now))});
    }
    TellXFAValues(document_, replaced, message);
}
