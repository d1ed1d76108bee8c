#pragma once

#include <optional>
#include <string>

namespace pellumo::cos {

// Comes before the empty password, which opens most protected documents, but gives fewer rights.
// The next encrypted document takes it, and stays closed when it is wrong.
std::optional<std::string>& givenPassword();

}
