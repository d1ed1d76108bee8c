#include "pellumo/fonts/lost_fonts.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/font_making.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pellumo::fonts {

using namespace model;

namespace {

bool lacksProgram(CosObj font)
{
    if (isFontProgramEmbedded(font))
        return !openDocumentFont(font);
    const char* name = atomName(nameOf(entryOf(font, "BaseFont"_atom)));
    return name && baseFontName(font) != name; // nobody has a subset but the file
}

// 0 for what is no single character: other fonts have the ligatures of "f" alone.
char16_t characterFor(std::u16string_view text)
{
    constexpr std::array<std::u16string_view, 5> ligatures{u"ff", u"fi", u"fl", u"ffi", u"ffl"};
    constexpr char16_t firstLigature = 0xFB00;
    if (const auto found = std::ranges::find(ligatures, text); found != ligatures.end())
        return static_cast<char16_t>(firstLigature + (found - ligatures.begin()));
    return text.size() == 1 ? text.front() : u'\0';
}

void nameGlyphs(CosObj font, const std::function<std::string(std::uint8_t code)>& nameOfCode)
{
    const CosDoc document = cos::getObjectDoc(font);
    const CosObj differences = cos::newArray(document, false, 0);
    const auto append = [&](CosObj item) {
        cos::putArrayItem(differences, cos::getArrayLength(differences), item);
    };
    for (int code = 0; code < 256; ++code) {
        const std::string name = nameOfCode(static_cast<std::uint8_t>(code));
        if (name.empty())
            continue;
        append(cos::newInteger(document, false, code));
        append(cos::newNameFromString(document, false, name.c_str()));
    }
    const CosObj encoding = cos::newDictionary(document, false, 1);
    cos::putDictEntry(encoding, "Differences"_atom, differences);
    cos::putDictEntry(font, "Encoding"_atom, encoding);
}

// The program alone knew the glyphs of its codes.
void nameGlyphsByText(CosObj font)
{
    nameGlyphs(font, [texts = textsOfCodes(font)](std::uint8_t code) {
        return glyphNameOf(characterFor(texts[code]));
    });
}

// Forms keep that of their fields in an object of its own, which may be there in part. It is the
// one of their values, whose list begins with the first code that other encodings lack.
void replaceLostEncoding(CosObj font)
{
    constexpr std::int32_t firstCode = 24;
    const CosObj encoding = entryOf(font, "Encoding"_atom);
    const bool isOfValues = isNull(encoding)
        || integerOr(itemOf(entryOf(encoding, "Differences"_atom), 0), 0) == firstCode;
    if (cos::dictionaryOf(font)->find("Encoding"_atom).isReference() && isOfValues
        && !isFontProgramEmbedded(font))
        nameGlyphs(font,
            [](std::uint8_t code) { return std::string{glyphName(BaseEncoding::pdfDoc, code)}; });
}

bool hasAllBitmaps(CosObj font)
{
    const CosObj glyphs = entryOf(font, internAtom("CharProcs"));
    return isDictionary(glyphs) && !cos::dictionaryOf(glyphs)->keys.empty()
        && std::ranges::all_of(cos::dictionaryOf(glyphs)->keys,
            [&](Atom name) { return isKind(entryOf(glyphs, name), CosKind::stream); });
}

// The glyphs of a bitmap font are objects of their own, and so is what tells them apart. Without
// some of them, others are drawn in their place, and without any no page can be drawn. Another font
// shows what is written there.
void replaceLostBitmaps(CosObj font)
{
    const bool hasEncoding = isDictionary(entryOf(font, "Encoding"_atom));
    if (hasEncoding && hasAllBitmaps(font) && isKind(entryOf(font, "Widths"_atom), CosKind::array))
        return;
    if (!hasEncoding) // TeX has made nearly all of them
        nameGlyphs(font, [](std::uint8_t code) { return "a" + std::to_string(code); });
    if (isNull(entryOf(font, "ToUnicode"_atom)))
        nameGlyphs(font, [characters = charactersOfType3(font)](std::uint8_t code) {
            return glyphNameOf(characters[code]);
        });
    else
        nameGlyphsByText(font);
    const CosDoc document = cos::getObjectDoc(font);
    for (const auto& [key, name] : {std::pair{"Subtype", "Type1"}, {"BaseFont", "Times-Roman"}})
        cos::putDictEntry(font, internAtom(key), cos::newNameFromString(document, false, name));
    for (const char* const key : {"CharProcs", "FirstChar", "FontBBox", "FontDescriptor",
             "FontMatrix", "LastChar", "Resources", "Widths"}) // in the units of its matrix
        cos::removeDictEntry(font, internAtom(key));
}

}

void replaceLostFonts(CosDoc document)
{
    const bool wasDirty = document->isDirty;
    for (std::uint32_t number = 1; number < document->objects.size(); ++number) {
        const CosObj font
            = document->resolve(cos::Value::reference(number, document->objects[number].generation))
                  .handle();
        const Atom kind
            = isFontDictionary(font) ? nameOf(entryOf(font, "Subtype"_atom)) : Atom::none;
        if (kind == "Type3"_atom)
            replaceLostBitmaps(font);
        if (kind == Atom::none || kind == "Type3"_atom)
            continue;
        if (kind != "Type0"_atom)
            replaceLostEncoding(font);
        const CosObj descriptor = fontDescriptor(font);
        if (!isDictionary(descriptor) || !lacksProgram(font))
            continue;
        for (const Atom key : {"FontFile"_atom, "FontFile2"_atom, "FontFile3"_atom})
            cos::removeDictEntry(descriptor, key);
        if (kind != "Type0"_atom && !isNull(entryOf(font, "ToUnicode"_atom)))
            nameGlyphsByText(font);
    }
    document->isDirty = wasDirty;
}

}
