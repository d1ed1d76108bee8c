/*
 * Encrypts a file for the holder of one certificate and attaches the result to a PDF document. The
 * bytes go from the file into a CMS message in DER, and from there into the document under the
 * given name.
 */
#include "pellumo/model/file_specs.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/security/certificate.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"
#include "pellumo/support/path_record.h"
#include "pellumo/support/support.h"
#include "pellumo/support/whole_file.h"

#include <openssl/cms.h>

namespace pellumo::security {
namespace {

// CMS enveloped data in DER; empty when the certificate's key can't receive.
std::string envelop(std::string_view bytes, const Certificate& recipient)
{
    const Owned<BIO, BIO_free> input{BIO_new_mem_buf(bytes.data(), static_cast<int>(bytes.size()))};
    // CMS_PARTIAL leaves the message open, so that the recipient can be added before CMS_final
    // encrypts the content. CMS_BINARY keeps the bytes as they are; without it line ends would be
    // converted as in text.
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message{
        CMS_encrypt(nullptr, nullptr, EVP_aes_256_cbc(), CMS_BINARY | CMS_PARTIAL)};
    const bool isMade = input && message
        && CMS_add1_recipient_cert(message.get(), recipient.get(), 0)
        && CMS_final(message.get(), input.get(), nullptr, CMS_BINARY);
    return isMade ? encode(message.get(), i2d_CMS_ContentInfo) : std::string();
}

std::string readFileAt(HostText location)
{
    const FileSystem fileSystem = support::getDefaultFileSystem();
    const std::unique_ptr<PathRecord> path{
        support::createPath(fileSystem, "DIPathWithASText"_atom, location, nullptr)};
    return readWholeFile(fileSystem, path.get());
}

}

bool buildSecureEnvelope(
    HostText name, HostText location, const char* certificate, std::int32_t length, PDDoc envelope)
{
    const auto recipient = Certificate::fromDER({certificate, static_cast<std::size_t>(length)});
    // An unreadable certificate and a failed encryption both end as an empty string, and the
    // document is touched only after this test.
    const std::string sealed = recipient ? envelop(readFileAt(location), *recipient) : "";
    if (sealed.empty())
        return false;
    model::attachBytes(envelope, name, sealed);
    return true;
}

}
