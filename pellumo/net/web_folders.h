#pragma once

#include "pellumo/net/transfer.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Folders on web servers, by the WebDAV extensions of HTTP.

namespace pellumo::net {

struct WebItem {
    std::string name; // empty for the item that was asked about
    bool isFolder = false;
    std::uint64_t size = 0;
    std::int64_t modified = 0; // in seconds since 1970; 0 when the server doesn't say
    std::string version; // another one after each change of the file
};

// A request of the person's own and not of a document. It goes nowhere but to its address, and he
// is asked for the login once a run.
HTTPRequest makeOwnRequest(const std::string& address, std::string method = {});
HTTPRequest makeListingRequest(const std::string& address, bool withContents);
void rememberLogin(const std::string& address, const Login& login);

inline constexpr std::size_t longestListing = std::size_t{64} << 20;
// Nothing for what is no listing, or too long a one.
std::optional<std::vector<WebItem>> readListing(
    const std::string& answer, const std::string& address);

// Of the item of that name in the folder.
std::string makeItemAddress(std::string folder, const std::string& name);
std::string unescapeAddress(std::string_view address); // what is no escape stays

// "CHTTP", whose paths are addresses of such folders and the files in them.
void installWebFiles();

}
