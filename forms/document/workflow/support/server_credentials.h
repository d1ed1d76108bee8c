#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

// By what a server knows the person: his name with a password, or with a token that it has given
// him. Credentials travel and are kept as one packed text.
struct ServerCredentials {
    std::string user;
    std::string password;
    std::string authTokenType;
    std::string authToken;
    std::string timeStamp;
    std::array<std::string, 9> others; // only carried along

    std::string pack() const;
    // Nothing for a text that was packed by nobody.
    static std::optional<ServerCredentials> unpack(std::string_view packed);
};
