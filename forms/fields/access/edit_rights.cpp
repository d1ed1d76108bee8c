#include "forms/fields/access/edit_rights.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/dig_sig.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

bool CanAuthorFormsInView(ViewDoc view)
{
    return view && !PeluView.isViewDocExternal(view) && CanEditFormFields(nullptr, view);
}

bool IsFieldSigned(CPDField& field)
{
    if (field.getType() != "Sig"_atom)
        return false;
    return DigSigHFT ? DigSigHFT.isSigFieldSigned(field.getDocument(), field.getDict(), nullptr)
                     : !IsNull(GetSignature(field.getDict()));
}

bool IsKeptBySignature(CPDField& field)
{
    return IsFieldSigned(field) || IsLookLockedBySignature(field);
}

bool CanFormChangeField(CPDField& field)
{
    bool isKept = false;
    field.forEachTerminal([&](CPDField& each) { isKept |= IsKeptBySignature(each); });
    return !isKept && CanFillInForm(field.getDocument(), nullptr);
}

bool HasSignedField(PDDoc document)
{
    bool isAnySigned = false;
    tryHost([&] {
        if (DigSigHFT)
            DigSigHFT.enumSigFields(document,
                hostCallback<[](PDDoc owner, CosObj field, void* any) {
                    return !(*static_cast<bool*>(any)
                        = DigSigHFT.isSigFieldSigned(owner, field, nullptr));
                }>(),
                &isAnySigned);
    });
    return isAnySigned;
}

std::vector<CosObj> FindSignedFields(PDDoc document)
{
    std::vector<CosObj> fields;
    if (DigSigHFT)
        DigSigHFT.enumSigFields(document, hostCallback<[](PDDoc owner, CosObj each, void* found) {
            if (DigSigHFT.isSigFieldSigned(owner, each, nullptr))
                static_cast<std::vector<CosObj>*>(found)->push_back(each);
            return true;
        }>(),
            &fields);
    return fields;
}

bool IsWidgetLocked(PDAnnot widget)
{
    return PDModel.getAnnotFlags(widget) & annotLocked;
}

bool CanChangeWidget(PDAnnot widget)
{
    CPDField* field = GetFieldFromAnnot(widget);
    return field && !IsWidgetLocked(widget) && !IsKeptBySignature(*field);
}
