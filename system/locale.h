#pragma once

#include <string>

namespace os {

// The user's language and country, such as "ja_JP"; "en_US" when none is set.
std::string userLocale();

}
