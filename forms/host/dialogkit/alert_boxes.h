#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/pelu_view.h"

#include <array>

// An alert over a document's window, or over none. A host error counts as no answer.
class CAVAlert {
public:
    enum Icon : std::int32_t { error = 1, warning = 2, note = 3, question = 4 };
    enum Result : std::int32_t { none = 0, ok = 1, cancel = 2, yes = 3, no = 4 };
    using Labels = std::array<HostText, 3>; // of the buttons; null for the host's own

    explicit CAVAlert(ViewDoc parent = nullptr)
        : parent_(parent)
    {
    }

    // The number of the button, from 1.
    std::int32_t show(Icon icon, AlertRecord::ButtonSet buttons, HostText message,
        const Labels& labels = {}, bool beep = false) const;
    Result run(Icon icon, AlertRecord::ButtonSet buttons, HostText message,
        const Labels& labels = {}, bool beep = false) const;
    // With a user-interface string, whose "%s" gives way to the text when there is one.
    Result runWithMessageId(Icon icon, AlertRecord::ButtonSet buttons, std::int32_t messageId,
        HostText inserted = nullptr, bool beep = false) const;

private:
    ViewDoc parent_;
};

// An alert that has its own copies of its texts, which may be null. Host errors pass through.
class CAlertRecord {
public:
    CAlertRecord(void* owner, AlertRecord::ButtonSet buttons, CAVAlert::Icon icon, bool beep,
        HostText title, HostText message);
    CAlertRecord(const CAlertRecord&) = delete;
    CAlertRecord& operator=(const CAlertRecord&) = delete;

    void run();
    // The number of the button. The person may ask for the first one to be his answer from now on.
    std::int32_t runRemembered(const char* key);

private:
    CAS::Text title_, message_, yes_, no_;
    AlertRecord record_;
};

CAVAlert::Result ShowAlertWithText(CAVAlert::Icon icon, AlertRecord::ButtonSet buttons,
    const CAS::Text& message, bool beep, ViewDoc parent);

// Tells why something was refused, unless another icon and buttons are given.
CAVAlert::Result ShowFormsMessageAlert(std::int32_t messageId, HostText inserted = nullptr,
    CAVAlert::Icon icon = CAVAlert::error, AlertRecord::ButtonSet buttons = AlertRecord::ok);
