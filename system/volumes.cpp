#include "system/volumes.h"

#include <mntent.h>

#include <cerrno>
#include <cstdio>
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

}

std::vector<Mount> listMounts()
{
    const std::unique_ptr<FILE, int (*)(FILE*)> table{
        setmntent("/proc/self/mounts", "r"), endmntent};
    std::vector<Mount> mounts;
    while (const mntent* entry = table ? getmntent(table.get()) : nullptr)
        mounts.push_back(describe(*entry));
    return mounts;
}

std::int32_t mountServerVolume(const std::string&)
{
    return EOPNOTSUPP;
}

}
