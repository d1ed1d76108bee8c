#include "forms/fields/signature/signature_field.h"

#include "forms/fields/tree/field_types.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

std::unique_ptr<CPDField> NewSignatureField(
    CPDFieldTree& tree, CosObj dictionary, const FormString& fullName)
{
    return std::make_unique<CSigField>(tree, dictionary, fullName);
}

Atom CSigField::getType() const
{
    return "Sig"_atom;
}

FormString CSigField::getScriptTypeName() const
{
    return FormString("signature", FormString::pdfDocEncoding);
}

bool CSigField::canChangeValue(bool addingWidget, void* extra)
{
    return !addingWidget && DigSigHFT
        && !DigSigHFT.isSigFieldSigned(getDocument(), getDict(), extra);
}

void CSigField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = fixedFromInt(150);
    height = fixedFromInt(32);
}

bool CSigField::resetToDefault(bool checkPermissions)
{
    constexpr std::int32_t fillInOperation = 12;
    PDDoc document = getDocument();
    if (checkPermissions
        && PDModel.checkDocPermission(document, permissionSignature, fillInOperation, nullptr) != 0)
        raiseHostError(errNotPermitted);
    if (DigSigHFT)
        DigSigHFT.resetSigField(document, getDict());
    return true;
}

void CSigField::fieldRegistered()
{
    if (DigSigPrivHFT)
        DigSigPrivHFT.registerSigField(getDocument(), getDict(), getFullName().bytes().data());
}

void CSigField::createWidget(PDAnnot annotation, std::uint32_t index)
{
    widgets_[index] = std::make_unique<CSigWidget>(*this, annotation, index);
}
