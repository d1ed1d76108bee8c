/*
 * Tests a text letter by letter, first for a code in WinAnsi, then for a glyph in the font's
 * embedded program. The second test needs a program that opens; without one the first decides
 * alone. openLastFont keeps one program between calls, so its state outlives each question.
 */
#include "pellumo/fonts/legible_text.h"

#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/font_dictionary.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cstdint>
#include <set>
#include <utility>

namespace pellumo::fonts {
namespace {

// Thousands of fields in a row have one font. Null for one that can't be read.
EngineFont* openLastFont(CosObj font)
{
    // The document's serial is part of the key, so an equal handle from another document doesn't
    // get this font.
    static std::pair<std::uint32_t, CosObj> last;
    static Counted<EngineFont> opened;
    const std::pair key{cos::getObjectDoc(font)->serial, font};
    // The key is stored even when the result is null, so a font that can't be read isn't tried
    // again on each call in a row.
    if (std::exchange(last, key) != key)
        opened = openDocumentFont(font);
    return opened.get();
}

// True as well where the program names no letters.
bool hasLetter(EngineFont& font, char16_t letter)
{
    bool isThere = true;
    catchError([&] {
        const FT_CharMap letters = font.face()->charmap;
        isThere = !letters || letters->encoding != FT_ENCODING_UNICODE
            || font.glyphOfCharacter(letter) != 0;
    });
    return isThere;
}

}

bool isSurelyLegible(CosObj font, std::u16string_view text)
{
    constexpr char16_t noBreakSpace = 0xA0;
    std::set<char16_t> letters{text.begin(), text.end()};
    // These need no glyph, so a text of nothing else counts as legible.
    std::erase_if(
        letters, [](char16_t letter) { return letter <= u' ' || letter == noBreakSpace; });
    if (!std::ranges::all_of(
            letters, [](char16_t letter) { return encode(BaseEncoding::winAnsi, letter) != 0; }))
        return false;
    EngineFont* const program
        = isFontDictionary(font) && isFontProgramEmbedded(font) ? openLastFont(font) : nullptr;
    return !program || std::ranges::all_of(letters, [&](char16_t letter) {
        return hasLetter(*program, letter);
    });
}

}
