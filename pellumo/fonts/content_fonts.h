#pragma once

#include "pellumo/api/pdf_edit_write.h"
#include "pellumo/fonts/counted.h"
#include "pellumo/fonts/font_making.h"
#include "pellumo/fonts/installed_fonts.h"

#include <optional>
#include <set>

namespace pellumo::fonts {

// A font for page contents: a dictionary of some document, or one made of an installed font.
struct PdfFont final : ContentFontRecord {
    ~PdfFont() override;

    CosObj dictionary = nullptr;
    CosDoc ownDocument = nullptr; // closed with the font

    // What finishFont has to do for a font that is installed.
    Counted<InstalledFont> toFinish;
    bool isEmbedded = false;
    std::set<char32_t> characters; // of a subset; empty for the whole font
    bool hasGlyphCodes = false;
    GlyphTexts shownGlyphs;
    std::optional<std::size_t> finishedGlyphs; // how many of them, once it was finished
};

struct FontEncoding final : ContentEncodingRecord {
    Atom cmap = Atom::none; // a named CMap, or else
    SimpleEncoding simple;
};

// What the creation flags of newFontFromSysFont ask for. The other bits change nothing here.
enum SysFontFlags : std::uint32_t { embed = 1, embedShownGlyphs = 2, subset = 0x100 };

// The routines behind PDFEditRead and PDFEditWrite.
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
