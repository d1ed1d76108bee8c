#pragma once

#include "pellumo/net/transfer.h"
#include "pellumo/net/web_listing.h"

#include <string>

// Folders on web servers, by the WebDAV extensions of HTTP.

namespace pellumo::net {

// A request of the person's own and not of a document. It goes nowhere but to its address, and he
// is asked for the login once a run; what it is for stands behind the question.
HTTPRequest makeOwnRequest(
    const std::string& address, std::string method = {}, const std::string& purpose = {});
HTTPRequest makeListingRequest(const std::string& address, bool withContents);
void rememberLogin(const std::string& address, const Login& login);

// "CHTTP", whose paths are addresses of such folders and the files in them, and "DocCtr", the same
// for those of the online document service.
void installWebFiles();

}
