#include "pellumo/sync/places.h"

#include "system/replacement.h"
#include "system/volumes.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <strings.h>

namespace pellumo::sync {

namespace fs = std::filesystem;

std::optional<fs::path> findOnShare(const std::string& address)
{
    constexpr std::string_view scheme = "smb:";
    if (!address.starts_with(scheme))
        return std::nullopt;
    const std::string path = net::unescapeAddress(address.substr(scheme.size()));
    if ((path + "/").find("/../") != path.npos)
        return std::nullopt;
    for (const os::Mount& mount : os::listMounts()) {
        // "//user@server/share"
        std::string share = mount.source;
        if (const std::size_t user = share.find('@'); user != share.npos)
            share.replace(0, user + 1, "//");
        if (mount.type == "smbfs" && strncasecmp(path.c_str(), share.c_str(), share.size()) == 0
            && (path.size() == share.size() || path[share.size()] == '/'))
            return fs::path{mount.folder + path.substr(share.size())};
    }
    return std::nullopt;
}

std::int32_t statusOfError(int systemError)
{
    switch (systemError) {
    case 0:
        return 200;
    case EACCES:
    case EPERM:
    case EROFS:
        return 403;
    case ENOENT:
    case ENOTDIR:
        return 404;
    case ENOSPC:
    case EDQUOT:
        return 507;
    default:
        return 500;
    }
}

std::vector<net::WebItem> listFolder(const fs::path& folder, std::int32_t& status)
{
    std::vector<net::WebItem> items;
    std::error_code error;
    for (fs::directory_iterator entry{folder, error}, end; !error && entry != end;
         entry.increment(error)) {
        std::error_code gone;
        if (!entry->is_regular_file(gone))
            continue;
        net::WebItem item{.name = entry->path().filename()};
        item.size = entry->file_size(gone);
        item.version = std::to_string(entry->last_write_time(gone).time_since_epoch().count()) + "-"
            + std::to_string(item.size);
        if (!gone)
            items.push_back(std::move(item));
    }
    status = statusOfError(error.value());
    return items;
}

std::int32_t copyFile(const fs::path& source, const fs::path& target)
{
    std::ifstream input{source, std::ios::binary};
    if (!input)
        return statusOfError(errno);
    std::error_code error;
    if (!fs::is_directory(target.parent_path(), error))
        return statusOfError(ENOENT);
    const auto copy = os::Replacement::begin(target);
    std::string block(1 << 16, '\0');
    bool isWhole = copy != nullptr;
    while (isWhole && input) {
        input.read(block.data(), std::ssize(block));
        isWhole = !input.bad()
            && copy->append({block.data(), static_cast<std::size_t>(input.gcount())});
    }
    return isWhole && copy->commit() ? 200 : statusOfError(errno ? errno : EIO);
}

}
