#pragma once

#include "pellumo/api/handlers.h"

#include <map>
#include <string>

namespace pellumo::tracker {

// "pellumo:COMMAND?KEY=VALUE&KEY=VALUE". Bytes of values may be escaped as in URLs.
struct InternalAddress {
    std::string command; // empty when it is no such address
    std::map<std::string, std::string> parameters;
};
InternalAddress parseInternalAddress(const std::string& address);

// An item in the tracker, as "pellumo:Inbox" names it. Both are empty in other addresses.
struct ItemAddress {
    std::string feed;
    std::string id;
};
ItemAddress itemOf(const std::string& address);

std::string escape(std::string_view text); // all but letters and digits
std::string unescape(std::string_view text);

// Shows a feed or runs a plug-in's command. Such commands act on the person's forms and send mail:
// only the tracker and plug-ins open these addresses, never a link or a script of a document.
CommandStatus openInternalAddress(const std::string& address);

}
