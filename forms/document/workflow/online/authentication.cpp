#include "forms/document/workflow/online/authentication.h"

#include "forms/document/workflow/support/server_places.h"
#include "forms/document/workflow/support/shares.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/comments.h"
#include "pellumo/api/file_operations.h"

namespace {

constexpr std::int32_t isIn = 200, badAddress = 400, refused = 401, needsPayment = 402,
                       notAllowed = 405;

CAS::Cab makeParameters(const ServerCredentials& credentials, const AuthenticationWishes& wishes)
{
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("username", CAS::Text::fromUTF8(credentials.user));
    parameters.putBool("getRMTToken", wishes.getRMTToken);
    // A token takes the place of the password, which is then left out.
    if (credentials.authToken.empty()) {
        parameters.putText("password", CAS::Text::fromUTF8(credentials.password));
    } else {
        parameters.putText("authtoken", CAS::Text::fromUTF8(credentials.authToken));
        parameters.putText("authtokentype", CAS::Text::fromUTF8(credentials.authTokenType));
        parameters.putText("timeStamp", CAS::Text::fromUTF8(credentials.timeStamp));
    }
    parameters.putBool("useTesso", wishes.useTesso);
    parameters.putBool("validateEmail", wishes.validateEmail);
    return parameters;
}

void takeRefreshed(const CAS::Cab& parameters, ServerCredentials& credentials)
{
    // A key missing from the cab leaves its credential as it was.
    for (const auto& [key, value] : std::initializer_list<std::pair<const char*, std::string*>>{
             {"password", &credentials.password},
             {"username", &credentials.user},
             {"authtoken", &credentials.authToken},
             {"authtokentype", &credentials.authTokenType},
         })
        if (parameters.hasKey(key))
            *value = parameters.getText(key).utf8();
}

std::int32_t mountWithLogin(const std::string& url)
{
    std::optional<ServerCredentials> credentials;
    // The first try goes without credentials. Only a refusal leads to a question and another try;
    // declining to answer ends in 401, and a failure of another kind in 400.
    for (;;) {
        const std::int32_t status = MountShare(url, credentials ? &*credentials : nullptr);
        if (status != refused)
            return status == isIn ? isIn : badAddress;
        HostText packed = nullptr;
        const bool goesOn = COMMENTS
            && COMMENTS.askServerCredentials(
                CAS::Text::fromUTF8(url).handle(), CAS::Text::fromBytes("smb").handle(), &packed);
        const CAS::Text answer = CAS::Text::own(packed);
        if (!goesOn || !packed)
            return refused;
        credentials = ServerCredentials::unpack(answer.utf8());
    }
}

}

std::int32_t Authenticate(
    const std::string& url, ServerCredentials& credentials, const AuthenticationWishes& wishes)
{
    // For a share, the caller's credentials are neither used nor changed.
    if (url.starts_with("smb://"))
        return mountWithLogin(url);
    const CAS::Path place = PathOfServerURL(url);
    if (!place.hasPath()
        || queryFileSysOperation(place.fileSystem(), place.handle(), "authenticate") != 0)
        return badAddress;
    const CAS::Cab parameters = makeParameters(credentials, wishes);
    const std::int32_t result = doFileSysOperation(
        place.fileSystem(), place.handle(), "authenticate", parameters.handle());
    if (result == 5)
        return needsPayment;
    if (result == 6)
        return notAllowed;
    // Refreshed credentials are taken over even when the login failed, except after the results 5
    // and 6, which have returned above.
    if (parameters.getBool("tokenRefresh", false))
        takeRefreshed(parameters, credentials);
    // A failure for which the operation left no responseCode counts as 401.
    return result == 0 ? isIn : parameters.getInt("responseCode", refused);
}
