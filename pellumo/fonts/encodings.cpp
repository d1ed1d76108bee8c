/*
 * Translates between codes, glyph names and characters. The tables are built from the included
 * lists on first use and shared from then on. decode goes from a code to its name and from there
 * to the character, except for dingbats, and encode searches for the code that decodes to a
 * character. Names that the tables lack are read as "uni" with four digits or as Cyrillic names.
 */
#include "pellumo/fonts/encodings.h"

#include "pellumo/api/dingbats.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <string>
#include <unordered_map>
#include <utility>

namespace pellumo::fonts {
namespace {

using GlyphNames = std::array<std::string_view, 256>;

struct Encodings {
    GlyphNames standard, macRoman, winAnsi, pdfDoc, symbol, zapfDingbats;
    std::unordered_map<std::string_view, char32_t> characters;

    Encodings()
    {
#define LATIN(name, character, standardCode, macCode, winCode, pdfCode, ...)                       \
    add(#name, character, standardCode, macCode, winCode, pdfCode);
#include "pellumo/fonts/latin_glyphs.inc"
#undef LATIN
#define SYMBOL(code, name, width) symbol[code] = #name;
#define DINGBAT(code, name, width) zapfDingbats[code] = #name;
#include "pellumo/fonts/symbol_glyphs.inc"
#undef SYMBOL
#undef DINGBAT
        // Where a name is in both lists, the one above knows better what Latin text means by it.
#define GLYPHS(first, names) addNames(first, names);
#include "pellumo/api/glyph_names.inc"
#undef GLYPHS
        // An entry of the Latin list has one code for each encoding, so the second codes of these
        // glyphs are set by hand.
        macRoman[0xCA] = "space";
        winAnsi[0xA0] = "space";
        winAnsi[0xAD] = "hyphen";
        // Has to run after everything else has filled winAnsi, because it takes each code that is
        // still empty. Codes below 0x21 are left alone.
        for (std::size_t code = 0x21; code < 256; ++code)
            if (winAnsi[code].empty())
                winAnsi[code] = "bullet";
    }

    void addNames(char32_t character, std::string_view names)
    {
        // The names belong to consecutive characters: 0x391 with "Alpha Beta" gives Alpha 0x391
        // and Beta 0x392. Since emplace keeps an entry that exists, a name added earlier retains
        // its character.
        for (std::size_t end = 0; end != names.npos; ++character) {
            end = names.find(' ');
            characters.emplace(names.substr(0, end), character);
            names.remove_prefix(end == names.npos ? names.size() : end + 1);
        }
    }

    void add(std::string_view name, char32_t character, int standardCode, int macCode, int winCode,
        int pdfCode)
    {
        characters.emplace(name, character);
        for (auto [encoding, code] : {std::pair{&standard, standardCode}, {&macRoman, macCode},
                 {&winAnsi, winCode}, {&pdfDoc, pdfCode}})
            if (code != 0)
                (*encoding)[static_cast<std::size_t>(code)] = name;
    }
};

const Encodings& encodings()
{
    static const Encodings all;
    return all;
}

}

std::string_view glyphName(BaseEncoding encoding, std::uint8_t code)
{
    const Encodings& all = encodings();
    switch (encoding) {
    case BaseEncoding::standard:
        return all.standard[code];
    case BaseEncoding::macRoman:
        return all.macRoman[code];
    case BaseEncoding::winAnsi:
        return all.winAnsi[code];
    case BaseEncoding::pdfDoc:
        return all.pdfDoc[code];
    case BaseEncoding::symbol:
        return all.symbol[code];
    case BaseEncoding::zapfDingbats:
        return all.zapfDingbats[code];
    }
    return {};
}

// Russian letters have two names, by their number in an old list and by their sound.
static char32_t cyrillicCharacter(std::string_view name)
{
    // In the order of Unicode from 0x410 on, so that the index is the distance from "A". "Io" is
    // left out because its characters lie outside that run.
    constexpr std::array<std::string_view, 32> sounds{"A", "Be", "Ve", "Ge", "De", "Ie", "Zhe",
        "Ze", "Ii", "Iishort", "Ka", "El", "Em", "En", "O", "Pe", "Er", "Es", "Te", "U", "Ef",
        "Kha", "Tse", "Che", "Sha", "Shcha", "Hardsign", "Yeri", "Softsign", "Ereversed", "IU",
        "IA"};
    constexpr std::string_view listed = "afii100", sounding = "cyrillic";
    constexpr char32_t capitalA = 0x410, smallA = 0x430, capitalIo = 0x401, smallIo = 0x451;
    if (name.size() == listed.size() + 2 && name.starts_with(listed)) {
        const int number = (name[7] - '0') * 10 + name[8] - '0';
        // Capitals count from 17 and small letters from 65. "afii10024" is place 7, and less one
        // for the "Io" before it, that gives 0x416. Numbers between the two runs come out above 32
        // and are refused.
        const int place = number >= 65 ? number - 65 : number - 17; // "Io" is the seventh
        if (place < 0 || place > 32)
            return 0;
        if (place == 6)
            return number >= 65 ? smallIo : capitalIo;
        return (number >= 65 ? smallA : capitalA) + static_cast<char32_t>(place - (place > 6));
    }
    if (!name.ends_with(sounding) || name.size() == sounding.size())
        return 0;
    std::string sound{name.substr(0, name.size() - sounding.size())};
    const bool isSmall = sound[0] >= 'a' && sound[0] <= 'z';
    // The list has capitals: "zhe" is looked up as "Zhe" and found at 6, which gives 0x436. "iu"
    // and "ia" need their own cases, as both of their letters are capitals there.
    if (isSmall)
        sound = sound == "iu" ? "IU"
            : sound == "ia"   ? "IA"
                              : char(sound[0] - 'a' + 'A') + sound.substr(1);
    if (sound == "Io")
        return isSmall ? smallIo : capitalIo;
    const auto found = std::ranges::find(sounds, sound);
    return found == sounds.end()
        ? 0
        : (isSmall ? smallA : capitalA) + static_cast<char32_t>(found - sounds.begin());
}

char32_t glyphCharacter(std::string_view name)
{
    const auto& characters = encodings().characters;
    if (const auto found = characters.find(name); found != characters.end())
        return found->second;
    std::uint32_t value = 0;
    if (name.size() == 7 && name.starts_with("uni")) {
        const char* const end = name.data() + name.size();
        // All four places must be digits: "uni20AC" gives 0x20AC, but in "unicorn" reading stops
        // at the "o", and the name is tried as a Cyrillic one.
        if (std::from_chars(name.data() + 3, end, value, 16).ptr == end)
            return value;
    }
    return cyrillicCharacter(name);
}

std::string glyphNameOf(char32_t character)
{
    if (const std::uint8_t code = encode(BaseEncoding::winAnsi, character))
        return std::string{glyphName(BaseEncoding::winAnsi, code)};
    std::string_view shortest;
    // The map has no order to rely on, so names of equal length are compared as text; that way the
    // same character gets the same name each time.
    for (const auto& [name, itsCharacter] : encodings().characters)
        if (itsCharacter == character
            && (shortest.empty()
                || std::pair{name.size(), name} < std::pair{shortest.size(), shortest}))
            shortest = name;
    if (!shortest.empty() || !character)
        return std::string{character ? shortest : ""};
    char numbered[16];
    std::snprintf(numbered, sizeof numbered, "uni%04X", static_cast<unsigned>(character));
    return numbered;
}

char32_t decode(BaseEncoding encoding, std::uint8_t code)
{
    return encoding == BaseEncoding::zapfDingbats ? dingbatCharacter(code)
                                                  : glyphCharacter(glyphName(encoding, code));
}

std::uint8_t encode(BaseEncoding encoding, char32_t character)
{
    // Starts at 1 because 0 is the answer for a character that the encoding lacks. If several
    // codes decode to the character, the lowest is returned.
    for (int code = 1; character != 0 && code < 256; ++code)
        if (decode(encoding, static_cast<std::uint8_t>(code)) == character)
            return static_cast<std::uint8_t>(code);
    return 0;
}

}
