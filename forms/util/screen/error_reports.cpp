/*
 * Turns engine errors, exceptions and host error codes into texts and shows them in the host's
 * alert. All of them pass through ShowEngineAlert, so a living EngineAlertsHeld catches the errors
 * and warnings from each path. Holders form a stack through one global pointer, so they must end
 * in the reverse order of their making.
 */
#include "forms/util/screen/error_reports.h"

#include "forms/util/screen/held_alerts.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <utility>

namespace {

EngineAlertsHeld* heldAlerts = nullptr;

}

EngineAlertsHeld::EngineAlertsHeld()
    : outer_{std::exchange(heldAlerts, this)}
{
}

EngineAlertsHeld::~EngineAlertsHeld()
{
    heldAlerts = outer_;
}

void ShowEngineAlert(const xqString& message, EngineAlert kind, std::uint64_t mark)
{
    if (heldAlerts && kind != EngineAlert::note) {
        // Only the innermost holder gets the message; one that is empty leaves the place free for
        // the next.
        if (heldAlerts->message.isEmpty())
            heldAlerts->message = message;
        return;
    }
    const CAS::Text text = NewASTextFromXQString(message);
    AlertRecord alert;
    alert.icon = kind == EngineAlert::warning ? 2 : kind == EngineAlert::note ? 3 : 1;
    alert.message = text.handle();
    alert.buttons[0].shown = 1;
    alert.buttonSet = AlertRecord::ok;
    alert.reserved = mark;
    PeluView.showAlert(&alert);
}

void ReportEngineException(const xqExFull& error)
{
    if (error.getMessageCount() == 0)
        return;
    error.resolveMessageTexts();
    ShowEngineAlert(error.getMessageText().trimTrailingSpace(), EngineAlert::error);
}

void ShowHostErrorAlert(std::int32_t code)
{
    char reason[256] = {};
    PeluSupport.getErrorString(code, reason, sizeof reason);
    const CAS::Text text = CAS::Text::fromBytes(reason, CAS::TextFormat::userInterface);
    ShowEngineAlert(xqString(text.utf8()), EngineAlert::error);
}
