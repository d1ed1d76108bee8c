/*
 * Reads, writes and resets the values and defaults of form fields. A commit ends up in
 * CPDField::setValue, which compares the value with the present entry, asks listeners, stores it
 * through StoreFieldValue, tells listeners again and runs calculations. A default goes to
 * StoreFieldValue directly, so no listener can refuse it. Text for reading comes from the field's
 * XFA node if it has one, otherwise from its dictionary. Listeners may delete the field in the
 * middle of a commit, so a FieldGuard has to be asked before the field is used again.
 */
#include "forms/fields/base/field.h"

#include "forms/engine/base/xml_text.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/written_numbers.h"
#include "forms/fields/formats/format_settings.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/form_writing.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/queries/rich_values.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

namespace {

bool isText(CosObj object)
{
    const CosKind kind = Cos.getObjectType(object);
    // Names count as text, so that listeners also hear of a state such as Off.
    return kind == CosKind::name || kind == CosKind::string || kind == CosKind::stream;
}

void replaceCharacter(FormString& text, const char* character, const char* replacement)
{
    const FormString from(character, FormString::pdfDocEncoding);
    text.replace(from, FormString::plain(replacement));
}

}

CosObj NewTextObject(CosDoc document, const FormString& text)
{
    // Counted in bytes, not characters: a text in UTF-16 reaches the limit at about 16,000
    // characters.
    constexpr std::size_t longestString = 32765;
    return text.isEmpty() ? Cos.getNullObject()
                          : MakeCosStringOrStream(document, text.bytes(), longestString);
}

CosObj GetGroupValue(CosObj field, Atom key)
{
    CosObj group = GetParentFieldDict(field);
    // The search starts above the field itself, and the nearest group with an entry decides. The
    // limit on levels ends it even if the parents form a circle.
    for (int level = 0; IsDict(group) && level < maxFieldLevels; ++level) {
        if (const CosObj value = Cos.getDictEntry(group, key); !IsNull(value))
            return HasXFAForm(PDModel.docFromCosDoc(Cos.getObjectDoc(field))) ? Cos.getNullObject()
                                                                              : value;
        group = GetParentFieldDict(group);
    }
    return Cos.getNullObject();
}

CosObj NewBlankValue(CosObj field)
{
    const CosDoc document = Cos.getObjectDoc(field);
    // The type may stand in a group above the field, so the field's own dictionary isn't enough.
    const CosObj type = GetInheritedEntry(field, "FT"_atom);
    const bool isButton
        = Cos.getObjectType(type) == CosKind::name && Cos.getNameAtom(type) == "Btn"_atom;
    return isButton ? Cos.newName(document, false, "Off"_atom)
                    : Cos.newString(document, false, "", 0);
}

namespace {

// For a field without any value, browsers take that of another one from the form's data. Before
// anybody has signed, all empty fields are saved with one.
bool needsEmptyText(CosObj field, Atom key)
{
    const PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(field));
    // Looks at the entry as it still is, so this must run before the entry is replaced. A field
    // that held a string keeps an empty one; a field without an entry stays without.
    return key == "V"_atom && Cos.getObjectType(Cos.getDictEntry(field, key)) == CosKind::string
        && HasXFAForm(document) && HasSignedField(document);
}

}

void StoreFieldValue(CosObj field, Atom key, CosObj value)
{
    // In a group with the value (x), removing the field's own entry would bring (x) back. An empty
    // string, or Off for a button, hides it.
    if (IsNull(value) && (!IsNull(GetGroupValue(field, key)) || needsEmptyText(field, key)))
        value = NewBlankValue(field);
    // The null object removes the entry. Who changes a default may still have the former in hand.
    if (key == "V"_atom)
        ReplaceDictEntry(field, key, value);
    else
        Cos.putDictEntry(field, key, value);
}

bool IsBlankValue(CosObj value)
{
    // A stream counts as a value whatever its length; it isn't read here.
    const CosKind kind = Cos.getObjectType(value);
    return IsNull(value) || (kind == CosKind::name && Cos.getNameAtom(value) == "Off"_atom)
        || (kind == CosKind::string && FormString::fromCosObj(value).isEmpty());
}

bool IsChoiceWithoutDefault(CPDField& field)
{
    const Atom type = field.getType();
    // A default in a group above the field counts as well.
    return (type == "CheckBox"_atom || type == "RadioButton"_atom || type == "ComboBox"_atom
               || type == "ListBox"_atom)
        && IsNull(GetInheritedEntry(field.getDict(), "DV"_atom));
}

void TellOfValue(FormsNotification notification, FormsNotificationRecord& record)
{
    // Neither listeners nor signature locks are asked then. The record stays as it came, so
    // setValue goes on to store the value.
    if (FormWriting::isUnderWay(record.document))
        return;
    const FieldGuard guard{*record.field};
    // Has to come before the broadcast, in which a listener may already change the entry.
    if (notification == FormsNotification::FieldValueWillChange)
        NoteEntryBeforeChange(*record.field);
    // A lock looks to the caller like a listener's refusal, and the listeners aren't asked at all.
    if (notification == FormsNotification::FieldValueWillChange
        && IsLockedBySignature(*record.field))
        record.result = 1;
    else
        BroadcastFormsNotification(notification, record);
    // Only a change that goes ahead has a former value to keep. The guard is asked first, since
    // the field may be gone after the broadcast.
    if (notification == FormsNotification::FieldValueWillChange && guard && !record.result)
        KeepFormerValue(*record.field);
}

bool ShowsDecimalComma(CPDField& field)
{
    // Spares a field without actions the loading of its scripts.
    if (IsNull(field.getDict()) || !Cos.dictHasKey(field.getDict(), "AA"_atom))
        return false;
    const FieldScripts scripts = LoadFieldScripts(&field);
    const bool isPercent = scripts.category == "Percent"_atom;
    if (!isPercent && scripts.category != "Number"_atom)
        return false;
    const std::int32_t style = isPercent ? ParsePercentFormatScript(scripts).separatorStyle
                                         : ParseNumberFormatScript(scripts).separatorStyle;
    return style == 2 || style == 3;
}

void RemoveTypedGroups(CPDField& field, CAS::Text& text)
{
    constexpr std::u16string_view digits = u"0123456789";
    std::u16string units{text.units()};
    const std::size_t start = units.find_first_of(digits);
    // In 0.500 the point can't separate groups, so a number with a leading zero stays as typed.
    if (start == units.npos || units[start] == u'0')
        return;
    // A sign or a currency may stand around them.
    const std::size_t end = units.find_last_of(digits) + 1;
    const std::size_t first = std::min(units.find_first_not_of(digits, start), end);
    // Up to three digits must come first, then blocks of four characters, a point and three
    // digits. 1.234.567 has 1 and two blocks. 1.50 leaves three characters and 1234.567 starts
    // with four digits, so both stay as they are.
    if (first == end || first - start > 3 || (end - first) % 4 != 0)
        return;
    // The count alone isn't enough: 1.234,567 also has two blocks of four, but the second begins
    // with a comma.
    for (std::size_t i = first; i < end; ++i)
        if ((i - first) % 4 == 0 ? units[i] != u'.' : digits.find(units[i]) == digits.npos)
            return;
    // Asked last, as it may load scripts, which a text without groups doesn't need.
    if (!ShowsDecimalComma(field))
        return;
    // Only points between the digits go, so Fr. 1.500 becomes Fr. 1500 and keeps the point of its
    // currency.
    units.erase(std::remove(units.begin() + first, units.begin() + end, u'.'), units.begin() + end);
    text.setFromUnicode(units);
}

// True means that the entry was written, even if a listener deletes the field afterwards. False
// means that the value was the same, that it was refused, or that the field was gone before it
// could be stored.
bool CPDField::setValue(CosObj value, Atom key)
{
    if (CosObjectsEquivalent(value, readEntry(key)))
        return false;

    PDDoc document = getDocument();
    const FieldGuard guard{*this};
    FormsNotificationRecord record;
    record.document = document;
    record.field = this;
    if (isText(value))
        record.value = FormString::fromCosObj(value);
    else
        record.value = FormString::plain("");
    record.value.convertTo(FormString::utf16);
    // Kept to find out after the broadcast whether a listener put another text into the record.
    const FormString proposed = record.value;
    TellOfValue(FormsNotification::FieldValueWillChange, record);
    if (record.result || !guard)
        return false;
    // Unless a listener replaced the text, the object is stored as it came, so a name stays a name
    // and a value that isn't text isn't lost.
    if (record.value.compareChars(proposed) != 0)
        value = newValueObject(record.value);

    StoreFieldValue(dictionary_, key, value);
    // The record holds the text as listeners left it: if 12 was proposed and one made it 12.00,
    // this tells of 12.00.
    TellOfValue(FormsNotification::FieldValueDidChange, record);
    // The value is written, so calculations are due even if the field has been deleted since; they
    // get null in its place.
    RunCalculations(document, guard ? this : nullptr);
    return true;
}

CosObj CPDField::newValueObject(const FormString& text)
{
    return NewTextObject(Cos.getObjectDoc(dictionary_), text);
}

bool CPDField::setValueText(const FormString& text)
{
    CosObj value = NewTextObject(Cos.getObjectDoc(dictionary_), text.as(FormString::pdfText));
    const bool isChanged = setValue(value, "V"_atom);
    Cos.releaseObject(value); // some fields store another
    return isChanged;
}

bool CPDField::setValueFromText(HostText text)
{
    return setValueText(FormString::fromText(text));
}

// Gives the stored text, without the XFA node or the decimal comma that getValueString takes into
// account.
FormString CPDField::getValueKey(FormString::Kind kind)
{
    return FormString::fromCosObj(getEntry("V"_atom)).storedAs(kind);
}

FormString CPDField::getValueString(FormString::Kind kind)
{
    if (const XFANode node = getXFANode(true)) {
        xqString text;
        // A rich text field gives markup: that of the node, or else its plain text turned into
        // XHTML. If it has neither, the text stays empty.
        if (getType() != "Tx"_atom || !(getFlags() & flagRichText))
            text = GetXFARawValueText(*node);
        else if (const auto markup = GetRichTextValue(node))
            text = *markup;
        else if (const xqString plain = GetXFARawValueText(*node); !plain.isEmpty())
            text = PlainTextToXHTML(plain, true);
        return NewFormStringFromXQString(text).storedAs(kind);
    }
    const bool showsComma = ShowsDecimalComma(*this);
    FormString text = getValueKey(kind);
    // Other programs also write groups, as in 1.234,56.
    if (showsComma && text.findChar(U',') < 0) {
        // Only a text field has its number read and written anew. In others, such as a dropdown,
        // 1234.5 just becomes 1234,5.
        if (getType() == "Tx"_atom)
            text = RemoveDecimalsMark(*this, ReadWrittenNumber(*this, text));
        replaceCharacter(text, ".", ",");
    }
    return text;
}

CosObj CPDField::getDVKey()
{
    return readEntry("DV"_atom);
}

void CPDField::setDVKey(CosObj value)
{
    StoreFieldValue(dictionary_, "DV"_atom, value);
    notifyAttributeChanged("DV"_atom);
}

FormString CPDField::getDVText(FormString::Kind kind)
{
    return FormString::fromCosObj(getDVKey()).storedAs(kind);
}

void CPDField::setDVText(const FormString& text)
{
    setDVFromText(text.toText().handle());
}

void CPDField::setDVFromText(HostText text)
{
    setDVKey(NewTextObject(Cos.getObjectDoc(dictionary_), FormString::fromText(text)));
}

// Listeners do the formatting by writing over the value in the record. Nothing is stored, and
// without a listener the value comes back as it went in.
FormString CPDField::getDisplayValue(const FormString& value)
{
    FormsNotificationRecord record;
    record.document = getDocument();
    record.field = this;
    record.value = value ? value : getValueKey(FormString::utf16);
    BroadcastFormsNotification(FormsNotification::FieldWillGenerateDisplay, record);
    return record.value;
}

bool CPDField::resetToDefault(bool checkPermissions)
{
    PDDoc document = getDocument();
    const auto isRefused = [&](std::int32_t object) {
        return PDModel.checkDocPermission(document, object, fillInOperation, nullptr) != 0;
    };

    if (!hasWidgets()) {
        bool all = true;
        const auto reset = [&](CPDField& field, bool isSignature) {
            bool done = false;
            // Only a signature's refusal is passed over, and then done stays false, so the whole
            // reset answers false. Another error ends the loop, with the fields before it already
            // reset.
            const std::int32_t error
                = tryHost([&] { done = field.resetToDefault(checkPermissions); });
            // A protected signature doesn't keep the rest of a form from being reset.
            if (error && !(isSignature && error == errNotPermitted && !isRefused(permissionForm)))
                raiseHostError(error);
            all &= done;
        };
        // Signatures go first: they may lock the others.
        for (const bool isSignature : {true, false})
            forEachTerminal([&](CPDField& field) {
                if ((field.getType() == "Sig"_atom) == isSignature)
                    reset(field, isSignature);
            });
        return all;
    }

    // Nothing is reset, but true keeps a barcode from spoiling the answer for its group.
    if (getType() == "Barcode"_atom)
        return true;
    // A signature needs both permissions, other fields only the one for the form.
    if (checkPermissions
        && ((getType() == "Sig"_atom && isRefused(permissionSignature))
            || isRefused(permissionForm)))
        raiseHostError(errNotPermitted);
    if (const XFANode node = getXFANode(true)) {
        XFAFormModelImpl::require(*node).resetFields(node.get());
        return true;
    }
    // A locked field keeps its value and appearance, yet counts as done.
    if (IsNameLockedBySignature(document, getFullName()))
        return true;
    const FieldGuard guard{*this};
    // A copy, so that the value and the default don't share one object.
    const CosObj value = CopyCosObject(Cos.getObjectDoc(dictionary_), getDVKey(), true, false);
    setValue(value, "V"_atom);
    Cos.releaseObject(value); // some fields store another
    // The answer of setValue doesn't matter here: appearances are made anew even if the field
    // already had its default.
    if (guard)
        regenerateAppearances({}, false);
    return true;
}
