/*
 * Moves the entries of combo and list boxes, `Opt`, `I` and for lists `TI`, between the field's
 * dictionary, sets of properties and other dictionaries, and creates the fields and widgets of
 * both kinds. The overrides leave the common part to their base class and add their own entries.
 * Setting properties depends on the order: items, value, selected indices, then the top index.
 * With an XFA form, only the common properties are read or set.
 */
#include "forms/fields/kinds/choice/choice_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/choice/choice_widget.h"
#include "forms/fields/tree/field_types.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"

// What both kinds share

void CChoiceBasedField::getProperties(CAgg& properties)
{
    CPDField::getProperties(properties);
    if (HasXFAForm(getDocument()))
        return;
    if (CosObj options = getOptArray(); !IsNull(options))
        properties.getEntry("Opt"_atom) = LastingCopy(getDocument(), options);
    if (CosObj indices = readEntry("I"_atom); !IsNull(indices))
        properties.getEntry("I"_atom) = LastingCopy(getDocument(), indices);
}

CPDField* CChoiceBasedField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    // A missing property becomes the null object, for which `setOptArray` removes the items.
    const auto objectOf = [&](Atom key) {
        const CAgg* entry = properties.find(key);
        return entry ? CAgg{*entry}.asCosObj(Cos.getObjectDoc(getDict())) : Cos.getNullObject();
    };
    // The value names items, which must be there before it comes. Under another name, they belong
    // to another field.
    const CAgg* name = properties.find("T"_atom);
    // Without `T`, or with the name that the field has already, the properties are meant for this
    // very field, and its items can be set before the base class sets the value.
    const bool isNamedSo = !name || CAgg{*name}.asFormString() == getFullName();
    if (isNamedSo && !HasXFAForm(getDocument()))
        setOptArray(objectOf("Opt"_atom));
    CPDField* result = CPDField::setProperties(properties, widget);
    // The guard is asked first, since a deleted field can't even be asked for its document.
    // Another result means that the properties went to that field.
    if (!guard || result != this || HasXFAForm(getDocument()))
        return result;
    // Under a new name the items had to wait until it was clear that this object is still the
    // field.
    if (!isNamedSo)
        setOptArray(objectOf("Opt"_atom));
    // Comes after the value, which selects by keys and so finds the first item of each. With two
    // items "A", the value "A" selects index 0, and an `I` of [1] makes it the second one. An
    // empty or missing `I` leaves the selection as the value made it.
    if (CosObj indices = objectOf("I"_atom); IsArray(indices) && Cos.getArrayLength(indices) > 0)
        Cos.putDictEntry(getDict(), "I"_atom, indices);
    return this;
}

void CChoiceBasedField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    CPDField::copyKeysTo(destination, move, withName);
    // Without items of its own, the field has those of the widget.
    if (Cos.dictHasKey(getDict(), "Opt"_atom))
        CopyDictEntry(getDict(), "Opt"_atom, destination, move);
    CopyDictEntry(getDict(), "I"_atom, destination, move);
}

void CChoiceBasedField::removeKeys(bool withName)
{
    CPDField::removeKeys(withName);
    Cos.removeDictEntry(getDict(), "Opt"_atom);
}

// Combo boxes

std::unique_ptr<CPDField> NewComboField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CComboField>(tree, dictionary, fullName);
}

Atom CComboField::getType() const
{
    return "ComboBox"_atom;
}

FormString CComboField::getScriptTypeName() const
{
    return FormString::plain("combobox");
}

void CComboField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = fixedFromInt(72);
    height = fixedFromInt(20);
}

void CComboField::regenerateAppearances(const FormString& displayText, bool keepExisting)
{
    // A null text, as `ShowFieldValue` passes, means that the caller has none to offer; the field
    // then shows that of its own value.
    CChoiceBasedField::regenerateAppearances(
        displayText ? displayText : getDisplayText(FormString::pdfText), keepExisting);
}

void CComboField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    // The field owns its widgets: one that was at this index before is deleted by the assignment.
    widgets_[index] = std::make_unique<CComboWidget>(*this, annotation, index);
}

// List boxes

std::unique_ptr<CPDField> NewListBoxField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CLstBxField>(tree, dictionary, fullName);
}

Atom CLstBxField::getType() const
{
    return "ListBox"_atom;
}

FormString CLstBxField::getScriptTypeName() const
{
    return FormString::plain("listbox");
}

bool CLstBxField::supportsRequired() const
{
    return false;
}

void CLstBxField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = fixedFromInt(100);
    height = fixedFromInt(72);
}

void CLstBxField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CLstBxWidget>(*this, annotation, index);
}

bool CLstBxField::setValueText(const FormString& text)
{
    FormString lines = text.as(FormString::pdfText);
    // Pairs go first. If "\n" were replaced before them, "\r\n" would become "\r\r" and leave an
    // empty item between two lines.
    lines.replace(FormString::plain("\r\n"), FormString::plain("\r"));
    lines.replace(FormString::plain("\n"), FormString::plain("\r"));

    const CosDoc objects = Cos.getObjectDoc(getDict());
    CosObj value;
    // In a list with multiple selection, "Mon\nFri" becomes an array of "Mon" and "Fri". Without
    // the flag it stays one string with "\r" in it, and a single line is a string in either case.
    if (getFlags() & flagMultiSelect && lines.findChar(U'\r') >= 0) {
        const std::vector<FormString> items = lines.split(FormString::plain("\r"));
        value = Cos.newArray(objects, false, static_cast<std::int32_t>(items.size()));
        for (std::int32_t i = 0; const FormString& item : items)
            Cos.putArrayItem(value, i++, NewStringObject(objects, item.bytes()));
    } else {
        value = NewTextObject(objects, lines);
    }
    // The result is kept because the object must last through the call and is released after it.
    // No member is used from here on, as the change may have deleted the field.
    const bool isChanged = setValue(value, "V"_atom);
    Cos.releaseObject(value);
    return isChanged;
}

std::uint32_t CLstBxField::getTopIndex()
{
    CosObj index = readEntry("TI"_atom);
    // A missing entry, one that is no integer and a negative number all count as 0, which keeps
    // the conversion to unsigned from making a huge index of -1.
    return Cos.getObjectType(index) == CosKind::integer ? std::max(Cos.getInteger(index), 0) : 0;
}

void CLstBxField::setTopIndex(std::uint32_t index)
{
    // The first item is the default, so 0 is stored by having no entry. It is written out only
    // when the dictionary has no `TI` of its own and `getTopIndex` still reads another number from
    // elsewhere.
    if (index == 0 && Cos.dictHasKey(getDict(), "TI"_atom))
        Cos.removeDictEntry(getDict(), "TI"_atom);
    else if (index != getTopIndex())
        Cos.putDictEntry(getDict(), "TI"_atom,
            Cos.newInteger(Cos.getObjectDoc(getDict()), false, static_cast<std::int32_t>(index)));
}

void CLstBxField::getProperties(CAgg& properties)
{
    CChoiceBasedField::getProperties(properties);
    // 0 is left out, which loses nothing: `setProperties` takes a missing `TI` for 0.
    if (const std::uint32_t top = getTopIndex(); top > 0 && !HasXFAForm(getDocument()))
        properties.getEntry("TI"_atom) = static_cast<std::int32_t>(top);
}

CPDField* CLstBxField::setProperties(const CAgg& properties, PDAnnot widget)
{
    const FieldGuard guard{*this};
    CPDField* result = CChoiceBasedField::setProperties(properties, widget);
    if (!guard || result != this || HasXFAForm(getDocument()))
        return result;
    const CAgg* top = properties.find("TI"_atom);
    // Set even when the property is missing, so that properties taken from a list at its top bring
    // this one back there.
    setTopIndex(top ? std::max(CAgg{*top}.asInt(), 0) : 0);
    return this;
}

void CLstBxField::copyKeysTo(CosObj destination, bool move, bool withName)
{
    // The base class copies items and selection; the top index exists for list boxes alone.
    CChoiceBasedField::copyKeysTo(destination, move, withName);
    CopyDictEntry(getDict(), "TI"_atom, destination, move);
}

void CLstBxField::removeKeys(bool withName)
{
    CChoiceBasedField::removeKeys(withName);
    Cos.removeDictEntry(getDict(), "TI"_atom);
}
