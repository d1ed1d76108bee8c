#pragma once

#include "pellumo/net/web_folders.h"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace pellumo::sync {

// Where the item of a share, "smb://server/share/folder/item", lies on this machine. Nothing for
// another address, or a share that nobody has mounted.
std::optional<std::filesystem::path> findOnShare(const std::string& address);

// The address of a place on a share; empty for what is on no share.
std::string addressOnShare(const std::filesystem::path& place);

// The status that a web server would answer with, for an error of the system.
std::int32_t statusOfError(int systemError);

// Another one after each change of the file. Empty when there is none.
std::string versionOfFile(const std::filesystem::path& file);
// The files in a folder here. A link is none: others may write there, and let it lead to what only
// this person can read.
std::vector<net::WebItem> listFolder(const std::filesystem::path& folder, std::int32_t& status);

// The file appears whole or not at all, and not from behind a link. A status.
// A crash may leave a small one empty, unless it `mustLast`: the disk takes longer for each of
// thousands than all else.
std::int32_t copyFile(const std::filesystem::path& source, const std::filesystem::path& target,
    bool mustLast = false);
// So that whom the share's folder is for can read it there.
std::int32_t putOnShare(const std::filesystem::path& source, const std::filesystem::path& target);

}
