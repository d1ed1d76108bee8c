#pragma once

#include <string>
#include <string_view>

// The conversions between Unicode and code pages that need no font.
namespace shaping {

enum CodecFlag : unsigned {
    keepCharactersWhole = 1, // at the end of the decoded text's room
    withEscapes = 4,
    expandReturns = 8,
    oneCharacter = 0x10,
    // What is written for a character that the code page lacks. The first two are also read.
    escapeAsHex = 0x20,
    escapeAsPrefixedHex = 0x40,
    escapeAsQuestionMark = 0x60,
    escapeAsError = 0x80,
    escapeAsByte1 = 0xA0,
    escapeForms = 0xE0,
    // How control bytes are decoded.
    manyControls = 0x100,
    rawControls = 0x200,
    controlModes = 0x700,
    symbolArea = 0x1000,
    matchBackwards = 0x2000,
    keepLineEnds = 0x4000,
};

enum class CodecResult {
    done,
    platformFailure,
    noEscapes,
    outputTooSmall,
    invalid,
    unknownEscape,
    unmappable,
    noCodec,
};

// What was converted, also when the result is an error.
template <class Unit> struct Converted {
    CodecResult result = CodecResult::done;
    std::basic_string<Unit> output;
    std::size_t consumed = 0; // units of the input
};

bool HasDecoder(int codePage);

// Units are char16_t or char32_t. A capacity of 0 is no limit.
template <class Unit>
Converted<char> Encode(
    unsigned flags, int codePage, std::basic_string_view<Unit> text, std::size_t capacity = 0);
template <class Unit>
Converted<Unit> Decode(
    unsigned flags, int codePage, std::string_view bytes, std::size_t capacity = 0);

}
