#pragma once

#include "forms/xfa/dom/names/xfa_error_ids.h"

// What people are told when a form's values fail its tests.
namespace XFACheckMessage {
enum Id : std::uint16_t {
    testFailed = 1245, // of older forms; a name stands before it
    valueMissing = 1246,
    notValid = 1249,
    needsValue = 1250,
    notSubmitted = XFAError::notSubmitted,
    moreMessages = 29470,
    notPrinted = XFAError::notPrinted,
    notSaved = 29479,
    notExecuted = XFAError::notExecuted,
};
}
