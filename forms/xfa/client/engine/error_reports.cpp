/*
 * Shows messages of the form engine in an alert with one OK button; an exception is resolved to
 * its text first, and one without messages shows nothing.
 */
#include "forms/xfa/client/engine/error_reports.h"

#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_view.h"

void ShowEngineAlert(const xqString& message, EngineAlert kind)
{
    // Must outlive the alert, which gets only its handle.
    const CAS::Text text = NewASTextFromXQString(message);
    AlertRecord alert;
    alert.icon = kind == EngineAlert::warning ? 2 : kind == EngineAlert::note ? 3 : 1;
    alert.message = text.handle();
    alert.buttons[0].shown = 1;
    alert.buttonSet = AlertRecord::ok;
    PeluView.showAlert(&alert);
}

void ReportEngineException(const xqExFull& error)
{
    if (error.getMessageCount() == 0)
        return;
    error.resolveMessageTexts();
    ShowEngineAlert(error.getMessageText().trimTrailingSpace(), EngineAlert::error);
}
