/*
 * Finds the key of an encrypted document and uses it on the document's strings and streams.
 * Encryption::open has qpdf try the password on a tiny file built around the Encrypt dictionary,
 * and takes over the file key, the methods and whether the owner's password matched. From then on
 * qpdf is not needed: decrypt and encrypt get a key for the object from objectKey and run the RC4
 * written out here or the AES of OpenSSL. encryptData gives callers the bare RC4 with a key of
 * their own.
 */
#include "pellumo/cos/encryption.h"

#include "pellumo/api/ascii.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/support/secret.h"

// The qpdf headers look at this when they are included, so it has to stand before them.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QUtil.hh>

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <unicode/unistr.h>
#include <unicode/usprep.h>

#include <array>
#include <cstdio>
#include <utility>

namespace pellumo::cos {
namespace {

// Also the length of the initialization vector, and the most that padding adds.
constexpr std::size_t aesBlock = 16;

// Its own inverse. OpenSSL has it only in a module that many systems don't install.
std::string rc4(const std::string& key, std::string bytes)
{
    std::array<unsigned char, 256> state;
    for (unsigned i = 0; i < state.size(); ++i)
        state[i] = static_cast<unsigned char>(i);
    for (unsigned i = 0, j = 0; i < state.size(); ++i) {
        // A short key is repeated over the 256 steps. An empty one would divide by zero:
        // encryptData refuses it, and objectKey adds five bytes or more before it hashes.
        j = (j + state[i] + static_cast<unsigned char>(key[i % key.size()])) & 0xFF;
        std::swap(state[i], state[j]);
    }
    unsigned i = 0, j = 0;
    for (char& byte : bytes) {
        i = (i + 1) & 0xFF;
        j = (j + state[i]) & 0xFF;
        std::swap(state[i], state[j]);
        byte = static_cast<char>(byte ^ state[(state[i] + state[j]) & 0xFF]);
    }
    return bytes;
}

// The bytes start with the initialization vector. False when they are no whole blocks or their
// padding is wrong.
bool aes(const std::string& key, const std::string& bytes, bool encrypt, std::string& result)
{
    using Context = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;
    const Context context{EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free};
    const auto cipher = key.size() == 32 ? EVP_aes_256_cbc() : EVP_aes_128_cbc();
    const auto in = reinterpret_cast<const unsigned char*>(bytes.data());
    // Padding adds at most a block, and the vector is not part of the output. With 16 + 20 bytes
    // to encrypt, there is room for 52 and 32 are filled.
    result.resize(bytes.size() + aesBlock);
    const auto out = reinterpret_cast<unsigned char*>(result.data());
    int length = 0, last = 0;
    // The first block is the vector and the rest the data, so fewer than sixteen bytes would make
    // the length wrap around. Decrypt checks for that, and encrypt puts a vector in front.
    const bool done = EVP_CipherInit_ex(context.get(), cipher, nullptr,
                          reinterpret_cast<const unsigned char*>(key.data()), in, encrypt)
        && EVP_CipherUpdate(
            context.get(), out, &length, in + aesBlock, static_cast<int>(bytes.size() - aesBlock))
        && EVP_CipherFinal_ex(context.get(), out + length, &last);
    // If the final step fails, last is still 0 and the result is what the update step gave.
    result.resize(static_cast<std::size_t>(length + last));
    return done;
}

// With one spelling for what looks alike (RFC 4013); one that can't be had so stays as it is.
std::string prepare(const std::string& password)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UStringPrepProfile, decltype(&usprep_close)> profile{
        usprep_openByType(USPREP_RFC4013_SASLPREP, &error), usprep_close};
    const icu::UnicodeString typed = icu::UnicodeString::fromUTF8(password);
    constexpr std::int32_t longestGrowth = 18; // of a character in compatibility form
    // Four UTF-16 units get room for 73. The extra one keeps the buffer from being empty for an
    // empty password.
    std::u16string prepared(static_cast<std::size_t>(typed.length() * longestGrowth + 1), u'\0');
    const std::int32_t length = U_FAILURE(error)
        ? 0
        : usprep_prepare(profile.get(), typed.getBuffer(), typed.length(), prepared.data(),
            static_cast<std::int32_t>(prepared.size()), USPREP_ALLOW_UNASSIGNED, nullptr, &error);
    std::string result;
    // Opening the profile and applying it share one error code, so a failure of either gives back
    // the password as typed.
    return U_FAILURE(error) ? password
                            : icu::UnicodeString{prepared.data(), length}.toUTF8String(result);
}

// A file with nothing in it but the encryption, for qpdf to open.
std::string fileWith(const std::string& encryptDictionary, const std::string& id)
{
    std::string file = "%PDF-1.7\n";
    std::string table = "xref\n0 3\n0000000000 65535 f \n";
    const auto add = [&](const std::string& object) {
        char entry[32];
        // The size before the object is added is its offset: the first follows the nine bytes of
        // the header line and gets 0000000009. Each entry must be twenty bytes long, hence the
        // space before the line end.
        std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
        table += entry;
        file += object;
    };
    add("1 0 obj\n<</Type/Catalog>>\nendobj\n");
    add("2 0 obj\n" + encryptDictionary + "\nendobj\n");
    const std::size_t start = file.size();
    // The key depends on the first identifier alone, so the same one can stand in both places. In
    // hexadecimal, no byte of it can upset the syntax.
    file += table + "trailer\n<</Size 3/Root 1 0 R/Encrypt 2 0 R/ID[";
    for (int i = 0; i < 2; ++i)
        file += '<' + toHex(id) + '>';
    return file + "]>>\nstartxref\n" + std::to_string(start) + "\n%%EOF\n";
}

Encryption::Method methodOf(QPDF::encryption_method_e method)
{
    switch (method) {
    case QPDF::e_rc4:
        return Encryption::Method::rc4;
    case QPDF::e_aes:
        return Encryption::Method::aes;
    case QPDF::e_aesv3:
        return Encryption::Method::aes256;
    default:
        return Encryption::Method::none;
    }
}

}

// Tries one spelling of the password after the other, each with a fresh QPDF, and stops at the
// first that opens the file. When none does, the result is null and `failure` tells how the last
// one failed.
std::unique_ptr<Encryption> Encryption::open(const std::string& dictionary, const std::string& id,
    const std::string& password, Failure& failure)
{
    const std::string file = fileWith(dictionary, id);
    // Which bytes an accented letter has depends on who encrypted the document, and when. As ISO
    // 32000-2 has it comes first.
    std::vector<support::Secret> candidates;
    if (const std::string prepared = prepare(password); prepared != password)
        candidates.emplace_back(prepared);
    for (std::string& repaired : QUtil::possible_repaired_encodings(password)) {
        candidates.emplace_back(repaired);
        support::wipe(repaired);
    }
    for (const support::Secret& candidate : candidates) {
        QPDF qpdf;
        qpdf.setSuppressWarnings(true);
        // The file around the dictionary is well formed, so there is nothing to rebuild, and a
        // failure points to the encryption or the password.
        qpdf.setAttemptRecovery(false);
        try {
            qpdf.processMemoryFile(
                "encryption", file.data(), file.size(), candidate.text().c_str());
        } catch (const QPDFExc& error) {
            failure = error.getErrorCode() == qpdf_e_password ? Failure::wrongPassword
                                                              : Failure::unsupported;
            continue;
        } catch (const std::exception&) {
            failure = Failure::unsupported;
            continue;
        }
        auto encryption = std::make_unique<Encryption>();
        int revision, permissions, version;
        QPDF::encryption_method_e stream, string, attachment;
        qpdf.isEncrypted(revision, permissions, version, stream, string, attachment);
        encryption->key_ = qpdf.getEncryptionKey();
        // Before version 4 there was one method, and qpdf names none.
        encryption->streamMethod_ = version < 4 ? Method::rc4 : methodOf(stream);
        encryption->stringMethod_ = version < 4 ? Method::rc4 : methodOf(string);
        // Where the owner has no password, nobody has shown to be him.
        encryption->isOwner_ = !candidate.text().empty() && qpdf.ownerPasswordMatched();
        failure = Failure::none;
        return encryption;
    }
    return nullptr;
}

std::string Encryption::objectKey(
    Method method, std::uint32_t number, std::uint16_t generation) const
{
    // AES-256 uses the file key for all objects; the other methods have a key for each object.
    if (method == Method::aes256)
        return key_;
    std::string seed = key_;
    // The low three bytes of the number and both of the generation, lowest first: object 300 of
    // generation 0 adds 2C 01 00 00 00.
    for (const unsigned part : {number, number >> 8, number >> 16, unsigned{generation},
             static_cast<unsigned>(generation >> 8)})
        seed += static_cast<char>(part);
    if (method == Method::aes)
        seed += "sAlT";
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    if (!EVP_Digest(seed.data(), seed.size(), digest, &length, EVP_md5(), nullptr))
        raiseError(errNotSupported, "MD5 is not available, and this document's keys need it");
    // Five bytes more than the file key, but no more than the 16 of MD5: a key of 5 bytes gives
    // 10, one of 16 gives 16.
    return {reinterpret_cast<char*>(digest), std::min<std::size_t>(key_.size() + 5, length)};
}

std::string Encryption::decrypt(
    Method method, std::string bytes, std::uint32_t number, std::uint16_t generation) const
{
    if (method == Method::none)
        return bytes;
    const std::string key = objectKey(method, number, generation);
    if (method == Method::rc4)
        return rc4(key, std::move(bytes));
    // Too short to hold even the vector, so it comes back unchanged.
    if (bytes.size() < aesBlock)
        return bytes;
    std::string result;
    // Some producers leave the padding out or cut the data short; what came out is still the text.
    aes(key, bytes, false, result);
    return result;
}

std::string Encryption::encrypt(
    Method method, std::string bytes, std::uint32_t number, std::uint16_t generation) const
{
    if (method == Method::none)
        return bytes;
    const std::string key = objectKey(method, number, generation);
    if (method == Method::rc4)
        return rc4(key, std::move(bytes));
    std::string vector(aesBlock, '\0');
    std::string result;
    // A new random vector for each call keeps equal texts from giving equal bytes. It is returned
    // in front, where decrypt looks for it, so 20 bytes become 16 + 32 = 48; with RC4 the length
    // stays.
    if (RAND_bytes(reinterpret_cast<unsigned char*>(vector.data()), aesBlock) != 1
        || !aes(key, vector + bytes, true, result))
        raiseError(errGeneral, "encryption failed");
    return vector + result;
}

void encryptData(
    const void* bytes, std::int32_t count, void* out, const void* key, std::int32_t keyLength)
{
    if (count < 0 || keyLength < 1)
        raiseError(errBadParameter);
    const auto copy = [](const void* start, std::int32_t length) {
        return std::string(static_cast<const char*>(start), static_cast<std::size_t>(length));
    };
    // The work is done on copies, so `out` may be the buffer that `bytes` points to. Exactly
    // `count` bytes are written, with no terminator.
    rc4(copy(key, keyLength), copy(bytes, count))
        .copy(static_cast<char*>(out), static_cast<std::size_t>(count));
}

}
