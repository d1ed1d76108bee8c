#pragma once

#include <optional>
#include <string>

namespace pellumo::net {

// Texts are UTF-8, and any will do: none can add a header or a part.
struct MailMessage {
    struct Attachment {
        std::string name;
        std::string bytes;
    };

    std::string to; // addresses between commas or semicolons
    std::string cc;
    std::string bcc;
    std::string subject;
    std::string body;
    std::optional<Attachment> attachment;

    std::string asMIME() const;
};

// Puts it into the outbox once the person has agreed.
bool offerMail(const MailMessage& message);

}
