#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// Messages and questions to the user, shown until they are answered. The owner is a window or a
// document on screen, or null. Codes name user-interface strings. Questions answer with the number
// of the button, from 1.

enum AlertIcon : std::int32_t { errorIcon = 1, warningIcon = 2, noteIcon = 3, questionIcon = 4 };

void ShowAlertWithType(void* owner, const CAS::Text& message, bool isWarning);
void ShowAlertText(void* owner, const CAS::Text& message);
void ShowNoteText(void* owner, const CAS::Text& message);
void ShowAlertByCode(void* owner, std::int32_t code);
void ShowWarningAlertByCode(void* owner, std::int32_t code);
// The message and, behind it, what the host's error was.
CAS::Text WithReason(CAS::Text message, std::int32_t error);
void ShowErrorAlert(void* owner, const CAS::Text& message, std::int32_t error);
void ShowErrorAlertByCode(void* owner, std::int32_t code, std::int32_t error);

// "Yes" and "No", or the other way round.
int AskYesNo(void* owner, const CAS::Text& message, bool yesFirst);
int AskYesNoByCode(void* owner, std::int32_t code, bool yesFirst);

// With a state there is a check box, which starts and is left in it.
int AskWithTwoButtons(void* owner, const CAS::Text& message, std::int32_t button1,
    std::int32_t button2, AlertIcon icon, bool* checkBox = nullptr, std::int32_t checkBoxLabel = 0);
int AskWithTwoButtonsByCode(void* owner, std::int32_t code, std::int32_t button1,
    std::int32_t button2, AlertIcon icon, bool* checkBox = nullptr, std::int32_t checkBoxLabel = 0);
int AskWithThreeButtonsByCode(void* owner, std::int32_t code, std::int32_t button1,
    std::int32_t button2, std::int32_t button3);

// With `once`, the user may ask not to see it again; the key stands for the alert.
void ShowAlertOnce(
    void* owner, const CAS::Text& message, const char* key, bool once, AlertIcon icon);
void ShowAlertOnceByCode(
    void* owner, std::int32_t code, const char* key, bool once, AlertIcon icon);
