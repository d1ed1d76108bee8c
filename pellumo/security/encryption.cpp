/*
 * Encrypts and decrypts data with a block cipher, and the key of that data with RSA for the holder
 * of a certificate. encryptData makes a fresh key and hands it out beside the ciphertext;
 * encryptKey wraps such a key for one recipient. The way back is decryptKey, which needs a digital
 * ID found here and the person's consent, and then decryptData. chooseRecipients lets the person
 * pick the certificates and the cipher beforehand. Results leave through handOut, and each
 * function reports failure as false.
 */
#include "pellumo/security/cabinets.h"
#include "pellumo/security/identities.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"
#include "pellumo/ui/dialogs.h"

#include <algorithm>
#include <openssl/rand.h>
#include <openssl/rsa.h>

namespace pellumo::security {
namespace {

constexpr std::size_t maximumDataLength = 1 << 30; // OpenSSL counts with an int

// In CBC mode, whose initialisation vector is one block.
struct BlockCipher {
    // The caller must give a key and a vector of the cipher's lengths and an input of whole
    // blocks. No lengths of key and vector are passed on, so OpenSSL reads as many bytes as the
    // cipher needs.
    const EVP_CIPHER* cipher;

    std::size_t keyLength() const
    {
        return static_cast<std::size_t>(EVP_CIPHER_get_key_length(cipher));
    }
    std::size_t blockLength() const
    {
        return static_cast<std::size_t>(EVP_CIPHER_get_block_size(cipher));
    }

    // Whole blocks: the padding is the caller's.
    bool run(bool encrypts, std::string_view key, std::string_view vector, std::string_view input,
        unsigned char* output) const
    {
        const Owned<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free> context{EVP_CIPHER_CTX_new()};
        int written = 0;
        // Without padding, OpenSSL holds no last block back, so one update writes as many bytes as
        // it reads and no final call is needed. The output needs room for just that, and may be
        // the input itself.
        return context
            && EVP_CipherInit_ex(
                context.get(), cipher, nullptr, bytesOf(key), bytesOf(vector), encrypts)
            && EVP_CIPHER_CTX_set_padding(context.get(), 0)
            && EVP_CipherUpdate(
                context.get(), output, &written, bytesOf(input), static_cast<int>(input.size()));
    }
};

std::optional<BlockCipher> findCipher(CipherIndex index)
{
    // The index goes straight into this array, so its order must be that of CipherIndex, with none
    // behind the last cipher.
    constexpr std::array ciphers{
        EVP_aes_256_cbc, EVP_aes_192_cbc, EVP_aes_128_cbc, EVP_des_ede3_cbc};
    if (index >= CipherIndex::none)
        return std::nullopt;
    return BlockCipher{ciphers[static_cast<std::size_t>(index)]()};
}

// Both ways of key transport are RSA encryption, so a certificate with another kind of key, or
// with none that can be read, can't take part.
bool isRSA(const Certificate& certificate)
{
    return certificate.publicKey() && EVP_PKEY_is_a(certificate.publicKey(), "RSA");
}

// OAEP digests with SHA-1, as OpenSSL does unless it is told otherwise.
bool transportKey(bool encrypts, KeyTransportIndex transport, EVP_PKEY* key, std::string_view input,
    char** output, std::size_t* outputLength)
{
    const KeyContext context{EVP_PKEY_CTX_new(key, nullptr)};
    // The room is as large as the RSA modulus, 256 bytes for 2048 bits. Decryption usually gives
    // less, such as 32 bytes for an AES-256 key; OpenSSL then sets length to the true count, and
    // only that much is handed out.
    Secret result{std::string(static_cast<std::size_t>(EVP_PKEY_get_size(key)), '\0')};
    std::size_t length = result.bytes.size();
    return context && (encrypts ? EVP_PKEY_encrypt_init : EVP_PKEY_decrypt_init)(context.get()) == 1
        && EVP_PKEY_CTX_set_rsa_padding(context.get(),
               transport == KeyTransportIndex::rsa15 ? RSA_PKCS1_PADDING : RSA_PKCS1_OAEP_PADDING)
        == 1
        && (encrypts ? EVP_PKEY_encrypt : EVP_PKEY_decrypt)(
               context.get(), roomOf(result.bytes), &length, bytesOf(input), input.size())
        == 1
        && handOut({result.bytes.data(), length}, output, outputLength);
}

bool mayDecryptWith(const Identity& identity)
{
    const ui::Alert question{.title = "Decrypt",
        .message
        = "The form wants to decrypt data with your digital ID \"" + identity.name() + "\".",
        .icon = 2,
        .buttons = {"Decrypt", "Cancel"}};
    return ui::person().answerAlert(question).button == 1;
}

// The ciphers that the form names are offered first.
std::optional<CipherIndex> chooseCipher(HostCab methods)
{
    const auto indexOf = [](const std::string& name) {
        // A name that isn't found gives the index behind the last one, which has to equal
        // CipherIndex::none for the filter below to drop it.
        return CipherIndex(std::ranges::find(cipherNames, name) - std::begin(cipherNames));
    };
    std::vector<std::string> names = textsIn(methods);
    // The built-in names join those of the form unless it names some and sets the flag. If it then
    // names only unknown ciphers, no option is left and nothing can be chosen.
    if (names.empty() || !hasFlag(methods, 1))
        names.insert(names.end(), std::begin(cipherNames), std::end(cipherNames));
    std::vector<std::string> options;
    for (const std::string& name : names) {
        if (indexOf(name) != CipherIndex::none && std::ranges::count(options, name) == 0)
            options.push_back(name);
    }
    if (options.empty())
        return std::nullopt;
    // A single option is taken without a question.
    const auto chosen
        = options.size() == 1 ? 0 : askForOne("How is the data to be encrypted?", options);
    return chosen ? std::optional{indexOf(options[*chosen])} : std::nullopt;
}

}

bool encryptData(CipherIndex index, const char* plaintext, std::size_t length, char** data,
    std::size_t* dataLength, char** key, std::size_t* keyLength)
{
    const auto cipher = findCipher(index);
    if (!cipher || length > maximumDataLength)
        return false;
    const std::size_t block = cipher->blockLength();
    // Between one byte and a whole block, never zero, because the reader always takes some off.
    // With blocks of 16, 20 bytes get 12 more and 32 bytes get 16.
    const std::size_t padding = block - length % block;
    Secret secret{std::string(cipher->keyLength(), '\0')};
    std::string bytes;
    // Room for everything at once, so that the string doesn't move while it grows and leave
    // plaintext behind in freed memory.
    bytes.reserve(block + length + padding);
    bytes.append(block, '\0').append(plaintext, length).append(padding, static_cast<char>(padding));
    // The view sees the random vector although it is made earlier, since RAND_bytes writes into
    // the same memory and the string no longer changes its size. The order of the calls below
    // matters: the vector must be filled before run reads it. Encryption then overwrites the
    // padded plaintext in place.
    const std::string_view view = bytes;
    return RAND_priv_bytes(roomOf(secret.bytes), static_cast<int>(secret.bytes.size())) == 1
        && RAND_bytes(roomOf(bytes), static_cast<int>(block)) == 1
        && cipher->run(
            true, secret.bytes, view.substr(0, block), view.substr(block), roomOf(bytes) + block)
        && handOut(bytes, data, dataLength) && handOut(secret.bytes, key, keyLength);
}

bool decryptData(CipherIndex index, const char* data, std::size_t length, const char* key,
    std::size_t keyLength, char** plaintext, std::size_t* plaintextLength)
{
    const auto cipher = findCipher(index);
    if (!cipher || keyLength != cipher->keyLength())
        return false;
    const std::size_t block = cipher->blockLength();
    // One block is the vector, and padding makes at least one more of data, so less than two can't
    // be right. This check also keeps length - block from wrapping round and the plaintext from
    // being empty where back() is used.
    if (length < 2 * block || length % block != 0 || length > maximumDataLength)
        return false;
    Secret plain{std::string(length - block, '\0')};
    if (!cipher->run(false, {key, keyLength}, {data, block}, {data + block, length - block},
            roomOf(plain.bytes)))
        return false;
    // XML Encryption fixes only the last byte of the padding; OpenSSL would check them all.
    const std::size_t padding = static_cast<unsigned char>(plain.bytes.back());
    // From 48 bytes with blocks of 16 come 32 of plaintext; a last byte of 12 leaves 20. A count
    // of zero or above the block's length means a wrong key or damaged data.
    return padding >= 1 && padding <= block
        && handOut({plain.bytes.data(), plain.bytes.size() - padding}, plaintext, plaintextLength);
}

bool encryptKey(KeyTransportIndex transport, const char* key, std::size_t length, const char* bytes,
    std::size_t certificateLength, char** encryptedKey, std::size_t* encryptedLength)
{
    const auto certificate = Certificate::fromDER({bytes, certificateLength});
    return transport < KeyTransportIndex::none && certificate && isRSA(*certificate)
        && transportKey(true, transport, certificate->publicKey(), {key, length}, encryptedKey,
            encryptedLength);
}

bool decryptKey(KeyTransportIndex transport, const char* encryptedKey, std::size_t length,
    const char* bytes, std::size_t certificateLength, char** key, std::size_t* keyLength, bool)
{
    const auto certificate = Certificate::fromDER({bytes, certificateLength});
    if (transport >= KeyTransportIndex::none || !certificate || !isRSA(*certificate))
        return false;
    const std::vector<Identity> identities = findIdentities();
    // The digital ID is sought before the person is asked, so no question comes up for a
    // certificate whose key isn't here.
    const auto identity = std::ranges::find(identities, *certificate, &Identity::certificate);
    if (identity == identities.end() || !mayDecryptWith(*identity))
        return false;
    const PrivateKey own = unlock(*identity);
    if (!own.problem.empty())
        ui::showNote(own.problem);
    return own.key
        && transportKey(false, transport, own.key.get(), {encryptedKey, length}, key, keyLength);
}

bool chooseRecipients(HostCab specification, HostCab result, CipherIndex* cipher)
{
    // Recipients whom the form names needn't be known here.
    const HostCab filter = cabinetAt(specification, "certspec");
    // The form's certificates come first and so head the list. All known ones are also handed to
    // meets, together with the filter.
    std::vector<Certificate> known = certificatesIn(cabinetAt(filter, "subject"));
    std::ranges::move(findKnownCertificates(), std::back_inserter(known));
    std::vector<Certificate> candidates;
    ui::Choice choice{.question = "Who is to read the encrypted data?", .several = true};
    for (const Certificate& certificate : known) {
        if (isRSA(certificate) && certificate.meets(filter, known)
            && std::ranges::count(candidates, certificate) == 0) {
            // Candidates and options grow together, because the answer is a list of positions that
            // must fit both.
            candidates.push_back(certificate);
            choice.options.push_back(certificate.subject());
        }
    }
    if (candidates.empty())
        return false;

    std::vector<std::size_t> chosen = ui::person().choose(choice);
    std::erase_if(chosen, [&](std::size_t index) { return index >= candidates.size(); });
    const auto method = chosen.empty()
        ? std::nullopt
        : chooseCipher(cabinetAt(specification, "encryptionMethods"));
    if (!method)
        return false;
    // Nothing is written to the result or the cipher until both questions are answered, so a
    // cancelled choice leaves them as they were.
    for (const std::size_t index : chosen)
        putBinary(result, nullptr, candidates[index].toDER());
    *cipher = *method;
    return true;
}

}
