/*
 * Decodes a text character by character with ICU and stops at the first one that is malformed or
 * that the caller's test refuses; an empty text passes.
 */
#include "forms/package/utf8_text.h"

#include "forms/engine/base/xml_text.h"

#include <unicode/utf8.h>

#include <cstdint>

namespace pkg {
namespace {

template <class Test> bool consistsOf(std::string_view text, Test isAllowed)
{
    const auto length = static_cast<std::int32_t>(text.size());
    for (std::int32_t i = 0; i < length;) {
        UChar32 character = 0;
        U8_NEXT(text.data(), i, length, character);
        // U8_NEXT gives a negative number for malformed bytes, so this check has to come before
        // the test.
        if (character < 0 || !isAllowed(character))
            return false;
    }
    return true;
}

}

bool isUTF8(std::string_view text)
{
    return consistsOf(text, [](UChar32) { return true; });
}

bool isXMLText(std::string_view text)
{
    return consistsOf(
        text, [](UChar32 character) { return IsXMLChar(static_cast<char32_t>(character)); });
}

}
