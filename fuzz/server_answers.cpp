// Reads the listing of a web folder, an address, packed credentials and answers of the online
// service. What these make of themselves, they read again.
//
// Needs: pellumo/net/web_listing.cpp forms/document/workflow/support/uri.cpp
// Needs: forms/document/workflow/support/server_credentials.cpp forms/engine/base system
// Needs: forms/document/workflow/online/service_answers.cpp forms/engine/locale
// Needs: forms/document/workflow/online/service_requests.cpp forms/util/web/url_escape.cpp

#include "forms/document/workflow/online/service_requests.h"
#include "forms/document/workflow/support/server_credentials.h"
#include "forms/document/workflow/support/uri.h"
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

    if (const auto node = ReadNodeAnswer(text))
        for (const DCNode& child : node->children)
            if (!child.children.empty() || (!child.isFolder && !child.hasContent))
                std::abort();
    if (const auto people = ReadAccessList(text)) {
        const std::string request = BuildACLRequest(*people);
        const auto asked = ReadAccessList(request);
        if (request.size() <= longestServiceAnswer && (!asked || asked->size() != people->size()))
            std::abort();
    }
    return 0;
}
