#pragma once

#include <string>
#include <string_view>

namespace pellumo::graphics {

// The JPEG file of a photo for which its camera was turned, as if it had been held upright. No
// pixel loses quality; a row that no block of the file fills may go. Empty for a photo that is
// upright, and for what can't be turned.
std::string turnUpright(std::string_view photo);

}
