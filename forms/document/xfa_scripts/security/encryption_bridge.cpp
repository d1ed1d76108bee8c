/*
 * Settles who may read encrypted data and by which cipher, and leaves the encryption itself to the
 * base class. A quiet call to encrypt takes both from the form's filter or throws; an interactive
 * one asks for them in a dialog. Either way they fill in only what the parameters leave empty, and
 * the base then works with the result. Interactive calls, decrypting included, end with an alert
 * whose text and picture depend on whether the base has replaced anything.
 */
#include "forms/document/xfa_scripts/security/encryption_bridge.h"

#include "forms/document/xfa_scripts/security/security_alert.h"
#include "forms/engine/base/base64.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/security/base/algorithms.h"
#include "forms/xfa/security/pki/seed_values.h"
#include "pellumo/api/doravizur_urovar.h"

namespace {

void complete(EncryptionParams& params, xqAtom cipher, const std::vector<xqString>& recipients)
{
    if (params.algorithm.isEmpty())
        params.algorithm = cipher;
    if (params.recipients.empty())
        params.recipients = recipients;
}

// False when he chooses nobody.
bool askPerson(EncryptionParams& params)
{
    const CAS::Cab demands
        = params.filter ? BuildCertificateSpec(*params.filter) : CAS::Cab::create();
    const CAS::Cab chosen = CAS::Cab::create();
    // Stays `none` if the dialog sets nothing. The test below takes that, and whatever lies beyond
    // it, for no choice, and `params` is still untouched then.
    CipherIndex cipher = CipherIndex::none;
    if (!DoravizurUrovar.chooseRecipients(demands.handle(), chosen.handle(), &cipher)
        || cipher >= CipherIndex::none)
        return false;
    std::vector<xqString> recipients;
    // Entries without bytes are passed over: of three entries, one of them empty, two become
    // recipients.
    for (std::int32_t i = 0; i < chosen.numKeys(); ++i)
        if (const ASUtil::CMemBlob certificate = chosen.getBinary(i); certificate.size() > 0)
            recipients.push_back(EncodeBase64({reinterpret_cast<const char*>(certificate.data()),
                std::size_t(certificate.size())}));
    complete(params, GetEncryptionURIByIndex(cipher), recipients);
    // Counts what has been chosen just now, not `params.recipients`, which may have been filled
    // before.
    return !recipients.empty();
}

}

std::vector<XFAEncryptionPseudoModelImpl::Replacement> piEncryptionPseudoModelImpl::encrypt(
    std::span<const XFANode> nodes, EncryptionParams& params)
{
    if (!params.interactive) {
        const EncryptionFilterInfo* filter = params.filter;
        if (!filter || filter->certificates.empty() || filter->encryptionMethods.size() != 1)
            ThrowEngineError(IDS_ENCRYPTION_ENCRYPT_INADEQUATE_INFO);
        complete(params, GetEncryptionURIByName(filter->encryptionMethods.front()),
            filter->certificates);
        return XFAEncryptionPseudoModelImpl::encrypt(nodes, params);
    }
    // Stays empty when the person backs out as well as when the base replaces nothing; both end in
    // the failure alert.
    std::vector<Replacement> made;
    if (askPerson(params))
        made = XFAEncryptionPseudoModelImpl::encrypt(nodes, params);
    ShowSecurityInfoAlert(IDS_ENCRYPTION_DIALOGTITLE,
        made.empty() ? IDS_ENCRYPTION_ENCRYPT_FAILURE : IDS_ENCRYPTION_ENCRYPT_SUCCESS,
        made.empty() ? "QV_XMLEncryptionFailure_Lg_N.png" : "QV_XMLEncryptionSuccess_Lg_N.png");
    return made;
}

std::vector<XFAEncryptionPseudoModelImpl::Replacement> piEncryptionPseudoModelImpl::decrypt(
    std::span<const XFANode> nodes, EncryptionParams& params)
{
    std::vector<Replacement> made = XFAEncryptionPseudoModelImpl::decrypt(nodes, params);
    if (params.interactive)
        ShowSecurityInfoAlert(IDS_ENCRYPTION_DIALOGTITLE,
            made.empty() ? IDS_ENCRYPTION_DECRYPT_FAILURE : IDS_ENCRYPTION_DECRYPT_SUCCESS,
            made.empty() ? "QV_XMLDecryptionFailure_Lg_N.png" : "QV_XMLDecryptionSuccess_Lg_N.png");
    return made;
}

bool piEncryptionPseudoModelImpl::refreshForm()
{
    const XFAFormModel form = GetXFAFormModel(getModel(), true);
    if (form)
        form->remerge();
    return form != nullptr;
}
