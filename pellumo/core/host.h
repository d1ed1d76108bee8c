#pragma once

namespace pellumo {

// Builds every function table of the host, once a process.
void startHost();

}
