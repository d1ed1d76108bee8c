#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What web servers say of their folders.

namespace pellumo::net {

struct WebItem {
    std::string name; // empty for the item that was asked about
    bool isFolder = false;
    std::uint64_t size = 0;
    std::int64_t modified = 0; // in seconds since 1970; 0 when the server doesn't say
    std::string version; // another one after each change of the file
};

inline constexpr std::size_t longestListing = std::size_t{64} << 20;
// Nothing for what is no listing, or too long a one.
// Some servers begin a listing, and write behind it that they have failed. What they have listed is
// for those alone who ask whether it is whole.
std::optional<std::vector<WebItem>> readListing(
    const std::string& answer, const std::string& address, bool* isWhole = nullptr);

// The address of the item of that name in the folder.
std::string makeItemAddress(std::string folder, const std::string& name);
std::string unescapeAddress(std::string_view address); // what is no escape stays

}
