/*
 * Shows host alerts and turns the number of the pressed button into a result that doesn't depend
 * on the button set.
 */
#include "forms/ui/dialogs/alert_boxes.h"

#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"

// The set is used as an index unchecked and must lie in 0 to 4. Set 3 with button 2 gives no;
// places without a button, as in set 1 with button 2, are zero and so give none.
CAVAlert::Result CAVAlert::run(Icon icon, AlertRecord::ButtonSet buttons, HostText message) const
{
    // By set and button.
    constexpr Result results[][3] = {{}, {ok}, {ok, cancel}, {yes, no}, {yes, no, cancel}};
    AlertRecord alert{.owner = parent_, .icon = icon, .message = message, .buttonSet = buttons};
    // Stays 0 if the host raises an error, which the range test below turns into none.
    std::int32_t button = 0;
    tryHost([&] { button = PeluView.showAlert(&alert); });
    return button >= 1 && button <= 3 ? results[buttons][button - 1] : none;
}

CAVAlert::Result CAVAlertEx::runWithMessageId(
    Icon icon, AlertRecord::ButtonSet buttons, std::int32_t messageId, HostText inserted) const
{
    Result result = none;
    tryHost([&] {
        CAS::Text message = MakeUIStringText(messageId);
        if (inserted)
            message.replaceCString("%s", CAS::Text::fromTextHandle(inserted));
        result = run(icon, buttons, message.handle());
    });
    return result;
}
