/*
 * Answers questions about the network from what the system knows: canonical names through the
 * resolver, with a cache that all threads share, and the rest from the kernel's table of routes
 * and its folders of interfaces.
 */
#include "system/network.h"

#include <netdb.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

namespace os {
namespace {

std::string interfaceOfDefaultRoute()
{
    std::ifstream routes{"/proc/net/route"};
    std::string line;
    // The line of headings drops out by itself, as its second word isn't eight zeros.
    while (std::getline(routes, line)) {
        std::istringstream fields{line};
        std::string name, destination;
        if (fields >> name >> destination && destination == "00000000")
            return name;
    }
    return {};
}

std::string askForHostName(const std::string& host)
{
    addrinfo hints{};
    hints.ai_flags = AI_CANONNAME;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.c_str(), nullptr, &hints, &found) != 0)
        return {};
    // Only the first entry of the list carries the canonical name.
    std::string name = found && found->ai_canonname ? found->ai_canonname : "";
    freeaddrinfo(found);
    return name;
}

}

HostNameFinder& hostNameFinder()
{
    static HostNameFinder finder = askForHostName;
    return finder;
}

std::string canonicalHostName(const std::string& host)
{
    using Clock = std::chrono::steady_clock;
    struct Answer {
        std::string name;
        Clock::time_point end;
    };
    static std::mutex mutex;
    static std::map<std::string, Answer> answers;
    if (host.empty())
        return {};
    {
        const std::lock_guard lock{mutex};
        // Old answers go before the search, so one that is found still holds, and hosts that
        // nobody asks for any more don't pile up.
        std::erase_if(answers, [](const auto& known) { return known.second.end <= Clock::now(); });
        if (const auto known = answers.find(host); known != answers.end())
            return known->second.name;
    }
    // Asked without the lock, so that a slow lookup holds up nobody else. Two threads may then ask
    // for the same host at once, and the later answer stays.
    const std::string name = hostNameFinder()(host);
    const std::lock_guard lock{mutex};
    answers[host] = {name, Clock::now() + std::chrono::minutes{5}};
    return name;
}

bool hasNetwork()
{
    return !interfaceOfDefaultRoute().empty();
}

std::optional<std::array<std::uint8_t, 6>> primaryHardwareAddress()
{
    // Without a default route the name is empty, the file doesn't open, and there is no address.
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
