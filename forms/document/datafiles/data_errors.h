#pragma once

#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/values/text.h"
#include "pellumo/api/errors.h"

#include <cstdint>

// What goes wrong with form data, and how the person is told. The view may be null everywhere.

enum class FormDataError {
    badFDF,
    exportFailed,
    submitFailed,
    formNotFound, // its text has "%s" for the form's name
    requiredField, // raised after an alert that has said so
    submitFromPellumo,
    submitFromBrowser,
    badPackage,
};

// Has the host give each a code and a text.
void RegisterFormDataErrors();
std::int32_t FormDataErrorCode(FormDataError error);
[[noreturn]] void RaiseFormDataError(FormDataError error);
[[noreturn]] void RaiseLockedDataError(); // by a signature

// The message is in the application's encoding.
CAVAlert::Result ShowFormsAlert(
    CAVAlert::Icon icon, AlertRecord::ButtonSet buttons, const char* message, ViewDoc view);
// An error alert with a user-interface string, and a text for its "%s".
void ShowFormsError(ViewDoc view, std::int32_t message, const CAS::Text& inserted = {});
// An error alert with the host's text for the code.
void ShowHostErrorAlert(ViewDoc view, std::int32_t error);

// Tells of errBadHeader in words that fit a data file, and answers 0. Any other code comes back.
std::int32_t ReportFDFOpenError(ViewDoc view, std::int32_t error);
// Tells of whatever has ended an import; a missing language is offered. Nothing happens for 0.
void ReportImportError(ViewDoc view, std::int32_t error);
