#include "pellumo/fonts/lost_fonts.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/objects.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/reading.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <functional>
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
    nameGlyphs(font, [texts = textsOfCodes(font)](std::uint8_t code) -> std::string {
        const char16_t character = characterFor(texts[code]);
        char name[8];
        std::snprintf(name, sizeof name, "uni%04X", static_cast<unsigned>(character));
        return character ? name : "";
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
