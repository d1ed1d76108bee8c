/*
 * Looks a glyph name up in a table that is built once from an included list and, failing that,
 * reads the four digits of a uniXXXX name as the character.
 */
#include "forms/fields/appearance/fonts/glyph_names.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <unordered_map>

namespace {

using GlyphList = std::unordered_map<std::string_view, char16_t>;

// Names are separated by single spaces and numbered upwards from character: 0x41 with "A B C"
// gives B 0x42. The keys are views, so the text behind names has to outlive the list.
void addGlyphs(GlyphList& list, char16_t character, std::string_view names)
{
    for (std::size_t end = 0; end != names.npos; ++character) {
        end = names.find(' ');
        list.emplace(names.substr(0, end), character);
        names.remove_prefix(end == names.npos ? names.size() : end + 1);
    }
}

const GlyphList& glyphList()
{
    static const GlyphList list = [] {
        GlyphList made;
#define GLYPHS(first, names) addGlyphs(made, first, names);
#include "pellumo/api/glyph_names.inc"
#undef GLYPHS
        return made;
    }();
    return list;
}

}

char16_t GlyphCharacter(std::string_view name)
{
    if (const auto known = glyphList().find(name); known != glyphList().end())
        return known->second;
    if (name.size() != 7 || !name.starts_with("uni"))
        return 0;
    int value = 0;
    for (const char digit : name.substr(3))
        value = value << 4 | std::max(hexDigitValue(digit), 0);
    return static_cast<char16_t>(value);
}
