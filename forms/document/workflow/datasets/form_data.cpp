/*
 * Decides which fields of a form count as data, and reads their names and texts alike for PDF
 * fields and XFA nodes. CollectDataObjects picks the fields, GetDataName and GetDataText describe
 * one, and CollectDataValues joins both into a map. HasFilledFields and IsLockedAnswer visit the
 * document's fields themselves, with IsForPeople and mayHoldAnswer to tell which of them can hold
 * an answer.
 */
#include "forms/document/workflow/datasets/form_data.h"

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/workflow/data_sets.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"

#include <set>

namespace {

using Kind = FieldAdaptor::Kind;

bool holdsData(const FieldAdaptor& field)
{
    switch (field.getKind()) {
    case Kind::pushButton:
    case Kind::signature:
    case Kind::password:
    case Kind::image:
    case Kind::picture:
        return false;
    default:
        return field.isExported();
    }
}

bool isRichText(CPDField& field)
{
    return field.getType() == "Tx"_atom && field.getFlags() & flagRichText;
}

// An empty text means that there is no value, and nullopt that the value is of a kind that can't
// be read as text, such as a dictionary.
std::optional<CAS::Text> textOfValue(CPDField& field)
{
    const Atom type = field.getType();
    if (type == "CheckBox"_atom || type == "RadioButton"_atom)
        return ReadableState(field.getValueKey(FormString::utf16)).toText();
    CosObj value = isRichText(field) ? Cos.getDictEntry(field.getDict(), "V"_atom)
                                     : field.getEntry("V"_atom);
    // Some programs write the one choice of a dropdown as a list.
    if (type == "ComboBox"_atom && IsArray(value) && Cos.getArrayLength(value) == 1)
        value = Cos.getArrayItem(value, 0);
    switch (Cos.getObjectType(value)) {
    case CosKind::null:
        return CAS::Text{};
    case CosKind::integer: // as some programs store amounts
    case CosKind::fixed:
    case CosKind::name:
    case CosKind::string:
    case CosKind::stream: {
        const CAS::Text text = FormString::fromCosObj(value).toText();
        return type == "ComboBox"_atom
            ? GetValueOfItem(static_cast<CChoiceBasedField&>(field), text)
            : text;
    }
    case CosKind::array: {
        // Choices are escaped before they are joined, so that a comma within one isn't taken for a
        // separator. Red and blue give red,blue.
        std::string list;
        for (std::int32_t i = 0; i < Cos.getArrayLength(value); ++i)
            list += (i ? "," : "")
                + EscapeChoice(CAS::Text::fromCosObject(Cos.getArrayItem(value, i)).utf8());
        return CAS::Text::fromUTF8(list);
    }
    default:
        return std::nullopt;
    }
}

CAS::Text textOfXFAValue(const FieldAdaptor& adaptor)
{
    const xqString raw = GetXFARawValueText(*adaptor.getXFANode());
    if (raw.isEmpty())
        return {};
    XFAFieldImpl* field = AsXFAField(adaptor.getXFANode());
    const Kind kind = adaptor.getKind();
    if (kind == Kind::comboBox && field)
        if (const xqString shown = field->lookupDisplayText(raw); !shown.isEmpty())
            return NewASTextFromXQString(shown);
    if (kind != Kind::listBox)
        return NewASTextFromXQString(raw);
    // The raw text has a line for each choice. Escaping comes first, as it would otherwise treat
    // the separating commas like those within choices.
    std::string list = EscapeChoice(std::string{raw.view()});
    std::ranges::replace(list, '\n', ',');
    return CAS::Text::fromUTF8(list);
}

// Doesn't ask whether the field is read-only: IsForPeople adds that, while IsLockedAnswer has to
// find filled fields that are locked.
bool mayHoldAnswer(PDDoc document, const FieldAdaptor& field)
{
    const Kind kind = field.getKind();
    return kind != Kind::pushButton && kind != Kind::signature && kind != Kind::barcode
        && field.isVisible(document) && !field.isCalculated();
}

}

bool IsForPeople(PDDoc document, const FieldAdaptor& field)
{
    return !field.isReadOnly() && mayHoldAnswer(document, field);
}

std::vector<FieldAdaptor> CollectDataObjects(PDDoc document)
{
    std::vector<FieldAdaptor> fields;
    std::set<XFANodeImpl*> groups;
    VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (!holdsData(field))
            return true;
        // XFA radio buttons are nodes of their own, so their group stands in for them, once and at
        // the place of the first: three buttons give one entry. Those of PDF fields are taken as
        // they are.
        if (!field.getXFANode() || field.getKind() != Kind::radioButton)
            fields.push_back(field);
        else if (XFANodeImpl* group = field.getXFANode()->getParent(); groups.insert(group).second)
            fields.emplace_back(XFANode{group});
        return true;
    });
    return fields;
}

CAS::Text GetDataName(const FieldAdaptor& field)
{
    // Turns xfa[0].form[0].order[0].price[0] into order[0].price[0]. A name without this start
    // stays whole.
    constexpr std::string_view formRoot = "xfa[0].form[0].";
    const std::string name = field.getName().toText().utf8();
    return CAS::Text::fromUTF8(
        std::string_view{name}.substr(name.starts_with(formRoot) ? formRoot.size() : 0));
}

std::set<CAS::Text, TextOrder> CollectDataNames(PDDoc document)
{
    std::set<CAS::Text, TextOrder> names;
    for (const FieldAdaptor& field : CollectDataObjects(document))
        names.insert(GetDataName(field));
    return names;
}

std::optional<CAS::Text> GetDataText(const FieldAdaptor& field)
{
    return field.getPDField() ? textOfValue(*field.getPDField()) : textOfXFAValue(field);
}

DataValues CollectDataValues(PDDoc document)
{
    DataValues values;
    // Of fields that share a name, the last one visited wins. Those without readable text are left
    // out.
    for (const FieldAdaptor& field : CollectDataObjects(document))
        if (std::optional<CAS::Text> text = GetDataText(field))
            values.insert_or_assign(GetDataName(field), DataValue{std::move(*text), field});
    return values;
}

bool HasFilledFields(PDDoc document, PDDoc sent)
{
    // Without a sent form the map is empty, so no field counts as unchanged.
    const DataValues ofSent = sent ? CollectDataValues(sent) : DataValues{};
    const auto isAsSent = [&](const FieldAdaptor& field) {
        const auto begun = ofSent.find(GetDataName(field));
        const std::optional<CAS::Text> own = GetDataText(field);
        return begun != ofSent.end() && own && own->compare(begun->second.text) == 0;
    };
    bool hasTextFields = false, hasChoices = false;
    // The visit ends as soon as the function returns false, here at the first entry that is more
    // than a choice without a default; hence the negation. Such choices are merely remembered. If
    // a text field is still empty, they count only when there is a sent form to compare with.
    const bool hasEntries = !VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        if (!IsForPeople(document, field))
            return true;
        hasTextFields = hasTextFields || field.getKind() == Kind::text;
        if (!field.isFilled() || isAsSent(field))
            return true;
        const bool isChoice = field.getPDField() && IsChoiceWithoutDefault(*field.getPDField());
        hasChoices = hasChoices || isChoice;
        return isChoice;
    });
    // Who answers mostly writes something, too.
    return hasEntries || (hasChoices && (sent || !hasTextFields));
}

bool IsLockedAnswer(PDDoc document)
{
    // May be incomplete if the visit stops early, but then the form isn't locked and this no
    // longer matters.
    bool isFilled = false;
    const bool isLocked = VisitDocumentFields(document, [&](const FieldAdaptor& field) {
        isFilled |= mayHoldAnswer(document, field) && field.isFilled();
        // IsForPeople is false for signature fields, so they need their own test. One of them,
        // signed or not, keeps the form from counting as locked.
        return !IsForPeople(document, field) && field.getKind() != Kind::signature;
    });
    return isLocked && isFilled;
}
