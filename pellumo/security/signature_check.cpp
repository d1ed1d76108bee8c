#include "pellumo/security/signature_check.h"

#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/field_locks.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/support/whole_file.h"

#include <climits>
#include <openssl/cms.h>
#include <openssl/err.h>

namespace pellumo::security {

using namespace model;

namespace {

// The bytes that a signature covers; nothing where the file doesn't have them.
std::optional<std::string> coveredBytes(CosObj signature, std::string_view file)
{
    const CosObj range = entryOf(signature, internAtom("ByteRange"));
    std::string covered;
    for (std::int32_t i = 0; i + 1 < lengthOf(range); i += 2) {
        const std::int32_t from = integerOr(itemOf(range, i), -1),
                           length = integerOr(itemOf(range, i + 1), -1);
        if (from < 0 || length < 0 || static_cast<std::size_t>(from) > file.size()
            || static_cast<std::size_t>(length) > file.size() - static_cast<std::size_t>(from)
            || covered.size() + static_cast<std::size_t>(length) > INT_MAX)
            return std::nullopt;
        covered += file.substr(static_cast<std::size_t>(from), static_cast<std::size_t>(length));
    }
    return covered;
}

bool isMismatch(unsigned long error)
{
    const int reason = ERR_GET_REASON(error);
    return ERR_GET_LIB(error) == ERR_LIB_CMS
        && (reason == CMS_R_VERIFICATION_FAILURE || reason == CMS_R_CONTENT_VERIFY_ERROR);
}

bool isBroken(CosObj signature, std::string_view file)
{
    const Atom format = nameOf(entryOf(signature, internAtom("SubFilter")));
    if (format != internAtom("adbe.pkcs7.detached") && format != internAtom("ETSI.CAdES.detached"))
        return false;
    const std::string_view value = model::bytesOf(entryOf(signature, "Contents"_atom));
    const unsigned char* position = bytesOf(value);
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message{
        d2i_CMS_ContentInfo(nullptr, &position, static_cast<long>(value.size()))};
    if (!message)
        return false;
    const std::optional<std::string> covered = coveredBytes(signature, file);
    if (!covered)
        return true;
    const Owned<BIO, BIO_free_all> content{
        BIO_new_mem_buf(covered->data(), static_cast<int>(covered->size()))};
    ERR_clear_error();
    if (CMS_verify(message.get(), nullptr, nullptr, content.get(), nullptr,
            CMS_BINARY | CMS_NO_SIGNER_CERT_VERIFY))
        return false;
    bool isOther = false;
    while (const unsigned long error = ERR_get_error())
        isOther |= isMismatch(error);
    return isOther;
}

}

std::vector<std::string> findBrokenSignatures(PDDoc document)
{
    std::vector<std::string> broken;
    const HostFile file = getDocFile(document);
    if (!file || !isSignedAnywhere(document))
        return broken;
    struct Search {
        const std::string file;
        std::vector<std::string>& broken;
    } search{readWholeFile(file), broken};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            if (isSigFieldSigned(owner, field, nullptr) && isBroken(signatureOf(field), own.file))
                own.broken.push_back(fullNameOf(field));
            return true;
        },
        &search);
    return broken;
}

}
