/*
 * Translates between smb addresses and the folders where shares are mounted, and lists and copies
 * files there. findOnShare and addressOnShare go through the smbfs mounts, take their sources
 * apart with splitShare and use wayInside to make sure that a path stays within the mount. Errors
 * of the system become web status numbers in statusOfError, so a share can be handled like a web
 * server. putOnShare is copyFile with a further step that opens the file to others.
 */
#include "pellumo/sync/places.h"

#include "system/network.h"
#include "system/replacement.h"
#include "system/volumes.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pellumo::sync {

namespace fs = std::filesystem;

namespace {

struct Share {
    std::string server;
    std::string name;
    std::string rest; // from its slash on
};

// The parts of "//user@server/share/folder"
Share splitShare(const std::string& path)
{
    const std::size_t start = path.find_first_not_of('/');
    const std::size_t serverEnd = path.find('/', start);
    // Without a slash behind the server there is no share, and the empty name makes findOnShare
    // give up.
    if (start == path.npos || serverEnd == path.npos)
        return {};
    const std::size_t nameEnd = std::min(path.find('/', serverEnd + 1), path.size());
    const std::string server = path.substr(start, serverEnd - start);
    // Without an @, npos + 1 is 0 and the whole text is the server. "//user@server/share/folder"
    // gives "server", "share" and "/folder".
    return {server.substr(server.find('@') + 1),
        path.substr(serverEnd + 1, nameEnd - serverEnd - 1), path.substr(nameEnd)};
}

// A server may have several names.
bool isSameServer(const std::string& a, const std::string& b)
{
    // Spares the lookup of host names when the texts already agree.
    if (strcasecmp(a.c_str(), b.c_str()) == 0)
        return true;
    const std::string name = os::canonicalHostName(a);
    return !name.empty()
        && (strcasecmp(name.c_str(), b.c_str()) == 0 || name == os::canonicalHostName(b));
}

// From the folder to the place, past all links; empty when one leads out of it.
fs::path wayInside(const fs::path& folder, const fs::path& place)
{
    std::error_code error;
    // weakly_canonical also takes a place that doesn't exist yet. From /Volumes/docs,
    // /Volumes/docs/a gives "a", /Volumes/other gives "../other" and so nothing, and the folder
    // itself gives ".", which isn't empty.
    fs::path way = fs::weakly_canonical(place, error)
                       .lexically_relative(fs::weakly_canonical(folder, error));
    return way.empty() || *way.begin() == ".." ? fs::path{} : way;
}

}

std::optional<fs::path> findOnShare(const std::string& address)
{
    constexpr std::string_view scheme = "smb:";
    if (!address.starts_with(scheme))
        return std::nullopt;
    const std::string path = net::unescapeAddress(address.substr(scheme.size()));
    const Share wanted = splitShare(path);
    // Looks at the unescaped path, and the added slash also catches one that ends in "/..".
    if (wanted.name.empty() || (path + "/").find("/../") != path.npos)
        return std::nullopt;
    for (const os::Mount& mount : os::listMounts())
        if (const Share share = splitShare(mount.source); mount.type == "smbfs"
            && strcasecmp(share.name.c_str(), wanted.name.c_str()) == 0
            && isSameServer(share.server, wanted.server)) {
            // The folder of a share that isn't mounted is there, and empty.
            std::error_code error;
            if (fs::is_empty(mount.folder, error) || error)
                return std::nullopt;
            // For "/a/b.txt" this is "/a/": the links on the way to the item are followed, the
            // item itself isn't looked at.
            const std::string around = wanted.rest.substr(0, wanted.rest.rfind('/') + 1);
            if (wayInside(mount.folder, mount.folder + around).empty())
                return std::nullopt;
            return fs::path{mount.folder + wanted.rest};
        }
    return std::nullopt;
}

std::string addressOnShare(const fs::path& place)
{
    for (const os::Mount& mount : os::listMounts()) {
        if (mount.type != "smbfs")
            continue;
        const fs::path inside = wayInside(mount.folder, place);
        if (inside.empty())
            continue;
        const Share share = splitShare(mount.source);
        std::string address = net::makeItemAddress("smb://" + share.server, share.name);
        for (const fs::path& part : inside)
            if (part != ".")
                address = net::makeItemAddress(address, part);
        return address;
    }
    return {};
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

std::string versionOfFile(const fs::path& file)
{
    std::error_code error;
    const auto time = fs::last_write_time(file, error);
    const std::uintmax_t size = error ? 0 : fs::file_size(file, error);
    // Time and size together, so a change that keeps the length still shows in the time.
    return error ? std::string{}
                 : std::to_string(time.time_since_epoch().count()) + "-" + std::to_string(size);
}

std::vector<net::WebItem> listFolder(const fs::path& folder, std::int32_t& status)
{
    std::vector<net::WebItem> items;
    std::error_code error;
    // An error on the way ends the loop and goes into status, so the items may then be a part of
    // the folder.
    for (fs::directory_iterator entry{folder, error}, end; !error && entry != end;
         entry.increment(error)) {
        // An error of its own: a file that vanishes meanwhile is left out, and the listing goes
        // on.
        std::error_code gone;
        if (!fs::is_regular_file(entry->symlink_status(gone)))
            continue;
        net::WebItem item{.name = entry->path().filename()};
        item.size = entry->file_size(gone);
        item.version = versionOfFile(entry->path());
        // Many programs leave a copy the time of the file that it was made from.
        if (struct stat status; stat(entry->path().c_str(), &status) == 0)
            item.modified = status.st_ctim.tv_sec;
        if (!gone && !item.version.empty())
            items.push_back(std::move(item));
    }
    status = statusOfError(error.value());
    return items;
}

std::int32_t copyFile(const fs::path& source, const fs::path& target, bool mustLast)
{
    std::error_code error;
    if (!fs::is_directory(target.parent_path(), error))
        return statusOfError(ENOENT);
    // O_NOFOLLOW refuses a link in the last place, and O_NONBLOCK keeps a named pipe without a
    // writer from holding up the call.
    const int input = ::open(source.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (input < 0)
        return statusOfError(errno);
    const auto copy = os::Replacement::begin(target);
    std::string block(1 << 16, '\0');
    ssize_t count = 0, size = 0;
    bool isWhole = copy != nullptr;
    // Ends with 0 in count at the end of the file, -1 after a failed read, or isWhole false after
    // a failed append. Only the first may be committed.
    for (; isWhole && (count = ::read(input, block.data(), block.size())) > 0; size += count)
        isWhole = copy->append({block.data(), static_cast<std::size_t>(count)});
    // Small means up to 65536 bytes, the length of one block.
    const bool isSmall = size <= std::ssize(block);
    isWhole = isWhole && count == 0 && copy->commit(isSmall && !mustLast);
    // Taken before close can change it. If it is 0, EIO stands in and gives 500.
    const int failure = errno;
    ::close(input);
    return isWhole ? 200 : statusOfError(failure ? failure : EIO);
}

std::int32_t putOnShare(const fs::path& source, const fs::path& target)
{
    const std::int32_t status = copyFile(source, target, true);
    std::error_code error;
    if (status != 200 || os::shareWithFolder(target))
        return status;
    // A file that the others can't read is taken away again and reported as 403, so it doesn't
    // pass for delivered.
    fs::remove(target, error);
    return statusOfError(EACCES);
}

}
