#include "forms/document/formdata/import/misfits.h"

#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/shown_numbers.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/support/accessibility.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/name_notes.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/direction_marks.h"
#include "pellumo/api/numeric_text.h"

#include <cmath>
#include <unordered_set>

namespace {

CAS::Text amountOf(CPDField& field, const FormString& text)
{
    if (XFAFieldImpl* const own = AsXFAField(field.getXFANode(true)))
        return NewASTextFromXQString(ReadXFATypedAmount(*own, XQStringFromFormString(text)));
    return ValueForScripts(field, text).toText();
}

// Other programs may have rounded it, or written it in another way.
bool isSameTotal(CPDField& field, const FormString& given, const FormString& present)
{
    const auto first = readNumericText(amountOf(field, given).utf8()),
               second = readNumericText(amountOf(field, present).utf8());
    return first && second ? std::abs(*first - *second) <= 1e-9 * std::abs(*first)
                           : given.compareChars(present) == 0;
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

void addSentence(CAS::Text& message, const CAS::Text& sentence)
{
    if (!message.isEmpty() && !sentence.isEmpty())
        message.append(CAS::Text::fromUTF8(" "));
    message.append(sentence);
}

}

void ImportMisfits::addRefused(CPDField& field, const FormString& value)
{
    refused_.push_back({field.getFullName().toText(), HidePassword(field, value.toText())});
}

void ImportMisfits::addUncertain(CPDField& field, const FormString& value)
{
    uncertain_.push_back({field.getFullName().toText(), value.toText()});
}

void ImportMisfits::noteKept(PDDoc document, const std::vector<FormString>& givenNames)
{
    CPDFieldTree* const fields = GetAllFields(document, true);
    std::unordered_set<const CPDField*> given;
    for (const FormString& name : givenNames)
        given.insert(FindFieldByName(fields, name));
    fields->forEachField(true, [&](CPDField* field) {
        const Atom type = field->getType();
        const CosObj value = GetInheritedEntry(field->getDict(), "V"_atom);
        const XFANode node = field->getXFANode(true);
        const bool isCalculated
            = HasCalculation(field->getDict()) || (node && node->peekElement(XFATag::calculate));
        const bool isEntered = type != "Button"_atom && type != "Sig"_atom && !IsBlankValue(value)
            && !(field->getFlags() & flagReadOnly) && !isCalculated
            && MakeValueString(value, FormString::pdfText)
                != MakeValueString(
                    GetInheritedEntry(field->getDict(), "DV"_atom), FormString::pdfText);
        if (isEntered && !given.contains(field))
            kept_.push_back({field->getFullName().toText(),
                HidePassword(*field, field->getValueKey(FormString::utf16).toText())});
        return true;
    });
}

void ImportMisfits::addGiven(CPDField& field, const FormString& value)
{
    if (field.getType() == "Tx"_atom && !value.isEmpty() && !HasXFAForm(field.getDocument())
        && HasCalculation(field.getDict()))
        addTotal(field, value);
}

void ImportMisfits::addTotal(CPDField& field, const FormString& value)
{
    totals_.push_back({field.getDocument(), field.getFullName(), value});
}

std::vector<XFAOwnValue> ImportMisfits::listRecalculated() const
{
    std::vector<XFAOwnValue> list;
    for (const auto& [document, name, value] : totals_)
        if (CPDField* field = FindFieldByName(GetAllFields(document, true), name);
            field && !isSameTotal(*field, value, field->getValueKey(FormString::utf16)))
            list.push_back({name.toText(), HidePassword(*field, value.toText())});
    return list;
}

void ImportMisfits::tell(ViewDoc view, ImportedBy by) const
{
    const bool isByPerson = by == ImportedBy::person;
    const auto show = [&](const CAS::Text& message, CAVAlert::Icon icon) {
        if (!message.isEmpty())
            CAVAlert{view}.run(icon, AlertRecord::ok, message.handle());
    };
    show(sentenceOf(listRecalculated(), "$$$/Dialogs/ImportData/Recalculated"), CAVAlert::note);
    if (isByPerson)
        show(sentenceOf(uncertain_, "$$$/Dialogs/ImportData/Uncertain"), CAVAlert::note);
    CAS::Text message = isByPerson ? describeLeftOut() : describeRefused();
    const auto icon = message.isEmpty() ? CAVAlert::note : CAVAlert::warning;
    if (isByPerson)
        addSentence(message, sentenceOf(kept_, "$$$/Dialogs/ImportData/Kept"));
    show(message, icon);
}

CAS::Text ImportMisfits::describeLeftOut() const
{
    CAS::Text message = describeLost();
    addSentence(message, describeRefused());
    return message;
}

CAS::Text ImportMisfits::describeLost() const
{
    if (lost_.empty())
        return {};
    CAS::Text message = MakeUIStringText(IDS_IMPTXT_SOMEDATANOTIMPORTED);
    CAS::Text names = MakeUIStringTextByKey("$$$/Dialogs/ImportData/LeftOut");
    constexpr std::size_t mostNamed = 10;
    names.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(lost_.size(), mostNamed,
            [&](std::size_t i) { return escapeDirectionMarks(lost_[i].utf8()); })));
    message.append(CAS::Text::fromUTF8(" "));
    message.append(names);
    return message;
}

CAS::Text ImportMisfits::describeRefused() const
{
    return sentenceOf(refused_, "$$$/Dialogs/ImportData/Refused");
}
