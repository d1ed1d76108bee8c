/*
 * Holds the rules for signature fields: which changes are allowed, what a reset does and how large
 * a new widget is. Whether a field is signed, and how a signature is removed, is left to the
 * host's signature service. The Lock entry travels with the general properties, except in
 * documents with an XFA form, where it is neither reported nor written.
 */
#include "forms/fields/kinds/signature/signature_field.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/tree/field_types.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

std::unique_ptr<CPDField> NewSignatureField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CSigField>(tree, dictionary, fullName);
}

void CSigField::getProperties(CAgg& properties)
{
    CPDField::getProperties(properties);
    if (CosObj lock = readEntry("Lock"_atom); !IsNull(lock) && !HasXFAForm(getDocument()))
        properties.getEntry("Lock"_atom) = LastingCopy(getDocument(), lock);
}

CPDField* CSigField::setProperties(const CAgg& properties, PDAnnot widget)
{
    // Setting the general properties may end this object or put another field in its place. The
    // guard has to be tested first, because the later conditions use this object.
    const FieldGuard guard{*this};
    CPDField* result = CPDField::setProperties(properties, widget);
    if (!guard || result != this || HasXFAForm(getDocument()))
        return result;
    const CAgg* lock = properties.find("Lock"_atom);
    // Properties without a Lock store the null object, which in PDF equals having no entry, so a
    // former lock disappears.
    Cos.putDictEntry(getDict(), "Lock"_atom,
        lock ? CAgg{*lock}.asCosObj(Cos.getObjectDoc(getDict())) : Cos.getNullObject());
    return this;
}

Atom CSigField::getType() const
{
    return "Sig"_atom;
}

FormString CSigField::getScriptTypeName() const
{
    return FormString::plain("signature");
}

bool CSigField::canChangeValue(bool addingWidget, void* extra)
{
    // Without the service nobody can tell whether the field is signed, so the answer is no. Adding
    // a widget is refused even for an unsigned field.
    return !addingWidget && DigSigHFT
        && !DigSigHFT.isSigFieldSigned(getDocument(), getDict(), extra);
}

void CSigField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = fixedFromInt(150);
    height = fixedFromInt(32);
}

// Whether a signature may go, its service says: who has forbidden all changes can take that back.
bool CSigField::resetToDefault(bool checkPermissions)
{
    PDDoc document = getDocument();
    // Raised before anything is changed.
    if (checkPermissions && !IsFieldSigned(*this)
        && PDModel.checkDocPermission(document, permissionSignature, fillInOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
    // Nobody is to take his signature out of a form that is emptied for the answers of others.
    if (DigSigHFT && !KeptAnswers::areBeingSet())
        DigSigHFT.resetSigField(document, getDict());
    return true;
}

void CSigField::fieldRegistered()
{
    // The name is a temporary, so the pointer is only sure to be valid during this call.
    if (DigSigPrivHFT)
        DigSigPrivHFT.registerSigField(getDocument(), getDict(), getFullName().bytes().data());
}

void CSigField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CSigWidget>(*this, annotation, index);
}
