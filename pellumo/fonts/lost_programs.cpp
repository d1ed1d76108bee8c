/*
 * Finds the fonts of a document whose program is missing or won't open, and removes the program
 * entries from their descriptors. Simple fonts with a ToUnicode entry also get a new encoding, in
 * which nameGlyphs names the glyph of each code after the character it stands for. Another font
 * can then be asked for the same glyphs by name.
 */
#include "pellumo/fonts/lost_programs.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace pellumo::fonts {

using namespace model;

namespace {

bool lacksProgram(CosObj font)
{
    if (isFontProgramEmbedded(font))
        return !openDocumentFont(font);
    // Without an embedded program, only a name that baseFontName changes marks the font as lost. A
    // font with its plain name was never meant to carry one.
    const char* name = atomName(nameOf(entryOf(font, "BaseFont"_atom)));
    return name && baseFontName(font) != name; // nobody has a subset but the file
}

// 0 for what is no single character: other fonts have the ligatures of "f" alone.
char16_t characterFor(std::u16string_view text)
{
    constexpr std::array<std::u16string_view, 5> ligatures{u"ff", u"fi", u"fl", u"ffi", u"ffl"};
    constexpr char16_t firstLigature = 0xFB00;
    // The array follows the order of the Unicode ligatures: "ffi" is at 3 and gives 0xFB03.
    if (const auto found = std::ranges::find(ligatures, text); found != ligatures.end())
        return static_cast<char16_t>(firstLigature + (found - ligatures.begin()));
    return text.size() == 1 ? text.front() : u'\0';
}

// The program alone knew the glyphs of its codes.
void nameGlyphs(CosObj font)
{
    const CosDoc document = cos::getObjectDoc(font);
    const CosObj differences = cos::newArray(document, false, 0);
    const auto append = [&](CosObj item) {
        cos::putArrayItem(differences, cos::getArrayLength(differences), item);
    };
    // Read while the font still has its old Encoding, which is replaced at the end.
    const std::vector<std::u16string> texts = textsOfCodes(font);
    for (std::size_t code = 0; code < texts.size(); ++code) {
        const char16_t character = characterFor(texts[code]);
        if (character == 0)
            continue;
        // "uni", four hex digits and the closing zero fill the eight bytes exactly; 0xE9 gives
        // "uni00E9".
        char name[8];
        std::snprintf(name, sizeof name, "uni%04X", static_cast<unsigned>(character));
        append(cos::newInteger(document, false, static_cast<std::int32_t>(code)));
        append(cos::newNameFromString(document, false, name));
    }
    const CosObj encoding = cos::newDictionary(document, false, 1);
    cos::putDictEntry(encoding, "Differences"_atom, differences);
    cos::putDictEntry(font, "Encoding"_atom, encoding);
}

}

void replaceLostPrograms(CosDoc document)
{
    // Put back at the end, so that these replacements alone don't leave the document marked as
    // changed.
    const bool wasDirty = document->isDirty;
    // Object 0 heads the list of free objects in a PDF and is never a font.
    for (std::uint32_t number = 1; number < document->objects.size(); ++number) {
        const CosObj font
            = document->resolve(cos::Value::reference(number, document->objects[number].generation))
                  .handle();
        const Atom kind
            = isFontDictionary(font) ? nameOf(entryOf(font, "Subtype"_atom)) : Atom::none;
        const CosObj descriptor
            = isFontDictionary(font) ? fontDescriptor(font) : cos::getNullObject();
        // Type3 glyphs are content streams, so there is no program to lose. lacksProgram comes
        // last because it may have to open the font.
        if (!isDictionary(descriptor) || kind == "Type3"_atom || !lacksProgram(font))
            continue;
        for (const Atom key : {"FontFile"_atom, "FontFile2"_atom, "FontFile3"_atom})
            cos::removeDictEntry(descriptor, key);
        // The encoding of a Type0 font is a CMap, which has no place for Differences.
        if (kind != "Type0"_atom && !isNull(entryOf(font, "ToUnicode"_atom)))
            nameGlyphs(font);
    }
    document->isDirty = wasDirty;
}

}
