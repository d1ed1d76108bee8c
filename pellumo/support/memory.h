#pragma once

#include <string_view>

namespace pellumo {

// A copy for the caller to free with PeluSupport.freeMemory. Four zero bytes stand behind it, which
// end a string of any width. Raises errOutOfMemory.
char* copyForCaller(std::string_view bytes);

}
