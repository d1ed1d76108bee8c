#include "forms/document/net/credentials.h"

#include "forms/engine/base/io/url.h"
#include "forms/host/dialogkit/authenticate_dialog.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "system/keychain.h"

namespace {

std::optional<os::Keychain> keychain;

std::string MakeCredentialServiceName(const xqString& endpoint)
{
    return "Web Service { Endpoint: \"" + std::string(endpoint.view()) + "\" }";
}

// Where the password goes, which for "http://a#@b" is "a". Without one, the whole address.
xqString nameServer(const xqString& endpoint)
{
    const std::string_view address = endpoint.view();
    const xqString host = ParseUrl(xqString(address.substr(0, address.find_first_of("?#")))).host;
    return host.isEmpty() ? endpoint : host;
}

xqString takeSecret(char* text)
{
    const HostMemory<char> owned{text};
    const xqString copy(text);
    if (text)
        explicit_bzero(text, copy.length());
    return copy;
}

}

bool StoreConnectionCredentials(
    const xqString& endpoint, const xqString& userName, const xqString& password)
{
    if (endpoint.isEmpty())
        return false;
    if (!keychain)
        keychain.emplace();
    return keychain->add(
        MakeCredentialServiceName(endpoint), userName, "Pellumo Data Connection", password);
}

bool FindConnectionCredentials(const xqString& endpoint, xqString& userName, xqString& password)
{
    const auto* item = keychain ? keychain->find(MakeCredentialServiceName(endpoint)) : nullptr;
    if (item) {
        userName = xqString(item->account);
        password = xqString(item->password);
    }
    return item;
}

void DeleteServiceCredentials()
{
    keychain.reset();
}

bool piSOAPAuthenticationHandler::getCredentials(const xqString& endpoint,
    const xqString& connection, const xqString& operation, xqString& userName, xqString& password)
{
    if (FindConnectionCredentials(endpoint, userName, password))
        return true;

    xqString prompt(MakeUIStringText(IDS_WSAUTH_CONTEXT).utf8());
    prompt.replaceAll("%sOPERATION%", operation).replaceAll("%sCONNECTION%", connection);
    CAuthenticateDialog dialog{nullptr};
    dialog.setLabel(MakeUIStringText(IDS_WSAUTH_SERVICE));
    dialog.setServerAndRealm(
        NewASTextFromXQString(nameServer(endpoint)), NewASTextFromXQString(prompt));
    char *typedName = nullptr, *typedPassword = nullptr;
    if (dialog.runModal() == okItemId)
        dialog.getCredentials(&typedName, &typedPassword);
    userName = takeSecret(typedName);
    password = takeSecret(typedPassword);
    return typedName && typedPassword;
}

void piSOAPAuthenticationHandler::complete()
{
    if (call.status == Status::succeeded && !call.userName.isEmpty() && !call.password.isEmpty())
        StoreConnectionCredentials(call.endpoint, call.userName, call.password);
}
