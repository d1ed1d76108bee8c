#pragma once

#include <string>
#include <string_view>

namespace os {

// The media type that this machine gives files with that extension; empty when it knows none.
std::string mediaTypeOfExtension(std::string_view extension);

}
