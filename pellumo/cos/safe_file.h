#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace pellumo::cos {

// Null, with errno set, when it can't be read.
std::optional<std::string> readWholeFile(const std::string& path);

// Puts a file with these contents, one after the other, in the place of `path`. It is written
// beside and renamed when it is safe on the disk: at every moment, the old file or the new one is
// there whole. False, with errno set and the old file untouched, when that fails.
bool replaceFile(const std::string& path, std::initializer_list<std::string_view> contents);

}
