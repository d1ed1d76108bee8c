// A font of a document: the text of its dictionary, a 0 byte, and its program. A font file alone is
// the program of a plain dictionary. Seeds: small fonts, as pyftsubset makes them.
//
// Needs: pellumo/fonts pellumo/fonts/engine pellumo/cos pellumo/core/atoms.cpp
// Needs: pellumo/core/errors.cpp pellumo/support/numbers.cpp pellumo/support/streams.cpp system
// Needs: pellumo/text/encodings.cpp pellumo/text/single_byte_encodings.cpp

#include "pellumo/api/framework_error.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/document.h"
#include "pellumo/cos/files.h"
#include "pellumo/cos/object_parser.h"
#include "pellumo/fonts/content_fonts.h"
#include "pellumo/fonts/engine/document_programs.h"
#include "pellumo/fonts/engine/font_names.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/model/reading.h"

#include <filesystem>

using namespace pellumo;
using namespace pellumo::fonts;

namespace {

CosObj fontOf(CosDoc document, std::string_view input)
{
    std::string_view text = "<< /Subtype /TrueType /BaseFont /A /FontDescriptor << >> >>";
    if (input.starts_with("<<")) {
        text = input.substr(0, input.find('\0'));
        input.remove_prefix(std::min(text.size() + 1, input.size()));
    }
    const CosObj font = document->resolve(cos::ObjectParser{*document, text, 0}.parse()).handle();
    if (!input.empty())
        putProgram(
            font, [program = std::string(input)] { return program; }, true);
    return font;
}

void measure(EngineFont& font)
{
    font.type();
    font.permissions();
    font.nameRecord(copyrightName);
    font.codePages();
    font.cmaps();
    font.horizontalMetrics();
    font.fontBox();
    for (const char32_t character : {U'A', U'é', U'\u0628', U'\U00020BB7'})
        for (const TpxGlyphID glyph : {font.glyphOfCharacter(character),
                 font.glyphOfOwnCode(character & 0xFF), font.glyphOfVariation(character, 0xFE00)}) {
            font.advance(glyph, TpxDirection::horizontal);
            font.advance(glyph, TpxDirection::vertical);
            font.box(glyph);
        }
}

// As a simple font, and as one of glyphs.
void embedAgain(EngineFont& font, CosDoc document)
{
    const Counted<ContentEncodingRecord> identity{newEncodingFromCMap("Identity-H"_atom)};
    for (const ContentEncoding encoding : {ContentEncoding{}, identity.get()}) {
        const Counted<ContentFontRecord> made{
            newFontFromSysFont(&font.source(), encoding, embed | subset, document)};
        const ShownGlyph shown{1, 0, 1};
        getActualTextSpans(made.get(), &shown, 1, U"A");
        finishFont(made.get());
    }
}

}

// With the machine's own configuration, fontconfig leaks.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    return setenv(
        "FONTCONFIG_FILE", std::filesystem::absolute("pellumo/testing/fonts.conf").c_str(), 0);
}

// Atoms are never given back: with -fork=1 a new process takes over before they run out.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    const CosDoc document = cos::newDocument();
    try {
        catchError([&] {
            const CosObj dictionary
                = fontOf(document, {reinterpret_cast<const char*>(bytes), size});
            WidthReader{dictionary}.widthOf("A\xE9\x01\x02");
            if (const Counted<EngineFont> font = openDocumentFont(dictionary)) {
                measure(*font);
                embedAgain(*font, document);
            }
        });
    } catch (const NEF_T_NMT::CNEFError&) {
    }
    cos::closeDocument(document);
    return 0;
}
