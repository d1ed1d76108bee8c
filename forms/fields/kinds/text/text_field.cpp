/*
 * Gives a text field what it has beyond CPDField: a greatest length, a file path that is forgotten
 * when it must be, the entries that are copied and removed with it, and questions to its XFA node.
 * Values are stored through CPDField::setValue where the checks of this class are to be passed
 * over, and `RV` is brought in step with `V` before it is read as the value. Storing or notifying
 * may end with the field deleted, so methods hold a FieldGuard and test it before they touch the
 * field again.
 */
#include "forms/fields/kinds/text/text_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/stored_flags.h"
#include "forms/fields/kinds/text/text_widget.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_types.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/pd_model.h"

namespace {

// Empty means missing or not an integer, which getMaxLen must tell apart from a 0 that is really
// there.
CAgg integerEntry(CosObj dictionary, Atom key)
{
    CosObj entry = Cos.getDictEntry(dictionary, key);
    return Cos.getObjectType(entry) == CosKind::integer ? CAgg(Cos.getInteger(entry)) : CAgg{};
}

}

std::unique_ptr<CPDField> NewTextField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CTextField>(tree, dictionary, fullName);
}

Atom CTextField::getType() const
{
    return "Tx"_atom;
}

FormString CTextField::getScriptTypeName() const
{
    return FormString::plain("text");
}

void CTextField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = fixedFromInt(150);
    height = fixedFromInt(22);
}

void CTextField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CTextWidget>(*this, annotation, index);
}

// The path of a file is never kept, so that nobody is made to send a file that he did not choose.
void CTextField::fieldRegistered()
{
    if (!(GetStoredFieldFlags(*this) & flagFileSelect))
        return;
    // Without this guard, merely opening a document with such a field would leave it marked as
    // changed.
    const DocFlagsGuard openingIsNoChange{getDocument()};
    forgetFile();
}

void CTextField::setFlags(std::uint32_t operation, std::uint32_t bits)
{
    const FieldGuard guard{*this};
    // Only the step from off to on clears the value; a field that selected files before keeps the
    // one it has. The old flag must be read before the base class changes it.
    const bool selectedFile = getFlags() & flagFileSelect;
    CPDField::setFlags(operation, bits);
    if (guard && !selectedFile && (getFlags() & flagFileSelect))
        forgetFile();
}

FormString CTextField::getChosenFile()
{
    // The comparison is with the plain `V` as pdfText, so chosenFile_ has to be kept in that form
    // too, or a path just chosen wouldn't be found again.
    return (getFlags() & flagFileSelect)
            && GetPlainValueText(*this, FormString::pdfText) == chosenFile_
        ? chosenFile_
        : FormString{};
}

void CTextField::forgetFile()
{
    const FieldGuard guard{*this};
    // The path goes first, so whatever runs when the value changes can't get it any more. The base
    // class is called directly, as the field's own setValue is for values that are to be accepted.
    chosenFile_ = {};
    CPDField::setValue(Cos.getNullObject(), "V"_atom);
    if (guard && !IsNull(getDVKey()))
        CPDField::setDVKey(Cos.getNullObject());
}

// The key is ignored. A rich text field may be deleted while its values are compared, and then the
// null object is returned.
CosObj CTextField::getEntry(Atom)
{
    if (!isRichText())
        return readEntry("V"_atom);
    const FieldGuard guard{*this};
    syncRichValue();
    return guard ? readEntry("RV"_atom) : Cos.getNullObject();
}

bool IsRichTextField(CPDField& field)
{
    return dynamic_cast<CTextField*>(&field) && field.getFlags() & flagRichText;
}

FormString GetPlainValueText(CPDField& field, FormString::Kind kind)
{
    // Reads `V` as it is stored or inherited, without bringing the rich value in step.
    return FormString::fromCosObj(GetInheritedEntry(field.getDict(), "V"_atom)).storedAs(kind);
}

void CTextField::setDVKey(CosObj value)
{
    // A field that selects a file gets no default at all, whatever is passed.
    CPDField::setDVKey(
        getFlags() & flagFileSelect ? Cos.getNullObject() : TruncateToMaxLen(value, getMaxLen()));
}

// Length

CosObj TruncateToMaxLen(CosObj value, std::uint32_t length)
{
    // Returns the very same object when nothing is cut, and callers compare the two to learn
    // whether it was. With a length of 4, "abcdef" gives a new "abcd", while "abc" comes back
    // itself.
    FormString text = FormString::fromCosObj(value);
    if (length == 0 || static_cast<std::uint32_t>(text.charCount()) <= length)
        return value;
    text.keepChars(static_cast<int>(length));
    return NewTextObject(Cos.getObjectDoc(value), text);
}

std::uint32_t CTextField::getMaxLen()
{
    // The field's own entry comes before that of its first widget, and a 0 there ends the search:
    // this is how setMaxLen lifts a limit that the widget has. A negative length counts as 0, for
    // any number.
    CAgg length = integerEntry(getDict(), "MaxLen"_atom);
    if (length.getType() == CAgg::Type::Empty)
        if (const CWidget* widget = getWidget(0))
            length = integerEntry(widget->getAnnotDict(), "MaxLen"_atom);
    return std::max(length.asInt(), 0);
}

void CTextField::setMaxLen(std::uint32_t length, LongValue longValue)
{
    const FieldGuard guard{*this};
    CosObj dictionary = getDict();
    const auto put = [&](std::uint32_t number) {
        Cos.putDictEntry(dictionary, "MaxLen"_atom,
            Cos.newInteger(Cos.getObjectDoc(dictionary), false, static_cast<std::int32_t>(number)));
    };
    if (length == 0) {
        Cos.removeDictEntry(dictionary, "MaxLen"_atom);
        if (getMaxLen() != 0) // the widget has one of its own, which 0 overrules
            put(0);
    } else if (length != getMaxLen()) {
        put(length);
        // The value is cut after the new length is stored. From 10 down to 3, "abcdef" becomes
        // "abc"; with LongValue::stays it is left as it is, though the default below is cut all
        // the same.
        if (CosObj value = readEntry("V"_atom), cut = TruncateToMaxLen(value, length);
            cut != value && longValue == LongValue::isCut) {
            CPDField::setValue(cut, "V"_atom);
            if (!guard)
                return;
            // `V` has changed beneath `RV`, so they have to be compared again; with the flag still
            // set the rich value could keep the longer text.
            richValueInStep_ = false;
            syncRichValue();
        }
        if (!guard)
            return;
        if (CosObj value = getDVKey(), cut = TruncateToMaxLen(value, length); cut != value)
            CPDField::setDVKey(cut);
    }
    // Listeners are told even when the length was the same as before.
    if (guard)
        notifyAttributeChanged("MaxLen"_atom);
}

// Properties and keys

void CTextField::getProperties(CAgg& properties)
{
    const FieldGuard guard{*this};
    CPDField::getProperties(properties);
    if (!guard || HasXFAForm(getDocument()))
        return;
    // A length of 0 is left out, and setProperties takes a missing one as 0.
    if (const std::uint32_t length = getMaxLen())
        properties.getEntry("MaxLen"_atom) = static_cast<std::int32_t>(length);
    // A field that was rich once may have kept it.
    if (CosObj richValue = readEntry("RV"_atom); isRichText() && !IsNull(richValue)) {
        // The rich value takes the place of the other entry, so that the properties don't carry
        // the value twice.
        properties.getEntry("RV"_atom) = richValue;
        properties.removeKey("ValueInCAgg"_atom);
    }
}

CPDField* CTextField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    CPDField* field = CPDField::setProperties(properties, widget);
    // Another field than this one, or none, is handed on as the base class returned it; the rest
    // would write to the wrong dictionary.
    if (!guard || field != this || HasXFAForm(getDocument()))
        return field;

    const CAgg* length = properties.find("MaxLen"_atom);
    const std::int32_t maxLen = length ? CAgg{*length}.asInt() : 0;
    const CosDoc document = Cos.getObjectDoc(getDict());
    // A null entry is the same as none in a PDF. The length is stored before the rich value, so it
    // already holds when that is set.
    Cos.putDictEntry(getDict(), "MaxLen"_atom,
        maxLen ? Cos.newInteger(document, false, maxLen) : Cos.getNullObject());
    if (const CAgg* richValue = properties.find("RV"_atom))
        setValue(CAgg{*richValue}.asCosObj(document), "V"_atom);
    else
        Cos.removeDictEntry(getDict(), "RV"_atom);
    // Null tells the caller that setting the value has deleted the field.
    return guard ? this : nullptr;
}

void CTextField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    CPDField::copyKeysTo(destination, move, withName);
    for (const Atom key : {"MaxLen"_atom, "RV"_atom})
        CopyDictEntry(getDict(), key, destination, move);
    // The alignment is added only where the destination has none, so one that is already there
    // isn't overwritten.
    if (!Cos.dictHasKey(destination, "Q"_atom))
        CopyDictEntry(getDict(), "Q"_atom, destination, move);
}

void CTextField::removeKeys(bool withName)
{
    CPDField::removeKeys(withName);
    for (const Atom key : {"MaxLen"_atom, "RV"_atom})
        Cos.removeDictEntry(getDict(), key);
    // Unlike the two entries above, `Q` stays when withName is true.
    if (!withName)
        Cos.removeDictEntry(getDict(), "Q"_atom);
}

// XFA

bool CTextField::getXFABarcodeType(CAS::Text* type)
{
    // The type is written only when the answer is true, and callers who just want to know whether
    // it is a barcode pass null.
    const XFANode node = getXFANode(true);
    if (!IsXFAKindOf(node, classFormField))
        return false;
    const XFANode ui = PeekXFAChoice(node, XFATag::ui);
    if (GetXFATag(ui) != XFATag::barcode)
        return false;
    if (type)
        *type = NewASTextFromXQString(ui->getText(XFATag::type));
    return true;
}

bool CTextField::isXFAFeatureFlagSet(XFACompatibilityFlag flag)
{
    const XFANode node = getXFANode(true);
    // A field without an XFA node has no such flag.
    return node && node->hasCompatibilityFlag(flag);
}
