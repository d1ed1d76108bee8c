/*
 * Finds a font of the engine for a font dictionary in a document. An embedded program is unpacked
 * within limits and opened, and when that fails the answer is null, without a search for another
 * font. A dictionary without a program is looked up by name in the shared font set, and failing
 * that gets a similar font under the name it asked for. Type 3 fonts, and fonts whose codes only
 * their missing program could explain, get null.
 */
#include "pellumo/fonts/engine/document_programs.h"

#include "pellumo/core/errors.h"
#include "pellumo/fonts/engine/font_names.h"
#include "pellumo/fonts/engine/font_set.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>

namespace pellumo::fonts {

using namespace model;

namespace {

// A few bytes of a file can unpack to this much, for each of its fonts.
constexpr std::size_t largestProgram = 64 << 20;
// EngineFont counts the bytes it holds in embeddedBytes as it comes and goes, so room returns when
// fonts are released.
constexpr std::size_t largestSumOfPrograms = 512 << 20;

// Empty when it can't be decoded, or is too large.
std::string readProgram(CosObj descriptor)
{
    CosObj stream = cos::getNullObject();
    // When several of the keys hold a stream, the last one wins.
    for (const Atom key : {"FontFile"_atom, "FontFile2"_atom, "FontFile3"_atom})
        if (isKind(entryOf(descriptor, key), CosKind::stream))
            stream = entryOf(descriptor, key);
    // With 500 MiB held already, 12 MiB are left, not 64. The difference is unsigned, so the sum
    // held must stay within the limit; the test at the end sees to that for what is read here.
    const std::size_t room
        = std::min(largestProgram, largestSumOfPrograms - EngineFont::embeddedBytes);
    std::string program;
    const std::int32_t error = catchError([&] {
        const std::unique_ptr<ByteStreamRecord, decltype(&support::closeStream)> bytes{
            cos::openStreamData(stream, CosData::decoded), support::closeStream};
        char block[16384];
        // A program of just the permitted size is read once more, so that an excess shows. The
        // string can outgrow the room by one block at most.
        while (bytes && program.size() <= room) {
            const auto count = support::readStream(block, 1, sizeof block, bytes.get());
            if (count <= 0)
                break;
            program.append(block, static_cast<std::size_t>(count));
        }
    });
    return error || program.size() > room ? std::string{} : program;
}

bool isComposite(CosObj font)
{
    return nameOf(entryOf(font, "Subtype"_atom)) == "Type0"_atom;
}

// Whether its codes mean what the program alone knows.
bool hasOwnCodes(CosObj font)
{
    constexpr std::int32_t symbolic = 4;
    // An Encoding entry of whatever kind outweighs the flag. Without one, flags of 6 count as
    // symbolic (6 & 4 is 4) and 32 do not.
    return !isComposite(font) && isNull(entryOf(font, "Encoding"_atom))
        && (integerOr(entryOf(fontDescriptor(font), "Flags"_atom), 0) & symbolic) != 0;
}

Counted<EngineFont> openEmbedded(CosObj dictionary)
{
    Counted<InstalledFont> font{new InstalledFont};
    font->embeddedProgram = readProgram(fontDescriptor(dictionary));
    // This face serves the questions below and is then closed; the EngineFont opens its own when
    // it needs one.
    const Face face = font->embeddedProgram.empty() ? nullptr : font->open();
    if (!face)
        return nullptr;
    // Subsets often come without names.
    const char* ownName = FT_Get_Postscript_Name(face.get());
    // An empty name counts as none. The view may point into the face, which therefore has to
    // outlive its uses below.
    const std::string_view name = ownName && *ownName ? ownName : baseFontName(dictionary);
    const auto nameOr = [&](FontNameID id, std::string_view otherwise) {
        const std::string text = readFontName(face.get(), id);
        return text.empty() ? std::string{otherwise} : text;
    };
    font->name = internAtom(name);
    font->menuFamily = nameOr(menuFamilyName, familyOfFontName(baseFontName(dictionary)));
    // Falls back on the menu family, which must be set by now.
    font->family = nameOr(wholeFamilyName, font->menuFamily);
    font->fullName = nameOr(fullFontName, name);
    font->isTrueType = programKindOf(face.get()) == FontProgram::trueType;
    font->isMenuBold = face->style_flags & FT_STYLE_FLAG_BOLD;
    font->weight = font->isMenuBold ? 700 : 400;
    font->italic = face->style_flags & FT_STYLE_FLAG_ITALIC;
    font->monospaced = FT_IS_FIXED_WIDTH(face);
    font->symbolic = hasOwnCodes(dictionary);
    font->ordering = cjkOrdering(dictionary);
    return Counted<EngineFont>{new EngineFont{std::move(font)}};
}

Counted<EngineFont> substituteFor(CosObj dictionary, std::string_view name)
{
    const auto underThatName = [&](EngineFont* like, const StandardFont* standard) {
        return Counted<EngineFont>{like
                ? new EngineFont{like->source().renamed(name, familyOfFontName(name)), standard}
                : nullptr};
    };
    FontSet& fonts = FontSet::shared();
    if (isComposite(dictionary)) {
        const std::int32_t script = scriptOfOrdering(cjkOrdering(dictionary));
        return script ? underThatName(fonts.findForScript(script), nullptr) : nullptr;
    }
    // A likeness helps only where codes have a known meaning. For a font with its own codes,
    // another program would show wrong glyphs.
    const StandardFont& standard = standardFontLike(name);
    return hasOwnCodes(dictionary) ? nullptr
                                   : underThatName(fonts.findByName(standard.name), &standard);
}

}

Counted<EngineFont> openDocumentFont(CosObj font)
{
    if (!isFontDictionary(font) || nameOf(entryOf(font, "Subtype"_atom)) == "Type3"_atom)
        return nullptr;
    if (isFontProgramEmbedded(font))
        return openEmbedded(font);
    const CosObj descendant = descendantFont(font);
    // For a composite font the name comes from its descendant.
    std::string name{baseFontName(isComposite(font) ? descendant : font)};
    if (name.empty())
        return nullptr;
    std::ranges::replace(name, ',', '-'); // "Verdana,Bold"
    if (EngineFont* installed = FontSet::shared().findByName(name))
        return hold(installed);
    return substituteFor(font, name);
}

}
