/*
 * Decodes a path from a code page to UTF-32, and encodes it as UTF-8 to open the file.
 */
#include "forms/engine/shaping/fonts/containers/wide_string.h"

#include "forms/engine/shaping/unicode/translators.h"

namespace shaping {

WRWideString::WRWideString(std::string_view bytes, int codePage)
    : codePoints_(WRGetToUnicodeTranslator().toUTF32Full(0, codePage, nullptr, bytes, 0).output)
{
}

std::string WRWideString::toUTF8() const
{
    constexpr int utf8 = 65001;
    auto converted = WRGetFromUnicodeTranslator().fromUTF32WithFallback(
        keepLineEnds | escapeAsQuestionMark, utf8, nullptr, codePoints_, 0);
    return converted.result == CodecResult::done ? std::move(converted.output) : "";
}

WRWideString::File WRWideString::open(const char* mode) const
{
    // An empty path opens nothing, and unique_ptr doesn't call fclose for a null file.
    return {codePoints_.empty() ? nullptr : std::fopen(toUTF8().c_str(), mode), std::fclose};
}

}
