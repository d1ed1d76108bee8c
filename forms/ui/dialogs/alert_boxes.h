#pragma once

#include "pellumo/api/pelu_view.h"

// An alert over a document's window, or over none. A host error counts as no answer.
class CAVAlert {
public:
    enum Icon : std::int32_t { error = 1, warning = 2, note = 3, question = 4 };
    enum Result : std::int32_t { none = 0, ok = 1, cancel = 2, yes = 3, no = 4 };

    explicit CAVAlert(ViewDoc parent = nullptr)
        : parent_(parent)
    {
    }

    Result run(Icon icon, AlertRecord::ButtonSet buttons, HostText message) const;

private:
    ViewDoc parent_;
};

class CAVAlertEx : public CAVAlert {
public:
    using CAVAlert::CAVAlert;

    // With a user-interface string, whose "%s" gives way to the text when there is one.
    Result runWithMessageId(Icon icon, AlertRecord::ButtonSet buttons, std::int32_t messageId,
        HostText inserted = nullptr) const;
};
