#pragma once

#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/security/dsig/signed_nodes.h"
#include "forms/xfa/security/pseudo_models/signature_pseudo_model.h"

// A signature must cover what the form's own "signData" of its identifier names. Where nothing says
// what it's for, it has to cover a field's data at least.
XFASignedData FindSignedData(
    XFAFormModelImpl& form, const xqString& signatureId, const SignedNodes& nodes);
// The values alone that a signature of these nodes would cover.
XFASignedData FindDataToSign(XFAFormModelImpl& form, std::span<const XFANode> nodes);
