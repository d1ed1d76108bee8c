#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>

namespace pellumo::support {

// What `work` answers; nothing when it took more processor time than it had. It runs in a process
// of its own, since a few lines can keep a library busy for years that nothing else would end, or
// have it fill all memory, which raises errOutOfMemory. So what it changes isn't seen here, but for
// the host error that it raises.
std::optional<std::string> runApart(
    std::chrono::milliseconds time, const std::function<std::string()>& work);

// For `work`: what it has from now on.
void grantTime(std::chrono::milliseconds time);

}
