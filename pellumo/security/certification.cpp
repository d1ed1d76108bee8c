#include "pellumo/cos/files.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/identities.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"

#include <algorithm>
#include <openssl/cms.h>

// The signature with which an author says what may be done with his document.

namespace pellumo::security {

using namespace model;

namespace {

CosObj permissionsOf(PDDoc document)
{
    return entryOf(cos::getDocRoot(getCosDoc(document)), "Perms"_atom);
}

bool isSignedBy(CosObj signature, const Certificate& certificate)
{
    const std::string_view value = model::bytesOf(entryOf(signature, "Contents"_atom));
    const unsigned char* position = bytesOf(value);
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message{
        d2i_CMS_ContentInfo(nullptr, &position, static_cast<long>(value.size()))};
    STACK_OF(CMS_SignerInfo)* signers = message ? CMS_get0_SignerInfos(message.get()) : nullptr;
    for (int i = 0; i < sk_CMS_SignerInfo_num(signers); ++i)
        if (CMS_SignerInfo_cert_cmp(sk_CMS_SignerInfo_value(signers, i), certificate.get()) == 0)
            return true;
    return false;
}

}

CosObj getCertificationField(PDDoc document)
{
    struct Search {
        CosObj signature;
        CosObj field = cos::getNullObject();
    } search{entryOf(permissionsOf(document), "DocMDP"_atom)};
    if (!isNull(search.signature))
        enumSigFields(
            document,
            [](PDDoc, CosObj field, void* data) {
                auto& wanted = *static_cast<Search*>(data);
                if (entryOf(field, "V"_atom) == wanted.signature)
                    wanted.field = field;
                return isNull(wanted.field);
            },
            &search);
    return search.field;
}

bool isOwnSignature(CosObj signature)
{
    return isDictionary(signature)
        && std::ranges::any_of(findIdentities(),
            [&](const Identity& identity) { return isSignedBy(signature, identity.certificate); });
}

bool canRemoveCertification(PDDoc document)
{
    return isOwnSignature(entryOf(permissionsOf(document), "DocMDP"_atom));
}

void removeCertification(PDDoc document)
{
    if (const CosObj field = getCertificationField(document); !isNull(field))
        clearSignature(document, field);
    if (const CosObj permissions = permissionsOf(document); isDictionary(permissions))
        cos::removeDictEntry(permissions, "DocMDP"_atom);
    bool hasOthers = false;
    enumSigFields(
        document,
        [](PDDoc signedDocument, CosObj field, void* found) {
            return !(*static_cast<bool*>(found) = isSigFieldSigned(signedDocument, field, nullptr));
        },
        &hasOthers);
    if (!hasOthers)
        cos::forgetSignatures(getCosDoc(document));
}

}
