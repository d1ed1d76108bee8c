#pragma once

#include <cstdint>

// What goes wrong in signing and encrypting. The numbers are the keys of the texts.
namespace SecurityError {
enum Id : std::uint16_t {
    unknownDigestMethod = 1238,
    unknownSignatureMethod = 1239,
    sharedSecretNotSupported = 1240,
    cannotEncrypt = 1253,
    cannotDecrypt = 1254,
    serviceFailed = 29356,
    unknownCanonicalisation = 30508,
    signatureNeedsElement = 30509,
    idOfOtherElement = 30517,
    cannotWriteEncryptedData = 30518,
    cannotReadEncryptedData = 30519,
    noFittingKey = 30520,
};
}
