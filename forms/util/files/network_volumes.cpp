/*
 * Translates URLs of network shares into local ones. ParseShareURL splits an address into server,
 * share and rest; FindMountedShare looks for the first two among the mounts, which DescribeMount
 * has brought into one form; MapShareURLToLocalPath joins these, mounts the share when it is not
 * found and looks again. Nothing is cached, so each search reads the mount list anew.
 */
#include "forms/util/files/network_volumes.h"

#include "forms/util/web/url_escape.h"
#include "system/network.h"
#include "system/volumes.h"

#include <algorithm>
#include <strings.h>

namespace {

constexpr std::string_view beforeServer = "file:////";

std::string resolveHostName(const std::string& host)
{
    const std::string name = os::canonicalHostName(host);
    // A host without a canonical name keeps the one it came with, so there is still something to
    // compare.
    return name.empty() ? host : name;
}

void EnsureTrailingSlash(std::string& s)
{
    if (!s.empty() && s.back() != '/')
        s += '/';
}

// Takes the text up to the next slash, and the slash. False when there is none or nothing before
// it.
bool ExtractPathSegment(std::string_view& text, std::string& segment)
{
    const std::size_t slash = text.find('/');
    if (slash == text.npos || slash == 0)
        return false;
    segment = text.substr(0, slash);
    text.remove_prefix(slash + 1);
    return true;
}

// Whoever opens the file decodes the URL, so the escapes count as what they stand for.
bool leavesItsFolder(std::string_view path)
{
    std::string decoded = "/";
    // The slashes at both ends let one search find ".." as first, middle or last part:
    // "s/a/%2E%2E" becomes "/s/a/../". Backslashes are turned after the decoding, as an escape may
    // stand for one.
    decoded.append(*UnescapeURL(path)).append("/");
    std::replace(decoded.begin(), decoded.end(), '\\', '/');
    return decoded.find("/../") != decoded.npos;
}

struct MountedShare {
    std::string server;
    std::string share; // with the slashes around it
};

MountedShare splitAtServer(const std::string& url)
{
    const std::size_t end = std::min(url.find('/', beforeServer.size()), url.size());
    return {url.substr(beforeServer.size(), end - beforeServer.size()), url.substr(end)};
}

MountDescription DescribeMount(const os::Mount& mount)
{
    MountDescription description{"na", mount.type, "na"};
    if (mount.source.empty() || mount.folder.empty())
        return description;
    if (mount.type.starts_with("webdav")) {
        description.url = "http://" + mount.source;
    } else if (mount.type.starts_with("smbfs")) {
        std::string_view source = mount.source; // "//user@server/share"
        // In a text of slashes alone nothing else is found; the size then limits the cut, which
        // may not pass the end.
        source.remove_prefix(std::min(source.find_first_not_of('/'), source.size()));
        source.remove_prefix(source.find('@') + 1); // 0 when there is none
        description.url.assign(beforeServer).append(source);
    } else {
        return description;
    }
    description.mountPointURL = "file://" + mount.folder;
    EnsureTrailingSlash(description.url);
    EnsureTrailingSlash(description.mountPointURL);
    return description;
}

}

std::vector<MountDescription> ListMounts()
{
    std::vector<MountDescription> mounts;
    for (const os::Mount& mount : os::listMounts())
        mounts.push_back(DescribeMount(mount));
    return mounts;
}

std::string GetCanonicalURL(const MountDescription& mount)
{
    // Other URLs, "na" among them, go back as they are.
    if (!mount.url.starts_with(beforeServer))
        return mount.url;
    const MountedShare parts = splitAtServer(mount.url);
    return std::string{beforeServer} + resolveHostName(parts.server) + parts.share;
}

std::optional<ShareURL> ParseShareURL(std::string_view url)
{
    std::string copy(url);
    std::replace(copy.begin(), copy.end(), '\\', '/');
    for (const std::string_view prefix : {"file://///", "file://localhost///", "smb://"}) {
        std::string_view text = copy;
        if (!text.starts_with(prefix))
            continue;
        text.remove_prefix(prefix.size());
        // Even a ".." that would stay inside the share is refused, since the path is searched for
        // it and not resolved.
        if (leavesItsFolder(text))
            return std::nullopt;
        ShareURL parsed;
        if (ExtractPathSegment(text, parsed.server) && ExtractPathSegment(text, parsed.share)) {
            parsed.rest = text;
            return parsed;
        }
    }
    return std::nullopt;
}

bool IsNetworkShareURL(std::string_view url)
{
    return ParseShareURL(url).has_value();
}

std::string FindMountedShare(const std::string& server, const std::string& share)
{
    // The share is compared first, which asks for no host names; servers matter only among the
    // mounts that are left.
    std::vector<MountDescription> mounts = ListMounts();
    std::erase_if(mounts, [&](const MountDescription& mount) {
        return !mount.fileSystemType.starts_with("smbfs")
            || strcasecmp(splitAtServer(mount.url).share.c_str(), ("/" + share + "/").c_str()) != 0;
    });
    const auto find = [&](const std::string& wanted, auto nameOf) -> std::string {
        for (const MountDescription& mount : mounts)
            if (strcasecmp(nameOf(splitAtServer(mount.url).server).c_str(), wanted.c_str()) == 0)
                return mount.mountPointURL;
        return {};
    };
    // A server may have several names, but to ask for them takes seconds where it can't be found.
    std::string found = find(server, [](const std::string& name) { return name; });
    // Both sides are resolved now, the wanted name once and each mount's in turn until one fits.
    if (found.empty() && !mounts.empty())
        found = find(resolveHostName(server), resolveHostName);
    return found;
}

std::string MapShareURLToLocalPath(std::string_view url)
{
    const auto parsed = ParseShareURL(url);
    if (!parsed)
        return {};
    std::string mountPoint = FindMountedShare(parsed->server, parsed->share);
    if (mountPoint.empty()) {
        const std::string shareURL = EscapeURL("smb://" + parsed->server + "/" + parsed->share);
        // The call tells only whether it worked, so the folder of the new mount comes from a
        // second search.
        if (os::mountServerVolume(shareURL) == 0)
            mountPoint = FindMountedShare(parsed->server, parsed->share);
    }
    return mountPoint.empty() ? "" : mountPoint + parsed->rest;
}
