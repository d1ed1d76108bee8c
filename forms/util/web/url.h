#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The parts of a URL, as they stand in the parsed string; what is missing is empty.
struct ParsedURL {
    enum Kind : std::int32_t {
        other = 0,
        http = 1,
        https = 2,
        ftp = 3,
        file = 4,
        relative = 5, // no scheme
        smb = 6,
        javascript = 7,
    };

    Kind kind = other;
    std::string_view scheme; // without the colon
    std::string_view authority; // user, password, host and port as written
    std::string_view user;
    std::string_view password;
    std::string_view host; // without the brackets of an IPv6 address
    bool bracketedHost = false;
    std::int32_t port = 0; // 0 when neither the URL nor its scheme has one
    std::string_view path;
    std::string_view query; // with its "?"
    std::string_view fragment; // with its "#"
};

enum URLError : std::int32_t {
    urlOk = 0,
    urlMissing = -2,
    urlMalformed = -5,
};

URLError ParseURL(const char* url, ParsedURL& parsed);

// The URL that a reference in a document leads to. A reference that is no URL comes back as it is.
std::string ResolveURL(const char* documentURL, const char* reference);

// Whether a reference in a document leads to the document's own scheme, host and port. Whoever goes
// on to use the reference must use what ResolveURL makes of it.
bool IsSameOrigin(const char* documentURL, const char* reference);

// Which parts CompareURLs looks at.
enum URLCompareFlags : std::uint32_t {
    compareScheme = 0x1,
    compareHost = 0x2, // never minds the case
    comparePort = 0x4,
    compareUser = 0x8,
    comparePassword = 0x10,
    comparePath = 0x20,
    compareQuery = 0x80,
    ignoreUserCase = 0x100,
    ignorePasswordCase = 0x200,
    ignorePathCase = 0x400,
    ignoreQueryCase = 0x1000,
    ignoreEscapeCase = 0x2000, // in the path
};

enum class URLComparison : std::int32_t {
    different = 0,
    equal = 1,
    secondIsBelow = 3, // its path lies in the folder of the first one's
    firstIsBelow = 5,
    sameFolder = 7,
    failed = 0x80000,
};

// Compares the parts that the flags name. Fragments never count.
URLComparison CompareURLs(
    const char* first, const char* second, std::uint32_t flags, URLError* error = nullptr);

// Writes "file://C:\folder" as "file://C|/folder"; other URLs stay as they are.
std::string NormalizeFileURL(std::string url);
// Removes "." and ".." segments; none leads out of the path.
std::string NormalizeURLPath(std::string path, bool lowerCaseEscapes);
// All eight groups of four digits; empty for what is no IPv6 address.
std::string ExpandIPv6Host(std::string_view host);
