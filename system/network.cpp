#include "system/network.h"

#include <netdb.h>

#include <cstdio>
#include <fstream>
#include <sstream>

namespace os {
namespace {

std::string interfaceOfDefaultRoute()
{
    std::ifstream routes{"/proc/net/route"};
    std::string line;
    while (std::getline(routes, line)) {
        std::istringstream fields{line};
        std::string name, destination;
        if (fields >> name >> destination && destination == "00000000")
            return name;
    }
    return {};
}

}

std::string canonicalHostName(const std::string& host)
{
    addrinfo hints{};
    hints.ai_flags = AI_CANONNAME;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (host.empty() || getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0)
        return {};
    std::string name = found && found->ai_canonname ? found->ai_canonname : "";
    freeaddrinfo(found);
    return name;
}

bool hasNetwork()
{
    return !interfaceOfDefaultRoute().empty();
}

std::optional<std::array<std::uint8_t, 6>> primaryHardwareAddress()
{
    std::ifstream file{"/sys/class/net/" + interfaceOfDefaultRoute() + "/address"};
    std::string text;
    if (!std::getline(file, text))
        return std::nullopt;
    std::array<std::uint8_t, 6> address{};
    const int count = std::sscanf(text.c_str(), "%2hhx:%2hhx:%2hhx:%2hhx:%2hhx:%2hhx", &address[0],
        &address[1], &address[2], &address[3], &address[4], &address[5]);
    return count == 6 ? std::optional{address} : std::nullopt;
}

}
