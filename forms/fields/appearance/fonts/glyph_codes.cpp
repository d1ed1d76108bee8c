/*
 * Turns the text of a ToUnicode stream into a lookup from UTF-16 unit to font code. Hex strings
 * and brackets gather in a list until an operator arrives: endbfchar reads that list in pairs,
 * endbfrange in ranges, and other tokens just empty it.
 */
#include "forms/fields/appearance/fonts/glyph_codes.h"

#include "forms/fields/appearance/content/content_scanner.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"

#include <charconv>
#include <string>
#include <string_view>
#include <vector>

namespace {

constexpr std::size_t longestMap = 16u << 20;

// -1 for what isn't one code or one UTF-16 unit.
int numberOf(std::string_view token)
{
    int number = -1;
    // Six characters are the two brackets and four hex digits: <0041> gives 65, while the ligature
    // <00660069> has ten and stays -1.
    if (token.size() == 6 && token.front() == '<')
        std::from_chars(token.data() + 1, token.data() + 5, number, 16);
    return number;
}

void add(GlyphCodes& codes, int code, int unit)
{
    // The range is checked before the casts, which would wrap 0x10000 to 0. emplace leaves an
    // existing entry alone.
    if (code >= 0 && code <= 0xFFFF && unit > 0 && unit <= 0xFFFF)
        codes.emplace(static_cast<char16_t>(unit), static_cast<std::uint16_t>(code));
}

// <first> <last> <character>, or <first> <last> [<character> ...]
void addRange(GlyphCodes& codes, const std::vector<std::string_view>& tokens, std::size_t& at)
{
    const int first = numberOf(tokens[at]), last = numberOf(tokens[at + 1]);
    at += 2;
    if (tokens[at] != "[") {
        const int unit = numberOf(tokens[at++]);
        // <0010> <0012> <0041> gives A to C the codes 0x10 to 0x12. A last below first adds
        // nothing.
        for (int i = 0; unit >= 0 && first >= 0 && i <= last - first; ++i)
            add(codes, first + i, unit + i);
        return;
    }
    // The closing bracket ends this, not last. An entry that isn't one unit adds nothing but still
    // uses up its code.
    for (int code = first; ++at < tokens.size() && tokens[at] != "]"; ++code)
        if (first >= 0)
            add(codes, code, numberOf(tokens[at]));
    ++at;
}

}

GlyphCodes ReadGlyphCodes(CosObj toUnicode)
{
    GlyphCodes codes;
    if (Cos.getObjectType(toUnicode) != CosKind::stream)
        return codes;
    const std::string map = ReadStreamData(toUnicode, longestMap);
    std::vector<std::string_view> tokens; // since the last operator
    for (ContentScanner scanner{map}; scanner.next();) {
        const std::string_view token = scanner.token();
        if (token == "endbfchar")
            for (std::size_t i = 0; i + 1 < tokens.size(); i += 2)
                add(codes, numberOf(tokens[i]), numberOf(tokens[i + 1]));
        else if (token == "endbfrange")
            for (std::size_t i = 0; i + 2 < tokens.size();)
                addRange(codes, tokens, i);
        // Has to come after the operator checks, since clearing earlier would take their operands
        // away.
        if (token.front() == '<' || token == "[" || token == "]")
            tokens.push_back(token);
        else
            tokens.clear();
    }
    return codes;
}
