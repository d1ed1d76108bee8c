#pragma once

#include "pellumo/api/ascii.h"
#include "pellumo/support/memory.h"

#include <memory>
#include <openssl/evp.h>
#include <optional>
#include <string>
#include <string_view>

namespace pellumo::security {

template <auto release> struct Release {
    template <class Object> void operator()(Object* object) const { release(object); }
};
template <class Object, auto release> using Owned = std::unique_ptr<Object, Release<release>>;
using Key = Owned<EVP_PKEY, EVP_PKEY_free>;
using KeyContext = Owned<EVP_PKEY_CTX, EVP_PKEY_CTX_free>;

inline const unsigned char* bytesOf(std::string_view text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}
inline unsigned char* roomOf(std::string& text)
{
    return reinterpret_cast<unsigned char*>(text.data());
}

// The DER of an object, by its i2d routine.
template <class Object>
std::string encode(const Object* object, int (*write)(const Object*, unsigned char**))
{
    std::string bytes(static_cast<std::size_t>(std::max(write(object, nullptr), 0)), '\0');
    unsigned char* position = roomOf(bytes);
    if (!bytes.empty())
        write(object, &position);
    return bytes;
}

// Bytes that nobody is to find in freed memory. They must not grow.
struct Secret {
    std::string bytes;

    ~Secret() { OPENSSL_cleanse(bytes.data(), bytes.size()); }
};

// True, for an entry to answer.
inline bool handOut(std::string_view bytes, char** copy, std::size_t* length)
{
    *copy = copyForCaller(bytes);
    *length = bytes.size();
    return true;
}

// By a name of digestName; null for any other.
const EVP_MD* findDigest(const char* name);
// RSA with PKCS #1 padding, or DSA with its value in DER.
std::optional<std::string> signWithKey(
    EVP_PKEY& key, const char* digestName, std::string_view data);
bool verifyWithKey(
    EVP_PKEY* key, const char* digestName, std::string_view data, std::string_view signature);
// Whether XML Signature has a form for what the key signs.
bool canSignXML(const EVP_PKEY* key);

}
