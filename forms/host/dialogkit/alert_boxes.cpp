#include "forms/host/dialogkit/alert_boxes.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"

std::int32_t CAVAlert::show(Icon icon, AlertRecord::ButtonSet buttons, HostText message,
    const Labels& labels, bool beep) const
{
    AlertRecord alert{.owner = parent_,
        .icon = icon,
        .message = message,
        .beep = beep,
        .buttons = {{0, labels[0]}, {0, labels[1]}, {0, labels[2]}},
        .buttonSet = buttons};
    std::int32_t button = 0;
    tryHost([&] { button = PeluView.showAlert(&alert); });
    return button;
}

CAVAlert::Result CAVAlert::run(Icon icon, AlertRecord::ButtonSet buttons, HostText message,
    const Labels& labels, bool beep) const
{
    // By set and button.
    constexpr Result results[][3] = {{}, {ok}, {ok, cancel}, {yes, no}, {yes, no, cancel}};
    const std::int32_t button = show(icon, buttons, message, labels, beep);
    return button >= 1 && button <= 3 ? results[buttons][button - 1] : none;
}

CAVAlert::Result CAVAlert::runWithMessageId(Icon icon, AlertRecord::ButtonSet buttons,
    std::int32_t messageId, HostText inserted, bool beep) const
{
    Result result = none;
    tryHost([&] {
        CAS::Text message = MakeUIStringText(messageId);
        if (inserted)
            message.replaceCString("%s", CAS::Text::fromTextHandle(inserted));
        result = run(icon, buttons, message.handle(), {}, beep);
    });
    return result;
}

CAlertRecord::CAlertRecord(void* owner, AlertRecord::ButtonSet buttons, CAVAlert::Icon icon,
    bool beep, HostText title, HostText message)
    : title_(CAS::Text::fromTextHandle(title))
    , message_(CAS::Text::fromTextHandle(message))
    , record_{.owner = owner,
          .title = title_.handle(),
          .icon = icon,
          .message = message_.handle(),
          .beep = beep,
          .buttonSet = buttons}
{
    if (buttons != AlertRecord::yesNo)
        return;
    yes_ = MakeUIStringText(IDS_YES);
    no_ = MakeUIStringText(IDS_NO);
    record_.buttons[0] = {1, yes_.handle()};
    record_.buttons[1] = {1, no_.handle()};
}

void CAlertRecord::run()
{
    PeluView.showAlert(&record_);
}

std::int32_t CAlertRecord::runRemembered(const char* key)
{
    if (PeluView.getAlertChoice(key) == 1)
        return 1;
    AlertRecord alert = record_;
    alert.checkBox.shown = 1;
    const std::int32_t button = PeluView.showAlert(&alert);
    if (button == 1 && alert.checked)
        PeluView.setAlertChoice(key, 1);
    return button;
}

CAVAlert::Result ShowAlertWithText(CAVAlert::Icon icon, AlertRecord::ButtonSet buttons,
    const CAS::Text& message, bool beep, ViewDoc parent)
{
    return CAVAlert{parent}.run(icon, buttons, message.handle(), {}, beep);
}

CAVAlert::Result ShowFormsMessageAlert(
    std::int32_t messageId, HostText inserted, CAVAlert::Icon icon, AlertRecord::ButtonSet buttons)
{
    return CAVAlert{}.runWithMessageId(icon, buttons, messageId, inserted);
}
