#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

namespace pellumo {

// Why something could not be done, in one line for the person who asked.
struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The host has failed at it.
struct HostRefusal : Refusal {
    using Refusal::Refusal;
};

// For a file whose own scripts keep people out of it, and from what they have entered there.
inline constexpr char howToOpenWithoutScripts[] = " (with --no-scripts before it, the file opens)";

std::string messageOf(std::int32_t hostError);
std::string inQuotes(const std::string& text);
// With line ends, tabs, backslashes and control characters escaped.
std::string onOneLine(const std::string& text);
// The text of which that has made this one, in which only backslashes may have changed.
std::string fromOneLine(std::string text);

}
