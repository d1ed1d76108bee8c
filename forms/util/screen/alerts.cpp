/*
 * Builds alert records from texts or string codes and shows them through PeluView. Apart from
 * ShowAlertOnce, which fills a record of its own, the functions that show something all end in
 * showAlert. A record holds only handles, so the texts behind them must live until the host call
 * returns. The forms that take a code just load the text and pass it on.
 */
#include "forms/util/screen/alerts.h"

#include "forms/host/resources/ui_string_ids.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <initializer_list>
#include <vector>

namespace {

CAS::Text textOf(std::int32_t code)
{
    CAS::Text text;
    // Codes are cut to 16 bits, so only those from -32768 to 32767 keep their value.
    text.setFromScriptCode(static_cast<std::int16_t>(code));
    return text;
}

int showAlert(void* owner, const CAS::Text& message, AlertIcon icon,
    std::initializer_list<std::int32_t> buttons, bool* checkBox = nullptr,
    std::int32_t checkBoxLabel = 0)
{
    const CAS::Text title = textOf(IDS_VUV_12614);
    AlertRecord alert;
    alert.owner = owner;
    alert.title = title.handle();
    alert.icon = icon;
    alert.message = message.handle();
    std::vector<CAS::Text> labels; // for as long as the alert is shown
    for (const std::int32_t button : buttons) {
        labels.push_back(textOf(button));
        // After the push, the size is the number of the button from 1: the first goes into slot 0
        // and is answered with 1.
        alert.buttons[labels.size() - 1] = {1, labels.back().handle()};
    }
    if (checkBox) {
        labels.push_back(textOf(checkBoxLabel));
        alert.checkBox = {1, labels.back().handle()};
        alert.checked = *checkBox;
    }
    const int answer = PeluView.showAlert(&alert);
    // Written back whichever button was pressed, so callers should look at the answer before they
    // act on the state.
    if (checkBox)
        *checkBox = alert.checked;
    return answer;
}

}

void ShowAlertWithType(void* owner, const CAS::Text& message, bool isWarning)
{
    showAlert(owner, message, isWarning ? warningIcon : errorIcon, {IDS_OK_BUTTON});
}

void ShowAlertText(void* owner, const CAS::Text& message)
{
    // False stands for the error icon, not for a neutral one; that is what ShowNoteText is for.
    ShowAlertWithType(owner, message, false);
}

void ShowNoteText(void* owner, const CAS::Text& message)
{
    showAlert(owner, message, noteIcon, {IDS_OK_BUTTON});
}

void ShowAlertByCode(void* owner, std::int32_t code)
{
    ShowAlertWithType(owner, textOf(code), false);
}

void ShowWarningAlertByCode(void* owner, std::int32_t code)
{
    ShowAlertWithType(owner, textOf(code), true);
}

CAS::Text WithReason(CAS::Text message, std::int32_t error)
{
    // An empty message stays empty, and without a text for the error the message comes back
    // unchanged. Otherwise a space and the detail, with the reason filled in, follow it.
    if (CAS::Text reason; !message.isEmpty() && PeluSupport.getErrorText(error, reason.handle())) {
        CAS::Text detail = textOf(IDS_ERROR_DETAILED_ERR);
        detail.fillIn({reason});
        message.append(CAS::Text::fromChar(' '));
        message.append(detail);
    }
    return message;
}

void ShowErrorAlert(void* owner, const CAS::Text& message, std::int32_t error)
{
    ShowAlertText(owner, WithReason(message, error));
}

void ShowErrorAlertByCode(void* owner, std::int32_t code, std::int32_t error)
{
    ShowErrorAlert(owner, textOf(code), error);
}

int AskYesNo(void* owner, const CAS::Text& message, bool yesFirst)
{
    // The answer is the place of the button, not its meaning. With yesFirst, 1 is "Yes"; without
    // it, 1 is "No" and 2 is "Yes".
    return showAlert(
        owner, message, questionIcon, {yesFirst ? IDS_YES : IDS_NO, yesFirst ? IDS_NO : IDS_YES});
}

int AskYesNoByCode(void* owner, std::int32_t code, bool yesFirst)
{
    return AskYesNo(owner, textOf(code), yesFirst);
}

int AskWithTwoButtons(void* owner, const CAS::Text& message, std::int32_t button1,
    std::int32_t button2, AlertIcon icon, bool* checkBox, std::int32_t checkBoxLabel)
{
    return showAlert(owner, message, icon, {button1, button2}, checkBox, checkBoxLabel);
}

int AskWithTwoButtonsByCode(void* owner, std::int32_t code, std::int32_t button1,
    std::int32_t button2, AlertIcon icon, bool* checkBox, std::int32_t checkBoxLabel)
{
    return AskWithTwoButtons(owner, textOf(code), button1, button2, icon, checkBox, checkBoxLabel);
}

int AskWithThreeButtonsByCode(void* owner, std::int32_t code, std::int32_t button1,
    std::int32_t button2, std::int32_t button3)
{
    return showAlert(owner, textOf(code), warningIcon, {button1, button2, button3});
}

void ShowAlertOnce(
    void* owner, const CAS::Text& message, const char* key, bool once, AlertIcon icon)
{
    // Without `once`, an earlier choice is ignored and the alert is shown.
    if (once && PeluView.getAlertChoice(key) == 1)
        return;
    const CAS::Text label = textOf(IDS_OK_BUTTON);
    AlertRecord alert;
    alert.owner = owner;
    alert.icon = icon;
    alert.message = message.handle();
    alert.buttons[0] = {1, label.handle()};
    alert.checkBox.shown = once;
    PeluView.showAlert(&alert);
    // The choice is stored only when the box was ticked, so until then the alert comes back each
    // time.
    if (once && alert.checked)
        PeluView.setAlertChoice(key, 1);
}

void ShowAlertOnceByCode(void* owner, std::int32_t code, const char* key, bool once, AlertIcon icon)
{
    ShowAlertOnce(owner, textOf(code), key, once, icon);
}
