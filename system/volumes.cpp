/*
 * Lists mounts under common type names and uses that list to tell whether a path lies on a Windows
 * share. New items there get rights from the folder around them. Mounting goes through a
 * replaceable function, without which it fails.
 */
#include "system/volumes.h"

#include "system/folders.h"

#include <fcntl.h>
#include <mntent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <memory>

namespace os {
namespace {

Mount describe(const mntent& entry)
{
    Mount mount{entry.mnt_type, entry.mnt_fsname, entry.mnt_dir};
    if (mount.type == "cifs" || mount.type == "smb3") {
        mount.type = "smbfs";
    } else if (mount.type == "davfs" || mount.type == "fuse.davfs2") {
        mount.type = "webdavfs";
        if (const auto scheme = mount.source.find("://"); scheme != std::string::npos)
            mount.source.erase(0, scheme + 3);
    }
    return mount;
}

std::vector<Mount> listOwnShares()
{
    std::vector<Mount> shares;
    std::ifstream file{preferencesFolder() / "pellumo" / "shares"};
    for (std::string line; std::getline(file, line);)
        // Both may have blanks in their names.
        if (const std::size_t folder = line.find(" /");
            line.starts_with("//") && folder != line.npos) {
            // As the paths are written in which it is looked for: without ".." or a "/" at the end.
            const auto place = std::filesystem::path{line.substr(folder + 1)} / "";
            // From "//server/my forms /home/jane/", the share is "//server/my forms" and the
            // folder "/home/jane".
            shares.push_back(
                {"smbfs", line.substr(0, folder), place.lexically_normal().parent_path().string()});
        }
    return shares;
}

}

std::vector<Mount> listMounts()
{
    const std::unique_ptr<FILE, int (*)(FILE*)> table{
        setmntent("/proc/self/mounts", "r"), endmntent};
    std::vector<Mount> mounts = listOwnShares();
    // getmntent uses the same memory for each entry, so describe() copies the strings before the
    // next call.
    while (const mntent* entry = table ? getmntent(table.get()) : nullptr)
        mounts.push_back(describe(*entry));
    return mounts;
}

bool isOnShare(const std::string& path)
{
    const std::vector<Mount> mounts = listMounts();
    return std::ranges::any_of(mounts, [&](const Mount& each) {
        // The "/" keeps "/mnt/ab" from counting as part of "/mnt/a".
        return each.type == "smbfs" && path.starts_with(each.folder + "/");
    });
}

bool shareWithFolder(const std::string& path)
{
    const std::string item = path.substr(0, path.find_last_not_of('/') + 1);
    // Keeps its "/" at the end, without which the top folder of a share wouldn't count as on it.
    const std::string around = item.substr(0, item.rfind('/') + 1);
    if (!isOnShare(around))
        return true;
    // Others who see it come may put a link in its place that leads to a private file.
    const int file = ::open(item.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    // A descriptor opened with O_PATH can't be given to fchmod, but this name leads the calls
    // below to the very file that was opened.
    const std::string same = "/proc/self/fd/" + std::to_string(file);
    struct stat folder, own;
    if (::stat(around.c_str(), &folder) != 0 || ::stat(same.c_str(), &own) != 0) {
        ::close(file);
        return true;
    }
    const bool isOfGroup = own.st_gid == folder.st_gid
        || ::chown(same.c_str(), static_cast<uid_t>(-1), folder.st_gid) == 0;
    constexpr mode_t readable = 044, all = 077;
    // In a folder with 0775, a file with 0600 gets 0644 and a folder with 0700 gets 0775. If the
    // group can't be changed, the file gets 0604.
    mode_t rights = folder.st_mode & (S_ISDIR(own.st_mode) ? all : readable);
    if (!isOfGroup) // another group may do what all may
        rights &= 07;
    // Rights are only added, and noted only on success, so the answer below tells what really
    // holds.
    if (::chmod(same.c_str(), (own.st_mode & 07777) | rights) == 0)
        own.st_mode |= rights;
    ::close(file);
    return own.st_uid == folder.st_uid || (isOfGroup && own.st_mode & S_IRGRP)
        || own.st_mode & S_IROTH;
}

void makeReadOnly(const std::string& path)
{
    constexpr mode_t writable = 0222;
    // 07777 drops the file type from the mode; 0644 becomes 0444.
    if (struct stat file; ::stat(path.c_str(), &file) == 0)
        ::chmod(path.c_str(), file.st_mode & 07777 & ~writable);
}

VolumeMounter& volumeMounter()
{
    static VolumeMounter mounter;
    return mounter;
}

std::int32_t mountServerVolume(
    const std::string& url, const std::string& user, const std::string& password)
{
    return volumeMounter() ? volumeMounter()(url, user, password) : EOPNOTSUPP;
}

}
