#pragma once

#include <optional>
#include <string>
#include <utility>

// Addresses are read by the library that goes on to fetch them, so that what the person is asked
// about is where the request goes.

namespace pellumo::net {

bool hasScheme(std::string_view address);
bool isWebAddress(std::string_view address); // http or https

// With blanks, controls and bytes beyond ASCII escaped. Nothing when no absolute address comes of
// it. The base may be empty.
std::optional<std::string> resolveAddress(const std::string& base, const std::string& address);

// "https://example.org:8443", in small letters and without the usual port. Empty for what is no web
// address.
std::string originOf(const std::string& address);

// The user name and password of "https://ann:secret@example.org".
std::optional<std::pair<std::string, std::string>> loginIn(const std::string& address);

}
