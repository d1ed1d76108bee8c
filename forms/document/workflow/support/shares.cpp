#include "forms/document/workflow/support/shares.h"

#include "forms/util/files/network_volumes.h"
#include "forms/util/web/url_escape.h"
#include "system/keychain.h"
#include "system/volumes.h"

#include <cerrno>

namespace {

constexpr std::int32_t mounted = 200, refused = 401, missing = 404;

// Packed credentials, by the share's address.
os::Keychain& shareLogins()
{
    static os::Keychain known;
    return known;
}

}

std::int32_t MountShare(const std::string& url, const ServerCredentials* credentials)
{
    const auto place = ParseShareURL(url.ends_with('/') ? url : url + '/');
    if (!place)
        return missing;
    const std::string share = "smb://" + place->server + "/" + place->share;
    const auto isThere = [&] { return !FindMountedShare(place->server, place->share).empty(); };
    if (isThere())
        return mounted;

    std::optional<ServerCredentials> login;
    if (credentials)
        login = *credentials;
    else if (const auto* known = shareLogins().find(share))
        login = ServerCredentials::unpack(known->password);
    const std::int32_t error = os::mountServerVolume(
        EscapeURL(share), login ? login->user : "", login ? login->password : "");
    if (error == EACCES)
        return refused;
    if (error || !isThere())
        return missing;
    if (credentials) {
        shareLogins().remove(share);
        shareLogins().add(share, credentials->user, "Shared Folder", credentials->pack());
    }
    return mounted;
}
