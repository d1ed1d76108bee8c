#pragma once

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <string>
#include <string_view>

#include <unicode/uchar.h>
#include <unicode/utf8.h>

// An address as people read it, with the letters of their language in place of the escapes that
// stand for them: "smb://files/入会" for "smb://files/%E5%85%A5%E4%BC%9A". Other escapes may hide
// where it leads, and stay, and so do those in the name of a host.
inline std::string readableAddress(std::string_view address)
{
    constexpr std::size_t escapeLength = 3, longestLetter = 4;
    const std::size_t scheme = address.find("://");
    const std::size_t path = scheme == address.npos
        ? address.size()
        : std::min(address.find('/', scheme + 3), address.size());
    std::string shown{address.substr(0, path)};
    for (std::size_t at = path; at < address.size();) {
        std::string bytes;
        for (std::size_t i = at; bytes.size() < longestLetter; i += escapeLength) {
            const auto byte = readPercentEscape(address.substr(std::min(i, address.size())));
            if (!byte || static_cast<unsigned char>(*byte) < 0x80)
                break;
            bytes += *byte;
        }
        UChar32 letter = U_SENTINEL;
        std::int32_t length = 0;
        if (!bytes.empty())
            U8_NEXT(bytes.data(), length, static_cast<std::int32_t>(bytes.size()), letter);
        const bool isLetter = letter >= 0
            && (u_isalnum(letter) || (U_GET_GC_MASK(letter) & (U_GC_MN_MASK | U_GC_MC_MASK)));
        shown += isLetter ? bytes.substr(0, static_cast<std::size_t>(length))
                          : std::string{address.substr(at, 1)};
        at += isLetter ? escapeLength * static_cast<std::size_t>(length) : 1;
    }
    return shown;
}
