#pragma once

#include <cstdint>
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

std::vector<Mount> listMounts();

// Mounts the share of an "smb://" address and waits until it is there. 0, or an error: always one
// on this system, where users mount their shares themselves.
std::int32_t mountServerVolume(const std::string& url);

}
