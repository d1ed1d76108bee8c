/*
 * Computes digests and HMACs, makes and checks signatures over bytes, and converts DSA signatures
 * between DER and the pair of fixed-length numbers that XML signatures use. Digest names go
 * through one lookup, so a null or unknown name makes each operation fail. A public key from a
 * cabinet is built for a single check, which then takes the same path as a key that a caller
 * already holds. Results that go to a caller's pointers are handed out in the last step, so an
 * earlier failure hands out nothing.
 */
#include "pellumo/security/cabinets.h"
#include "pellumo/security/openssl.h"
#include "pellumo/security/security.h"

#include <openssl/core_names.h>
#include <openssl/dsa.h>
#include <openssl/param_build.h>

// Digests, and the signatures that stand on them.

namespace pellumo::security {
namespace {

using DigestContext = Owned<EVP_MD_CTX, EVP_MD_CTX_free>;
using Number = Owned<BIGNUM, BN_free>;
using DSAValue = Owned<DSA_SIG, DSA_SIG_free>;

// Bytes of r and of s when the order Q has 160 bits, so an XML signature value takes 2 * 20 = 40.
constexpr std::size_t dsaNumberLength = 20;
// In bytes, so 32768 bits. It also keeps sizes well inside the int that numberOf() casts them to.
constexpr std::size_t maximumKeyPartLength = 4096; // twice what OpenSSL computes with

// Takes the bytes as an unsigned number with the highest byte first: 01 00 01 gives 65537.
Number numberOf(std::string_view bytes)
{
    return Number{BN_bin2bn(bytesOf(bytes), static_cast<int>(bytes.size()), nullptr)};
}

struct KeyPart {
    const char* inCabinet;
    const char* parameter;
};

// Gives a null key when a part is empty or too long, or when OpenSSL makes no key of the parts.
Key makePublicKey(const char* type, HostCab cabinet, std::initializer_list<KeyPart> parts)
{
    const Owned<OSSL_PARAM_BLD, OSSL_PARAM_BLD_free> builder{OSSL_PARAM_BLD_new()};
    // The builder keeps pointers to the numbers, not copies, until OSSL_PARAM_BLD_to_param() has
    // run, so they have to outlive the loop. Growth of the vector moves their owners, not the
    // numbers themselves.
    std::vector<Number> numbers;
    for (const auto& [inCabinet, parameter] : parts) {
        const std::string_view bytes = binaryAt(cabinet, inCabinet);
        if (!builder || bytes.empty() || bytes.size() > maximumKeyPartLength)
            return nullptr;
        OSSL_PARAM_BLD_push_BN(
            builder.get(), parameter, numbers.emplace_back(numberOf(bytes)).get());
    }
    const Owned<OSSL_PARAM, OSSL_PARAM_free> parameters{OSSL_PARAM_BLD_to_param(builder.get())};
    const KeyContext context{EVP_PKEY_CTX_new_from_name(nullptr, type, nullptr)};
    EVP_PKEY* key = nullptr;
    if (parameters && context && EVP_PKEY_fromdata_init(context.get()) == 1)
        EVP_PKEY_fromdata(context.get(), &key, EVP_PKEY_PUBLIC_KEY, parameters.get());
    return Key{key};
}

}

const EVP_MD* findDigest(const char* name)
{
    return name ? EVP_get_digestbyname(name) : nullptr;
}

// A DSA key gives DER here, which dsaSignatureToXML() turns into the form for XML.
std::optional<std::string> signWithKey(EVP_PKEY& key, const char* digestName, std::string_view data)
{
    const DigestContext context{EVP_MD_CTX_new()};
    const EVP_MD* digest = findDigest(digestName);
    // The most that the key can need. DER of a DSA signature is often shorter, so OpenSSL corrects
    // length and the rest is cut off.
    std::string value(static_cast<std::size_t>(EVP_PKEY_get_size(&key)), '\0');
    std::size_t length = value.size();
    if (!context || !digest
        || EVP_DigestSignInit(context.get(), nullptr, digest, nullptr, &key) != 1
        || EVP_DigestSign(context.get(), roomOf(value), &length, bytesOf(data), data.size()) != 1)
        return std::nullopt;
    return value.substr(0, length);
}

// The key may be null, as makePublicKey() can return that: canSignXML() then ends the chain.
// OpenSSL may report errors by negative numbers, so results are compared with 1 and not just
// tested for truth.
bool verifyWithKey(
    EVP_PKEY* key, const char* digestName, std::string_view data, std::string_view signature)
{
    const DigestContext context{EVP_MD_CTX_new()};
    const EVP_MD* digest = findDigest(digestName);
    return canSignXML(key) && context && digest
        && EVP_DigestVerifyInit(context.get(), nullptr, digest, nullptr, key) == 1
        && EVP_DigestVerify(
               context.get(), bytesOf(signature), signature.size(), bytesOf(data), data.size())
        == 1;
}

// A DSA key with a 256-bit Q has an order of 32 bytes and is refused, since its r and s wouldn't
// fit the 20 bytes each that the XML form has.
bool canSignXML(const EVP_PKEY* key)
{
    if (!key || !EVP_PKEY_is_a(key, "DSA"))
        return key && EVP_PKEY_is_a(key, "RSA");
    // Being null, it makes OpenSSL allocate the number, which is then ours to free.
    BIGNUM* order = nullptr;
    EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_FFC_Q, &order);
    const Number owned{order};
    return order && BN_num_bytes(order) == dsaNumberLength;
}

bool digest(const char* data, std::size_t length, char** result, std::size_t* resultLength,
    const char* name)
{
    const EVP_MD* method = findDigest(name);
    // Room for the longest digest; SHA-256 fills 32 bytes of it, and just those are handed out.
    std::string value(EVP_MAX_MD_SIZE, '\0');
    unsigned size = 0;
    return method && EVP_Digest(data, length, roomOf(value), &size, method, nullptr)
        && handOut({value.data(), size}, result, resultLength);
}

bool hmac(const char* name, const char* key, std::size_t keyLength, const char* data,
    std::size_t length, char** mac, std::size_t* macLength)
{
    std::string value(EVP_MAX_MD_SIZE, '\0');
    std::size_t size = 0;
    return findDigest(name)
        && EVP_Q_mac(nullptr, "HMAC", nullptr, name, nullptr, key, keyLength,
            bytesOf({data, length}), length, roomOf(value), value.size(), &size)
        && handOut({value.data(), size}, mac, macLength);
}

// An RSA key is preferred when the cabinet has both kinds. A DSA signature has to be DER by now,
// so one from XML goes through dsaSignatureFromXML() first.
bool verifyWithPublicKey(const char* signature, std::size_t signatureLength, const char* data,
    std::size_t length, const char* digestName, HostCab cabinet)
{
    const HostCab rsa = cabinetAt(cabinet, "RSA_PubKey");
    const Key key = rsa ? makePublicKey("RSA", rsa,
                        {{"Modulus", OSSL_PKEY_PARAM_RSA_N}, {"Exponent", OSSL_PKEY_PARAM_RSA_E}})
                        : makePublicKey("DSA", cabinetAt(cabinet, "DSA_PubKey"),
                            {{"P", OSSL_PKEY_PARAM_FFC_P}, {"Q", OSSL_PKEY_PARAM_FFC_Q},
                                {"G", OSSL_PKEY_PARAM_FFC_G}, {"Y", OSSL_PKEY_PARAM_PUB_KEY}});
    return verifyWithKey(key.get(), digestName, {data, length}, {signature, signatureLength});
}

bool dsaSignatureToXML(
    const char* value, std::size_t length, char** converted, std::size_t* convertedLength)
{
    // OpenSSL moves this pointer past what it has read.
    const unsigned char* position = bytesOf({value, length});
    const DSAValue read{d2i_DSA_SIG(nullptr, &position, static_cast<long>(length))};
    if (!read)
        return false;
    const BIGNUM* r = nullptr;
    const BIGNUM* s = nullptr;
    DSA_SIG_get0(read.get(), &r, &s);
    std::string both(2 * dsaNumberLength, '\0');
    // Each number is filled up with zeros in front, so r = 1 becomes nineteen zero bytes and 01. A
    // number of more than 20 bytes makes this fail.
    return BN_bn2binpad(r, roomOf(both), dsaNumberLength) > 0
        && BN_bn2binpad(s, roomOf(both) + dsaNumberLength, dsaNumberLength) > 0
        && handOut(both, converted, convertedLength);
}

bool dsaSignatureFromXML(
    const char* value, std::size_t length, char** converted, std::size_t* convertedLength)
{
    // It takes over both numbers in DSA_SIG_set0(), which is why they are released there.
    const DSAValue made{DSA_SIG_new()};
    return length == 2 * dsaNumberLength && made
        && DSA_SIG_set0(made.get(), numberOf({value, dsaNumberLength}).release(),
            numberOf({value + dsaNumberLength, dsaNumberLength}).release())
        && handOut(encode(made.get(), i2d_DSA_SIG), converted, convertedLength);
}

}
