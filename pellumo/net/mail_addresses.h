#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace pellumo::net {

// Texts are UTF-8.
struct MailAddress {
    std::string name; // may be empty
    std::string address;

    // "Doe, Jane" <jane@example.org>, as plug-ins read it.
    std::string asText() const;
};

// As people write them, with commas, semicolons or line ends between them, and perhaps such signs
// in names, too.
std::vector<MailAddress> parseMailAddresses(std::string_view list);

}
