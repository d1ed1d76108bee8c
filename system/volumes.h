#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace os {

// One mounted file system. Windows shares have the type "smbfs" and come from "//server/share", web
// folders have the type "webdavfs" and come from "server/folder".
struct Mount {
    std::string type;
    std::string source;
    std::string folder;
};

// The mounts of the system, behind what the person says himself: each line of the file "shares" in
// the program's settings has a share and the local folder that it is, as in
// "//server/forms /home/jane/forms".
std::vector<Mount> listMounts();

bool isOnShare(const std::string& path);

// Has a new file or folder on a share be for those whom the folder around it is for, whatever the
// umask says, and however private the file is that it was copied from. False where the owner of
// that folder still can't read it. What is on no share stays as it is.
bool shareWithFolder(const std::string& path);
void makeReadOnly(const std::string& path); // for its owner, too

// Mounts the share of an "smb://" address and waits until it is there; without a user as a guest.
// 0, or an error: EACCES when the server refuses the login. Users of this system mount their shares
// themselves, so that there is always an error, unless a test plays the server.
using VolumeMounter = std::function<std::int32_t(
    const std::string& url, const std::string& user, const std::string& password)>;
VolumeMounter& volumeMounter();
std::int32_t mountServerVolume(
    const std::string& url, const std::string& user = {}, const std::string& password = {});

}
