/*
 * Builds the HTTP requests that the person causes, and answers the server's wish for a login.
 * makeListingRequest adds the WebDAV parts to what makeOwnRequest prepares. The callbacks set
 * there run later, during the transfer, so they hold copies of what they need. They share one
 * keychain, from which a known login is tried before the person is asked.
 */
#include "pellumo/net/web_folders.h"

#include "pellumo/net/addresses.h"
#include "pellumo/ui/dialogs.h"
#include "system/keychain.h"

#include <set>
#include <utility>

namespace pellumo::net {
namespace {

os::Keychain& logins()
{
    // Made at the first call and kept until the program ends, so a login entered for one request
    // serves later ones.
    static os::Keychain known;
    return known;
}

std::optional<Login> askPerson(
    const std::string& server, const std::string& realm, const std::string& purpose)
{
    const std::string place = server + (realm.empty() ? "" : " (" + realm + ")") + purpose;
    const auto user
        = ui::person().answerQuestion({"Log In", "Your user name for " + place, "", false});
    // The password is asked for only after a user name was given. A cancel at either question
    // gives no login, while an empty entry still counts as an answer.
    const auto password = user
        ? ui::person().answerQuestion({"Log In", "Your password for " + place, "", true})
        : std::nullopt;
    return password ? std::optional{Login{*user, *password}} : std::nullopt;
}

// Nothing goes there unasked. Most of them have moved from http to https.
void tellOfNewAddress(const std::string& address, const std::string& next)
{
    static std::set<std::string> told;
    // insert says true just once for an origin, so many redirected requests lead to a single note,
    // even when next differs.
    if (told.insert(originOf(address)).second)
        ui::showNote("The server " + originOf(address) + " is now at " + next
            + ". Enter that address if you trust it.");
}

}

HTTPRequest makeOwnRequest(
    const std::string& address, std::string method, const std::string& purpose)
{
    HTTPRequest request;
    request.address = address;
    request.method = std::move(method);
    request.timeout = 20'000;
    request.tries = 3;
    request.mayChangeOrigin = [address](const std::string& next) {
        tellOfNewAddress(address, next);
        return false;
    };
    // A login that is known is tried once, and then he is asked.
    request.askForLogin = [hasTried = false, purpose](const std::string& server,
                              const std::string& realm) mutable -> std::optional<Login> {
        const os::Keychain::Item* known = logins().find(server);
        // The exchange is reached only when a login is known, so the flag stays false until one
        // has been handed out. A second call for the same request means that the server refused
        // it, and goes on to the question.
        if (known && !std::exchange(hasTried, true))
            return Login{known->account, known->password};
        std::optional<Login> login = askPerson(server, realm, purpose);
        // The refused login goes even when the person cancels, or the next request would try it
        // again.
        logins().remove(server);
        if (login)
            rememberLogin(server, *login);
        return login;
    };
    return request;
}

HTTPRequest makeListingRequest(const std::string& address, bool withContents)
{
    HTTPRequest request = makeOwnRequest(address, "PROPFIND");
    request.addHeader("Depth", withContents ? "1" : "0");
    request.addHeader("Content-Type", "application/xml; charset=utf-8");
    request.body = R"(<?xml version="1.0" encoding="utf-8"?><propfind xmlns="DAV:"><prop>)"
                   "<resourcetype/><getcontentlength/><getlastmodified/><getetag/>"
                   "</prop></propfind>";
    return request;
}

void rememberLogin(const std::string& address, const Login& login)
{
    const std::string server = originOf(address);
    logins().remove(server);
    logins().add(server, login.user, "Log In", login.password);
}

}
