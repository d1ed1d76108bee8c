// Reads the listing of a web folder, an address and packed credentials. What addresses and
// credentials make of themselves, they read again.
//
// Needs: pellumo/net/web_listing.cpp forms/workflow/support/uri.cpp
// Needs: forms/workflow/support/server_credentials.cpp forms/engine/base system

#include "forms/workflow/support/server_credentials.h"
#include "forms/workflow/support/uri.h"
#include "pellumo/net/web_listing.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const std::string text{reinterpret_cast<const char*>(bytes), size};
    if (const auto items = pellumo::net::readListing(text, "http://example.org/forms/"))
        for (const pellumo::net::WebItem& item : *items)
            if (item.name.find('/') != std::string::npos)
                std::abort();

    const auto address = URIReference::parse(text, true);
    const auto again = address ? URIReference::parse(address->toString(), false) : std::nullopt;
    if (!again || again->toString() != address->toString())
        std::abort();

    if (const auto credentials = ServerCredentials::unpack(text))
        if (ServerCredentials::unpack(credentials->pack())->pack() != credentials->pack())
            std::abort();
    return 0;
}
