/*
 * Starts a program as a grandchild through two forks, and returns once the child in between has
 * been reaped.
 */
#include "system/applications.h"

#include <sys/wait.h>
#include <unistd.h>

namespace os {

bool launchApplication(const std::filesystem::path& folder, const std::string& argument)
{
    // "/apps/Name.app" leads to "/apps/Name.app/Name".
    const std::filesystem::path program = folder / folder.stem();
    if (access(program.c_str(), X_OK) != 0)
        return false;
    std::string name = program, given = argument;
    char* const arguments[] = {name.data(), given.empty() ? nullptr : given.data(), nullptr};
    const pid_t child = fork();
    if (child == 0) {
        // Its parent ends at once, so nobody has to wait for it.
        setsid();
        if (fork() == 0)
            execv(name.c_str(), arguments);
        _exit(0);
    }
    // True means that the child was forked and reaped; a failing execv doesn't show here.
    return child > 0 && waitpid(child, nullptr, 0) == child;
}

}
