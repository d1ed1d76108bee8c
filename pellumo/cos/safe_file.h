#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace pellumo::cos {

// Null, with errno set, when it can't be read.
std::optional<std::string> readWholeFile(const std::string& path);

// Puts a file with these contents, one after the other, in the place of `path`, as an
// os::Replacement. False, with errno set and the old file untouched, when that fails.
bool replaceFile(const std::string& path, std::initializer_list<std::string_view> contents);

}
