#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace os {

// The canonical name of a host; empty when nobody knows it.
std::string canonicalHostName(const std::string& host);

bool hasNetwork(); // beyond this machine

// The hardware address of the interface that leads to the network.
std::optional<std::array<std::uint8_t, 6>> primaryHardwareAddress();

}
