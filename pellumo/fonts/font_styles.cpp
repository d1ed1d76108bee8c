/*
 * Fills style records for fonts of a document and for installed ones. For the former, entries of
 * the font descriptor come first, and the font's name or the standard font most like it fills the
 * gaps; for the latter, the fields of InstalledFont are turned into atoms and codes. Both go
 * through genericFamily and scriptOfOrdering, so their answers use the same words and numbers.
 */
#include "pellumo/fonts/content_fonts.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/installed_fonts.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/text/text.h"

#include <algorithm>
#include <array>
#include <string>

// How fonts look, whether they are in a document or installed.

namespace pellumo::model {

using namespace fonts;

namespace {

// In the order of the stretches 1 to 9, so the index is the stretch less one: 5 is Normal.
constexpr std::array stretchNames{"UltraCondensed", "ExtraCondensed", "Condensed", "SemiCondensed",
    "Normal", "SemiExpanded", "Expanded", "ExtraExpanded", "UltraExpanded"};

Atom genericFamily(bool isMonospaced, bool isSerif)
{
    // Fixed pitch wins over serifs, so a font like Courier, which has both, is monospace.
    return isMonospaced ? "monospace"_atom : isSerif ? "serif"_atom : "sans-serif"_atom;
}

// In UTF-8, whatever the document has written it in.
std::string familyText(std::string_view bytes)
{
    constexpr std::int16_t utf8 = 2;
    const HostText text
        = text::newTextFromPlainStringN(bytes.data(), static_cast<std::int32_t>(bytes.size()));
    std::string result = text::getTextUnicode(text, utf8);
    text::destroyText(text);
    return result;
}

// A subset with codes of its own doesn't get the family's true name: it would be taken for the font
// by whoever asks for that.
std::string familyOfProgram(CosObj dictionary)
{
    const Counted<EngineFont> font = openDocumentFont(dictionary);
    // When the program can't be opened or is symbolic, the name up to its first hyphen or comma
    // serves: Times-Roman gives Times.
    return font && !font->source().symbolic
        ? font->source().menuFamily
        : std::string{familyOfFontName(baseFontName(dictionary))};
}

constexpr bool isBold(const InstalledFont& font)
{
    // Only 700 itself counts. A font of weight 800 gets no bold bit in its style kind and keeps
    // the word for its weight in the local name, so the two agree.
    return font.weight == 700;
}

}

bool getContentFontStyle(ContentFont font, FontStyleRecord* style, std::int32_t)
{
    // Bits of the Flags entry as the PDF standard numbers them: 66 is 0x42, italic with serifs.
    enum : std::int32_t { fixedPitch = 1, serif = 2, italic = 0x40, forceBold = 0x40000 };
    const CosObj dictionary = static_cast<PdfFont*>(font)->dictionary;
    const CosObj descriptor = fontDescriptor(dictionary);
    const std::string_view name = baseFontName(dictionary);
    const std::int32_t flags = integerOr(entryOf(descriptor, "Flags"_atom), 0);
    const bool isDescribed = isDictionary(descriptor);

    const auto says = [name](std::string_view word) { return name.find(word) != name.npos; };
    const bool soundsBold = says("Bold") || (flags & forceBold) != 0;
    // A FontWeight in the descriptor overrules the name. Without one, X-SemiBold is taken for 700,
    // as the word is looked for anywhere in the name.
    style->weight = integerOr(entryOf(descriptor, "FontWeight"_atom), soundsBold ? 700 : 400);
    style->italic = says("Italic") || says("Oblique") || (flags & italic) != 0;
    style->scriptCode = scriptOfOrdering(cjkOrdering(dictionary));
    const Atom stretch = nameOf(entryOf(descriptor, "FontStretch"_atom));
    style->stretch = stretch != Atom::none ? stretch : "Normal"_atom;
    const StandardFont& standard = standardFontLike(name);
    // Without a descriptor the flags are 0, which would make every font sans-serif, so the
    // standard font's name decides instead.
    style->genericFamily = isDescribed
        ? genericFamily((flags & fixedPitch) != 0, (flags & serif) != 0)
        : genericFamily(standard.name.starts_with("Courier"), standard.name.starts_with("Times"));
    const std::string_view family = bytesOf(entryOf(descriptor, "FontFamily"_atom));
    style->family = internAtom(family.empty() ? familyOfProgram(dictionary) : familyText(family));
    return true;
}

bool getSysFontStyle(SysFont font, FontStyleRecord* style)
{
    const auto& installed = *static_cast<InstalledFont*>(font);
    style->weight = installed.weight;
    style->italic = installed.italic;
    style->scriptCode = scriptOfOrdering(installed.ordering);
    // The stretch must be from 1 to 9, as stretchFromWidth gives it; anything else would read
    // outside the array.
    style->stretch = internAtom(stretchNames[static_cast<std::size_t>(installed.stretch - 1)]);
    style->genericFamily = genericFamily(installed.monospaced, installed.hasSerifs());
    style->family = internAtom(installed.family);
    return true;
}

std::int32_t getSysFontStyleKind(SysFont font)
{
    const auto& installed = *static_cast<InstalledFont*>(font);
    // Bold is 1 and italic 2, so a bold italic font is 3.
    return (isBold(installed) ? 1 : 0) + (installed.italic ? 2 : 0);
}

Atom getSysFontFamily(SysFont font)
{
    return internAtom(static_cast<InstalledFont*>(font)->family);
}

std::int32_t getSysFontTechnology(SysFont font)
{
    return scriptOfOrdering(static_cast<InstalledFont*>(font)->ordering);
}

// The full name without the words that the style kind stands for.
void getSysFontLocalName(SysFont font, HostText text)
{
    const auto& installed = *static_cast<InstalledFont*>(font);
    std::string name = installed.fullName;
    // Takes out the first match only. The space at the start of each word goes with it and keeps
    // SemiBold whole: DejaVu Sans Bold becomes DejaVu Sans, while X SemiBold isn't touched.
    const auto drop = [&](std::string_view word) {
        if (const auto at = name.find(word); at != name.npos)
            name.erase(at, word.size());
    };
    drop(" Regular");
    if (isBold(installed))
        drop(" Bold");
    if (installed.italic) {
        drop(" Italic");
        drop(" Oblique");
    }
    constexpr std::int16_t utf8 = 2;
    text::setTextFromString(text, name.c_str(), utf8);
}

}
