#include "system/volumes.h"

#include "system/folders.h"

#include <mntent.h>

#include <cerrno>
#include <cstdio>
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
            line.starts_with("//") && folder != line.npos)
            shares.push_back({"smbfs", line.substr(0, folder), line.substr(folder + 1)});
    return shares;
}

}

std::vector<Mount> listMounts()
{
    const std::unique_ptr<FILE, int (*)(FILE*)> table{
        setmntent("/proc/self/mounts", "r"), endmntent};
    std::vector<Mount> mounts = listOwnShares();
    while (const mntent* entry = table ? getmntent(table.get()) : nullptr)
        mounts.push_back(describe(*entry));
    return mounts;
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
