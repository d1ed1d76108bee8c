/*
 * Shows alerts through the host and keeps, under a key, that one need not come again. Each alert
 * first looks for a stored 1; only without it does the host show anything, and a ticked box then
 * stores that 1.
 */
#include "forms/host/preferences/remembered_alerts.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::int32_t firstButton = 1;

bool isAnswered(const char* key)
{
    // The 0 stays when the key is null or the host call fails, so the alert is shown.
    std::int32_t choice = 0;
    if (key)
        tryHost([&] { choice = PeluView.getAlertChoice(key); });
    return choice == 1;
}

struct Answer {
    std::int32_t button = 0; // 0 when the alert could not be shown
    bool dontShowAgain = false;
};

Answer showAlert(void* owner, const CAS::Text& message, int buttonCount, bool withCheckBox,
    std::int32_t icon, bool beep)
{
    AlertRecord alert;
    alert.owner = owner;
    alert.icon = icon;
    alert.message = message.handle();
    alert.beep = beep;
    // The count isn't checked against the record's buttons; the callers here pass 1 or 2.
    for (int i = 0; i < buttonCount; ++i)
        alert.buttons[i].shown = 1;
    alert.checkBox.shown = withCheckBox;

    Answer answer;
    if (tryHost([&] { answer.button = PeluView.showAlert(&alert); }) == 0)
        answer.dontShowAgain = withCheckBox && alert.checked;
    return answer;
}

void keepAnswer(const char* key)
{
    tryHost([&] { PeluView.setAlertChoice(key, 1); });
}

}

void ShowNoteWithDontShowAgain(
    void* owner, const CAS::Text& message, const char* key, std::int32_t icon, bool beep)
{
    // The key also serves as the flag for the check box. With a null key there is no box,
    // dontShowAgain stays false and keepAnswer is never reached.
    if (!isAnswered(key) && showAlert(owner, message, 1, key, icon, beep).dontShowAgain)
        keepAnswer(key);
}

void ShowNoteWithDontShowAgainById(
    void* owner, std::int32_t messageId, const char* key, std::int32_t icon, bool beep)
{
    ShowNoteWithDontShowAgain(owner, MakeUIStringText(messageId), key, icon, beep);
}

bool AskWithDontShowAgain(
    void* owner, const CAS::Text& message, const char* key, std::int32_t icon, bool beep)
{
    if (isAnswered(key))
        return true;
    const Answer answer = showAlert(owner, message, 2, key, icon, beep);
    // A failed alert leaves button at 0 and so counts as no. A box ticked along with "no" isn't
    // stored.
    if (answer.button != firstButton)
        return false;
    if (answer.dontShowAgain)
        keepAnswer(key);
    return true;
}

bool AskWithDontShowAgainById(
    void* owner, std::int32_t messageId, const char* key, std::int32_t icon, bool beep)
{
    return AskWithDontShowAgain(owner, MakeUIStringText(messageId), key, icon, beep);
}

ViewDoc FindViewDocForDoc(PDDoc document)
{
    ViewDoc view = nullptr;
    tryHost([&] { view = PeluView.findViewDoc(document); });
    return view;
}
