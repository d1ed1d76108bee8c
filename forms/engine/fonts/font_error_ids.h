#pragma once

#include <cstdint>

// What goes wrong with fonts and encodings. The numbers are the keys of the texts.
namespace FontError {
enum Id : std::uint16_t {
    noFont = 20484,
    unknownEncoding = 20487,
    fontFailed = 20500,
    characterMapFailed = 20501,
    encodingFailed = 20502,
    textFailed = 20503,
    noJapanese = 20505,
    noKorean = 20506,
    noSimplifiedChinese = 20507,
    noTraditionalChinese = 20508,
    noScriptSupport = 20509,
};
}
