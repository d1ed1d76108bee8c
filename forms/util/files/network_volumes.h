#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Network shares, named by URLs such as "smb://server/share/folder/file", and the places where they
// are mounted.

// What is mounted, and where: both as URLs that end with a slash, or "na" for what is no network
// volume. Servers have the names by which they were mounted.
struct MountDescription {
    std::string url;
    std::string fileSystemType;
    std::string mountPointURL;
};
std::vector<MountDescription> ListMounts();

// The mount's URL as other machines know it. May wait for the network.
std::string GetCanonicalURL(const MountDescription& mount);

struct ShareURL {
    std::string server;
    std::string share;
    std::string rest; // behind the share's slash
};
// None for other URLs, and for one that leads out of its share.
std::optional<ShareURL> ParseShareURL(std::string_view url);
bool IsNetworkShareURL(std::string_view url);

// The URL of the folder where the share is mounted; empty when it isn't.
std::string FindMountedShare(const std::string& server, const std::string& share);

// The local URL of the same file. Mounts the share when needed and waits for it; empty when that
// fails.
std::string MapShareURLToLocalPath(std::string_view url);
