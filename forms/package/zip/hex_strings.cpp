#include "forms/package/zip/hex_strings.h"

#include "pellumo/api/ascii.h"

namespace pkg {
namespace {

unsigned valueOf(char digit)
{
    return static_cast<unsigned char>(digit > '@' ? digit - 'A' + 10 : digit - '0') & 15;
}

}

std::string hexToBytes(std::string_view text)
{
    std::string bytes;
    bytes.reserve(text.size() / 2);
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        bytes += static_cast<char>(valueOf(text[i]) << 4 | valueOf(text[i + 1]));
    return bytes;
}

}
