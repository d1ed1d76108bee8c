#pragma once

#include "pellumo/api/types.h"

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

inline constexpr std::int32_t errBadHeader = 0x20020001;
inline constexpr std::int32_t errCannotOpenFile = 0x400A0012;

// The message is in the application's encoding. Kind, buttons and answer are those of
// CAVAlert::run; 0 when the alert could not be shown.
std::int32_t ShowFormsAlert(
    std::int32_t kind, std::int32_t buttons, const char* message, bool option, ViewDoc view);
// An error alert with the host's text for the code.
void ShowHostErrorAlert(ViewDoc view, std::int32_t error);

// Tells of errBadHeader in words that fit a data file, and answers 0. Any other code comes back.
std::int32_t ReportFDFOpenError(ViewDoc view, std::int32_t error);
