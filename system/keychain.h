#pragma once

#include <map>
#include <string>
#include <string_view>

namespace os {

// Passwords by the service that they are for. They are in memory alone, and wiped at its end.
class Keychain {
public:
    struct Item {
        std::string account;
        std::string label;
        std::string password;
    };

    Keychain() = default;
    Keychain(const Keychain&) = delete;
    ~Keychain();

    // False, and no change, when the service has one.
    bool add(const std::string& service, std::string_view account, std::string_view label,
        std::string_view password);
    const Item* find(const std::string& service) const; // null when there is none
    void remove(const std::string& service);

private:
    std::map<std::string, Item> items_;
};

}
