#pragma once

#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/font_making.h"
#include "pellumo/fonts/installed_fonts.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string_view>

namespace pellumo::fonts {

// A font for page contents: a dictionary of some document, or one made of an installed font.
struct PdfFont final : ContentFontRecord {
    ~PdfFont() override;

    CosObj dictionary = nullptr;
    CosDoc ownDocument = nullptr; // closed with the font

    // What finishFont has to do for a font that is installed.
    Counted<InstalledFont> toFinish;
    bool isEmbedded = false;
    // The characters of a subset; empty for the whole font. Where codes are UTF-16, those that were
    // shown.
    std::set<char32_t> characters;
    bool hasUnicodeCodes = false;
    bool hasGlyphCodes = false;
    bool isWhole = false; // whatever glyphs are shown
    GlyphTexts shownGlyphs;
    std::set<std::uint16_t> untoldGlyphs; // shown, but nobody has said which text they stand for
    std::optional<std::size_t> finishedGlyphs; // how many were shown when it was last finished

    std::map<std::uint16_t, std::int32_t> glyphWidths; // those that were asked for, in thousandths
    std::unique_ptr<WidthReader> codeWidths; // of any other font, likewise
};

// Page content shows these codes: a font of glyphs gets them, and their text, when it is finished.
void noteShownText(PdfFont& font, std::string_view codes);

// At size 1, from the base line.
struct TextExtent {
    double width = 0, top = 0, bottom = 0;
    std::size_t count = 0; // of codes
};
TextExtent measureText(PdfFont& font, std::string_view codes);

struct FontEncoding final : ContentEncodingRecord {
    Atom cmap = Atom::none; // a named CMap, or else
    SimpleEncoding simple;
};

// What the creation flags of newFontFromSysFont ask for. The other bits change nothing here.
enum SysFontFlags : std::uint32_t { embed = 1, embedShownGlyphs = 2, subset = 0x100 };

// The routines behind PDFEditRead and PDFEditWrite.
ContentFont newFont(Atom name, Atom encoding, CosDoc document);
ContentFont newFontFromCosObj(CosObj font);
ContentFont newFontFromSysFont(
    SysFont font, ContentEncoding encoding, std::uint32_t flags, CosDoc document);
ActualTextSpans* getActualTextSpans(
    ContentFont font, const ShownGlyph* glyphs, std::int32_t count, const char32_t* codePoints);
void releaseActualTextSpans(ActualTextSpans* spans);
// A font of glyphs may show more of them afterwards, and be finished again.
void finishFont(ContentFont font);
CosObj getFontCosObj(ContentFont font);
bool isFontEmbedded(ContentFont font);
ContentEncoding newEncoding(Atom base, const char* const* glyphs);
ContentEncoding newEncodingFromCMap(Atom name);
std::uint32_t getSysFontCreateFlags(SysFont font, ContentEncoding encoding);

}
