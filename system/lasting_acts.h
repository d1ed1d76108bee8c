#pragma once

#include <atomic>

namespace os {

// How often the process has put a file in its place or sent something: what can't be taken back,
// and may be more than others expect if it is done again.
std::atomic<int>& lastingActs();

}
