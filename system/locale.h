#pragma once

#include <optional>
#include <string>

namespace os {

// The user's language and country, such as "ja_JP"; "en_US" when none is set.
std::string userLocale();

// The number by which text services know the language of a locale: 0 for English, 12 for Arabic.
std::optional<int> languageNumber(std::string_view locale);

}
