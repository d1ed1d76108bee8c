#pragma once

#include <cstdint>

// What people are told when a form's values fail its tests.
namespace XFACheckMessage {
enum Id : std::uint16_t {
    testFailed = 1245, // of older forms; a name stands before it
    valueMissing = 1246,
    notValid = 1249,
    needsValue = 1250,
    notSubmitted = 29463,
    moreMessages = 29470,
    notPrinted = 29478,
    notSaved = 29479,
    notExecuted = 29480,
};
}
