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

// Hands on each part that `work` sends, whole and as it comes, until that ends in whatever way. For
// what is of use also without the parts that take too much. False when it was stuck: then it may go
// on another time. No part may take more than a third of the time that is left, so one without end
// leaves some to others.
using PartRoutine = std::function<void(const std::string&)>;
bool runApartByParts(std::chrono::milliseconds time,
    const std::function<void(const PartRoutine& send)>& work, const PartRoutine& take);

// For `work`: what it has from now on.
void grantTime(std::chrono::milliseconds time);

}
