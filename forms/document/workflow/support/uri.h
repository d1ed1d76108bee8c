#pragma once

#include <optional>
#include <string>
#include <string_view>

// Addresses of servers and of what lies there, as RFC 3986 has them.

struct URIReference {
    std::optional<std::string> scheme; // in small letters
    std::optional<std::string> authority; // the host in small letters
    std::string path; // of one with a scheme without "." and ".."
    std::optional<std::string> query;
    std::optional<std::string> fragment;

    // Escapes that aren't needed are undone. Nothing for a text with characters that no address
    // has, unless they are to be escaped.
    static std::optional<URIReference> parse(std::string_view text, bool escapesIllegal);
    std::string toString() const;
};

// As a part of an address that may have slashes. Nothing counts as an escape already.
std::string URIEscape(std::string_view bytes);
// Nothing for a "%" without two hexadecimal digits.
std::optional<std::string> URIUnescape(std::string_view text);
// The address of something in the folder of that address; a query stays at the end.
std::string URIAppendPath(std::string url, std::string_view segment);
