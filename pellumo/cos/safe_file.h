#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace pellumo::cos {

// Has `take` see one piece after the other until it returns false. False, with errno set, when the
// file can't be read.
bool readInPieces(const std::string& path, const std::function<bool(std::string_view piece)>& take);

// Null, with errno set, when it can't be read.
std::optional<std::string> readWholeFile(const std::string& path);

// Puts a file with these contents, one after the other, in the place of `path`, as an
// os::Replacement. False, with errno set and the old file untouched, when that fails.
bool replaceFile(const std::string& path, std::span<const std::string_view> contents);

}
