#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Text between UTF-16 and the encodings that as_extra.h names. One that is not known raises
// errBadParameter.

namespace pellumo {

inline constexpr std::int32_t pdfDocEncoding = -10;

std::u16string decodeText(std::string_view bytes, std::int32_t encoding);

struct EncodedText {
    std::string bytes;
    bool lossy = false; // characters that the encoding lacks became "?"
};
EncodedText encodeText(std::u16string_view text, std::int32_t encoding);

// The encoding of the strings that the platform itself gives and takes: Roman, for this host speaks
// English.
inline constexpr std::int32_t platformEncoding = 0;

// The encoding that has every character of the text: the wanted one if it does, then that of the
// platform. -1 when none has.
std::int32_t suitableEncoding(std::u16string_view text, std::int32_t wanted);

// Each script has one encoding, and several encodings may share a script. -1 for an encoding that
// is not known; the platform's encoding for a script without one.
std::int32_t scriptOfEncoding(std::int32_t encoding);
std::int32_t encodingOfScript(std::int32_t script);

// Unicode in the forms that as_extra.h names. What is no valid Unicode becomes U+FFFD.
std::u16string decodeUnicode(std::string_view bytes, std::int32_t form);
std::string encodeUnicode(std::u16string_view text, std::int32_t form);

}
