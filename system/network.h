#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace os {

// The canonical name of a host; empty when nobody knows it. Asking may take seconds, so each
// answer, also an empty one, holds for some minutes.
std::string canonicalHostName(const std::string& host);

// Who is asked: the system, unless a test plays the network.
using HostNameFinder = std::function<std::string(const std::string& host)>;
HostNameFinder& hostNameFinder();

bool hasNetwork(); // beyond this machine

// The hardware address of the interface that leads to the network.
std::optional<std::array<std::uint8_t, 6>> primaryHardwareAddress();

}
