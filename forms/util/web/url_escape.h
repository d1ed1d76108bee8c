#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace CAS {
class Text;
}

// Which bytes are written as "%" and two hexadecimal digits. Escapes that are there already stay as
// they are.
enum class URLEscape {
    full, // controls, the space, " # % < > \ ^ ` { } ~ and everything beyond ASCII
    keepFragment, // the same without #
    minimal, // the space, # and %
};
std::string EscapeURL(std::string_view bytes, URLEscape set = URLEscape::full);

// With keepASCII only bytes beyond ASCII are decoded. What is no escape stays as it is or, if
// strict, leaves no result.
std::optional<std::string> UnescapeURL(
    std::string_view escaped, bool keepASCII = false, bool strict = false);

// Latin-1 when that has every character, else escaped UTF-8.
std::string TextToURLBytes(const CAS::Text& text);
std::string TextToEscapedURL(const CAS::Text& text);

// Keeps the low eight bits of each character; ends at malformed input.
std::string UTF8ToLatin1(std::string_view utf8);
