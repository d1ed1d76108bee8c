/*
 * Finds the user's base folders from the environment, with places in the home folder to fall back
 * on, and shuts the program's own folders to others. Nothing is kept between calls, so a changed
 * variable counts at the next one.
 */
#include "system/folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

namespace os {
namespace {

// Only absolute paths count in these variables.
std::filesystem::path folderFrom(const char* variable, const char* inHome)
{
    const char* value = std::getenv(variable);
    return value && value[0] == '/' ? std::filesystem::path{value} : homeFolder() / inHome;
}

}

std::filesystem::path homeFolder()
{
    if (const char* home = std::getenv("HOME"); home && home[0] == '/')
        return home;
    // Without a usable HOME the password database decides, and the root folder serves when that
    // has no entry.
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/";
}

std::filesystem::path preferencesFolder()
{
    return folderFrom("XDG_CONFIG_HOME", ".config");
}

std::filesystem::path dataFolder()
{
    return folderFrom("XDG_DATA_HOME", ".local/share");
}

std::filesystem::path cachesFolder()
{
    return folderFrom("XDG_CACHE_HOME", ".cache");
}

void closeOwnFolders()
{
    namespace fs = std::filesystem;
    for (const fs::path& folder : {preferencesFolder(), dataFolder()}) {
        std::error_code error; // shows when something is kept there
        fs::create_directories(folder / "pellumo", error);
        // Also for a folder that was there before: its mode is replaced, not added to.
        fs::permissions(folder / "pellumo", fs::perms::owner_all, error);
    }
}

}
