/*
 * Reads and writes the captions and the appearance state of button widgets straight in the
 * annotation's dictionaries, with nothing cached here. Missing or mistyped entries read as an
 * empty caption or as Atom::none, and writers tell the field's listeners or the host of the
 * change.
 */
#include "forms/fields/base/button_widget_base.h"

#include "forms/fields/base/field.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

FormString CButtonBasedWidget::getMKString(Atom key, FormString::Kind kind)
{
    FormString caption("", FormString::pdfDocEncoding);
    // The MK dictionary is not created for a mere look. Without it the empty caption is still
    // converted to the kind asked for.
    if (CosObj characteristics = getMK(); IsDict(characteristics))
        if (const auto entry = GetDictValueOfType(characteristics, key, CosKind::string))
            caption = FormString::fromCosObj(*entry);
    return caption.storedAs(kind);
}

void CButtonBasedWidget::setMKString(Atom key, const FormString& caption)
{
    PutTextEntry(getOrCreateMK(), key, caption);
    getField()->notifyAttributeChanged("CA"_atom, this); // whichever caption it is
}

Atom CButtonBasedWidget::getAppearanceState()
{
    const auto state = GetDictValueOfType(getAnnotDict(), "AS"_atom, CosKind::name);
    return state ? Cos.getNameAtom(*state) : Atom::none;
}

void CButtonBasedWidget::setAppearanceState(Atom state)
{
    CosObj dictionary = getAnnotDict();
    // The entry written is AS, but the notices name AP, and they have to enclose the change on
    // both branches.
    PDModel.notifyAnnotWillChange(getAnnot(), "AP"_atom);
    if (state == Atom::none)
        Cos.removeDictEntry(dictionary, "AS"_atom);
    else
        Cos.putDictEntry(
            dictionary, "AS"_atom, Cos.newName(Cos.getObjectDoc(dictionary), false, state));
    PDModel.notifyAnnotDidChange(getAnnot(), "AP"_atom, 0);
}
