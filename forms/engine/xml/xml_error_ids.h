#pragma once

#include <cstdint>

// What is wrong with XML, or with a change to it. The numbers are the keys of the texts.
namespace XMLError {
enum Id : std::uint16_t {
    invalidPlace = 30211,
    ofOtherDocument = 30212,
    readOnly = 30215,
    notAChild = 30216,
    idInUse = 30219,
    invalidTransformation = 30221,
    invalidName = 30222,
    malformed = 30308, // the texts of the parser's errors follow it by their codes
    transformationFailed = 30408,
    unboundPrefix = 30411,
    xpathFailed = 30412,
};
}
