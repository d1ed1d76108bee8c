#pragma once

#include "forms/xfa/form/model/services.h"

class piDocumentContext;

enum class XFATests : std::uint8_t { all, scriptsAlone };

// Tells the person of failed tests in the way that the form's configuration chooses. Null where
// nothing is tested.
std::unique_ptr<XFAValidateService> NewXFAValidation(
    piDocumentContext& form, XFATests tests = XFATests::all);
