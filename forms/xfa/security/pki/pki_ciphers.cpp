/*
 * Passes digests, encryption and decryption to the host's cryptography service. The cipher methods
 * share one path: they map the identifier to the host's index, refuse empty input, call the
 * service and take its answer out of HostBytes, which wipes and frees the host's memory on return
 * or throw. They report failure by throwing, whereas digest() throws only for an unknown algorithm
 * and gives an empty string when the service fails.
 */
#include "forms/xfa/security/pki/host_pki.h"

#include "forms/xfa/security/base/security_error_ids.h"
#include "forms/xfa/security/pki/host_answers.h"
#include "pellumo/api/doravizur_urovar.h"

namespace {

void require(bool holds, std::uint16_t messageId)
{
    if (!holds)
        ThrowEngineError(messageId);
}

ByteBuffer take(const HostBytes& bytes, std::uint16_t messageId)
{
    // An answer without bytes counts as a failure, even if the service reports success.
    require(!bytes.view().empty(), messageId);
    return ByteBuffer(bytes.view());
}

}

std::string piXFAPellumoPKI::digest(std::string_view data, const xqElementImpl& digestMethod)
{
    const xqAtom uri = digestMethod.getAttribute("Algorithm"_xa);
    const auto code = FindDigestCode(uri);
    if (!code)
        ThrowEngineMessage(xqMessage(SecurityError::unknownDigestMethod, uri));
    HostBytes value;
    // Empty data is allowed, as a digest of nothing is well defined. So an empty result can only
    // mean failure, and callers must test for it.
    if (!DoravizurUrovar
        || !DoravizurUrovar.digest(
            data.data(), data.size(), &value.data, &value.length, digestName(*code)))
        return {};
    return std::string(value.view());
}

PKI_Base::Encrypted piXFAPellumoPKI::encryptData(xqAtom algorithm, std::string_view plaintext)
{
    const CipherIndex index = GetCipherIndex(algorithm);
    require(index != CipherIndex::none && !plaintext.empty(), SecurityError::cannotEncrypt);
    // The caller passes no key: the service hands one out along with the cipher text, and both are
    // needed to read the data again.
    HostBytes cipher;
    HostBytes key;
    require(DoravizurUrovar
            && DoravizurUrovar.encryptData(index, plaintext.data(), plaintext.size(), &cipher.data,
                &cipher.length, &key.data, &key.length),
        SecurityError::cannotEncrypt);
    // If the second take throws, the destructors still wipe both buffers.
    return {take(cipher, SecurityError::cannotEncrypt), take(key, SecurityError::cannotEncrypt)};
}

ByteBuffer piXFAPellumoPKI::encryptKey(
    xqAtom algorithm, const ByteBuffer& key, const ByteBuffer& certificate)
{
    const KeyTransportIndex index = GetKeyTransportIndex(algorithm);
    require(index != KeyTransportIndex::none && !key.isEmpty() && !certificate.isEmpty(),
        SecurityError::cannotEncrypt);
    // The key goes out encrypted for the certificate, by a key transport method; these have an
    // index of their own, apart from the ciphers.
    HostBytes encrypted;
    require(DoravizurUrovar
            && DoravizurUrovar.encryptKey(index, key.data(), key.length(), certificate.data(),
                certificate.length(), &encrypted.data, &encrypted.length),
        SecurityError::cannotEncrypt);
    return take(encrypted, SecurityError::cannotEncrypt);
}

ByteBuffer piXFAPellumoPKI::decryptKey(xqAtom algorithm, const ByteBuffer& encryptedKey,
    const ByteBuffer& certificate, bool interactive)
{
    const KeyTransportIndex index = GetKeyTransportIndex(algorithm);
    require(index != KeyTransportIndex::none && !encryptedKey.isEmpty() && !certificate.isEmpty(),
        SecurityError::cannotDecrypt);
    HostBytes key;
    // A refusal by the service has its own message here, apart from the one for unusable input or
    // an empty answer.
    require(DoravizurUrovar
            && DoravizurUrovar.decryptKey(index, encryptedKey.data(), encryptedKey.length(),
                certificate.data(), certificate.length(), &key.data, &key.length, interactive),
        SecurityError::noFittingKey);
    return take(key, SecurityError::cannotDecrypt);
}

ByteBuffer piXFAPellumoPKI::decryptData(
    xqAtom algorithm, const ByteBuffer& cipher, const ByteBuffer& key)
{
    const CipherIndex index = GetCipherIndex(algorithm);
    require(index != CipherIndex::none && !cipher.isEmpty() && !key.isEmpty(),
        SecurityError::cannotDecrypt);
    HostBytes plaintext;
    require(DoravizurUrovar
            && DoravizurUrovar.decryptData(index, cipher.data(), cipher.length(), key.data(),
                key.length(), &plaintext.data, &plaintext.length),
        SecurityError::cannotDecrypt);
    // Empty plaintext is an error here, which fits encryptData(), where it is refused.
    return take(plaintext, SecurityError::cannotDecrypt);
}
