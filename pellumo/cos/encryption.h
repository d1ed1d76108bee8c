#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace pellumo::cos {

// The key of an encrypted document and what it is used on.
class Encryption {
public:
    enum class Method : std::uint8_t { none, rc4, aes, aes256 };
    enum class Failure { none, wrongPassword, unsupported };

    // `dictionary` is the text of the Encrypt dictionary, `id` the first identifier of the
    // document.
    static std::unique_ptr<Encryption> open(const std::string& dictionary, const std::string& id,
        const std::string& password, Failure& failure);

    // Both keep what can't be decrypted as it is.
    std::string decrypt(
        Method method, std::string bytes, std::uint32_t number, std::uint16_t generation) const;
    std::string encrypt(
        Method method, std::string bytes, std::uint32_t number, std::uint16_t generation) const;

    Method stringMethod() const { return stringMethod_; }
    Method streamMethod() const { return streamMethod_; }
    bool isOwner() const { return isOwner_; }

private:
    std::string objectKey(Method method, std::uint32_t number, std::uint16_t generation) const;

    std::string key_;
    Method stringMethod_ = Method::none;
    Method streamMethod_ = Method::none;
    bool isOwner_ = false;
};

}
