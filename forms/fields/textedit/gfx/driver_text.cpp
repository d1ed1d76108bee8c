/*
 * Writes text as PDF text operators in two ways. Characters that the PDF font has codes for are
 * written as strings, and others as glyph numbers in identity fonts, which absDrawChars prefers
 * too. While glyph runs are collected, they wait in glyphRuns_ until the line's text, the spacing,
 * the colour or the font changes, and are then grouped by the text they stand for. setRunText and
 * then setRunStyle have to precede the glyphs that they describe. selectFont sets the font and its
 * scales before moveText, which works in that scaled space.
 */
#include "forms/fields/textedit/gfx/driver.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/fields/appearance/content/pdf_text.h"
#include "forms/fields/appearance/fonts/measured_font.h"
#include "forms/fields/appearance/text/glyph_texts.h"
#include "forms/fields/textedit/gfx/lengths.h"
#include "forms/fields/textedit/text/colours.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

constexpr char32_t noBreakSpace = 0xA0, softHyphen = 0xAD;

Fixed advanced(Fixed x, double points)
{
    // The sum is made in doubles and limited to the same range as in toCoordinate, so a long run
    // can't overflow a Fixed.
    return PeluSupport.floatToFixed(std::clamp(x / double{fixedOne} + points, -16000.0, 16000.0));
}

// CMaps give these other glyphs than the Japanese fonts do.
bool isSpecialInCMaps(const xqFontItem& font, char32_t character)
{
    return (character == 0x2026 || character == 0xFF0D || character == 0xFF5E)
        && (font.getEncodingId() == FontEncodingId::shiftJIS
            || font.getEncodingId() == FontEncodingId::secondShiftJIS)
        && Tpx().fontDict.GetFontTechnology(font.getFont()) == TpxTechnology::cid;
}

// Inline, since readers don't look for it among the resources.
std::string beginActualText(std::u32string_view text)
{
    std::string operators = "/Span <</ActualText ";
    AppendPDFHexString(operators, WriteActualText(text));
    return operators + ">> BDC\n";
}

}

void PeluGfxDriver::setFontInstance(xqFontInstance font)
{
    xqGfxDriver::setFontInstance(font);
    updateVerticalOffset(font);
}

void PeluGfxDriver::setCharSpacing(const xqMeasurement& spacing)
{
    // The spacing is written by the next selectFont, which would otherwise give waiting runs the
    // new value.
    flushGlyphRuns();
    charSpacing_ = spacing;
}

void PeluGfxDriver::setRunText(std::u32string_view codePoints)
{
    // Runs are grouped by their index in the line, which starts over here, so runs of two lines
    // must not wait together.
    flushGlyphRuns();
    codePoints_ = codePoints;
}

void PeluGfxDriver::setRunStyle(std::int64_t start, std::int64_t count)
{
    // For a line of 10 code points, start 8 and count 5 become 8 and 2. A negative start turns
    // into a huge number and ends as an empty range.
    range_.start = std::min(static_cast<std::size_t>(start), codePoints_.size());
    range_.count = std::min(static_cast<std::size_t>(count), codePoints_.size() - range_.start);
}

void PeluGfxDriver::presetFont(Atom name, Fixed size)
{
    writer_.noteFontState(name, size);
}

void PeluGfxDriver::closeText()
{
    flushGlyphRuns();
    if (writer_.isInText())
        writer_.endText();
}

// Fonts

// With colour, spacing and scales: all that the next text is shown with.
void PeluGfxDriver::selectFont(const FontResource& resource, const xqFontInstance& font)
{
    const Fixed size = MeasurementToFixed(font.getSize());
    const auto scale = [](double factor) {
        // The lower limit keeps the divisions by a scale, here and in moveText, from dividing by
        // zero.
        return std::max(PeluSupport.floatToFixed(std::min(factor, 1000.0)), fixedOne / 1000);
    };
    FixedMatrix matrix = writer_.getTextMatrix();
    const FixedPoint scales{scale(font.getHorizontalScale()), scale(font.getVerticalScale())};
    // Waiting runs are written while their font is still set, as flushGlyphRuns looks it up
    // through the writer. When nothing differs they go on waiting, so that a group can span
    // several drawing calls.
    if (resource.key != writer_.getFont() || size != writer_.getFontSize()
        || scales != FixedPoint{matrix.a, matrix.d})
        flushGlyphRuns();

    if (!writer_.isInText())
        writer_.beginText();
    if (const xqGfxTextAttr* look = getTextAttr())
        writer_.setFillColor(ToColorSpec(look->getColour()));
    writer_.setFont(resource.key, size);
    writer_.addFont(Atom::none, resource.key, resource.dictionary);
    matrix = writer_.getTextMatrix();
    matrix.a = scales.x;
    matrix.d = scales.y;
    writer_.setTextMatrix(matrix);
    // The text matrix scales the spacing too: 3 points at a horizontal scale of 2 are written as
    // 1.5.
    writer_.setCharSpacing(PeluSupport.fixedDivide(MeasurementToFixed(charSpacing_), scales.x));
}

bool PeluGfxDriver::selectGlyphFont(const xqFontInstance& font)
{
    const xqFontItem* item = font.getFontInfo();
    if (!item || !item->canEmbed(true))
        return false;
    auto known = glyphFonts_.find(item);
    if (known == glyphFonts_.end()) {
        const IdentityFontResource made
            = fontService_.getIdentityFontResource(font, isDisplay(), collectsGlyphRuns_);
        // A font that isn't marked as found is owned here and told its glyphs. A found subset is
        // only told, and a found full font is neither.
        GlyphFont record{made, HeldContent<ContentFont>{made.found ? nullptr : made.font},
            made.isSubset || !made.found ? made.font : nullptr};
        if (made.key == Atom::none && made.font)
            record.resource.key = makeGlyphFontName();
        // Failures are remembered as well, with no key, so the service isn't asked again for the
        // same font item.
        known = glyphFonts_.emplace(item, std::move(record)).first;
    }
    if (known->second.resource.key == Atom::none)
        return false;
    selectFont(known->second.resource, font);
    return true;
}

// The first resource of a name is the one that counts.
Atom PeluGfxDriver::makeGlyphFontName()
{
    // The counter runs on after finishFonts, so a name isn't reused for another font. If the
    // service already has F0, the first name is F1.
    for (;;) {
        const Atom name = Core.atomFromString(
            std::string{"F"}.append(std::to_string(nextFontNumber_++)).c_str());
        if (!fontService_.hasFontKey(name))
            return name;
    }
}

void PeluGfxDriver::finishFonts()
{
    // The loop's temporary holds the fonts until the last one is finished. Each has its own
    // tryHost, so that one failure doesn't keep the others from being finished.
    for (const auto& [item, font] : std::exchange(glyphFonts_, {}))
        if (font.told)
            tryHost([&] { PDFEditWrite.finishFont(font.told); });
}

// The text matrix only ever scales.
void PeluGfxDriver::moveText(FixedPoint place)
{
    const FixedMatrix line = writer_.getLineMatrix();
    const auto way = [](Fixed to, Fixed from, Fixed scale) {
        // The operands are relative to the start of the line, not to where the last text ended,
        // and are in scaled units: from x 10 to 30 at scale 2 is a move of 10. The double keeps
        // the difference from overflowing.
        return PeluSupport.floatToFixed((double{0} + to - from) / scale);
    };
    writer_.moveText(way(place.x, line.h, line.a), way(place.y, line.v, line.d));
}

// Text

// What the PDF font has a code for is written with it, and anything else as a glyph or a bullet:
// wherever the engine has measured it to stand.
void PeluGfxDriver::absDrawText(const xqString& text)
{
    const xqFontInstance font = getFontInstance();
    xqFontItem* item = font ? font.getFontInfo() : nullptr;
    if (!item)
        return;
    const FontResource resource = fontService_.getFontResource(font, isDisplay());
    const PDFont pdfFont
        = resource.key == Atom::none ? nullptr : PDModel.fontFromCosObj(resource.dictionary);
    const bool isSymbolic = item->getEncodingId() == FontEncodingId::fontSpecific;
    // A Japanese font can only be named, and where none is installed the text would be blank.
    const bool isOnlyNamed
        = item->isCJK() && item->getEmbedMode() != EmbedMode::referenced && item->canEmbed(true);
    const auto hasCode = [&](char32_t character) {
        return pdfFont && !isOnlyNamed && item->getGlyphID(character)
            && !isSpecialInCMaps(*item, character)
            && (isSymbolic || item->isCJK()
                || (character <= 0xFFFF
                    && MeasuredFont::get(pdfFont).hasCodeFor(static_cast<char16_t>(character))));
    };
    const auto show = [&](const xqString& part, FixedPoint place) {
        if (!pdfFont || part.isEmpty())
            return;
        // selectFont flushes only when something differs, but waiting runs in the same font also
        // have to precede this string.
        flushGlyphRuns();
        selectFont(resource, font);
        moveText(place);
        FormString string = NewFormStringFromXQString(part);
        if (!isSymbolic)
            return writer_.showText(string, pdfFont);
        string.convertTo(FormString::pdfDocEncoding);
        writer_.showTextBytes(string.bytes());
    };

    const auto showAsGlyph = [&](char32_t character, FixedPoint place, std::size_t index) {
        xqFontInstance shown = font;
        if (!selectGlyphFont(shown)) {
            shown = fontService_.findStandInFont(font, character);
            if (!shown || !selectGlyphFont(shown))
                return false;
        }
        const auto glyph = static_cast<char16_t>(shown.getGlyphID(character).value_or(0));
        addGlyphRun({{glyph}, place, {character}, index});
        return true;
    };

    const double spacing = charSpacing_.toUnits(MeasureUnit::point);
    FixedPoint place = mapPoint(getAbsCurrentPoint());
    std::size_t start = 0, index = range_.start;
    // `before` is where the current character starts and `position` where the next one does. In
    // "abXcd" with no code for X, "ab" is shown, then X by itself, and `start` moves behind X so
    // that the last call shows "cd". `index` counts code points, not string units, to match the
    // line's text.
    for (std::size_t position = 0, before = 0; position < text.length();
         before = position, ++index) {
        const char32_t character = text.nextCodePoint(position);
        if (hasCode(character))
            continue;
        const xqString run = text.substring(start, before - start);
        show(run, place);
        for (std::size_t at = 0; at < run.length();)
            place.x = advanced(place.x, font.getCharWidth(run.nextCodePoint(at)) + spacing);
        const std::optional<TpxGlyphID> glyph = item->getGlyphID(character);
        if (character == noBreakSpace || character == softHyphen) // which encodings leave out
            show(character == softHyphen ? "-"_xq : " "_xq, place);
        else if (!(glyph && showAsGlyph(character, place, index))
            && !IsInvisibleCharacter(character))
            show(xqString().appendCodePoint(glyph ? character : missingCharacter), place);
        // The place moves on even when nothing was shown, so that later text stands where the
        // engine measured it.
        place.x = advanced(
            place.x, font.getGlyphWidth(glyph.value_or(item->getNotdefGlyph())) + spacing);
        start = position;
    }
    show(text.substring(start), place);
}

// Glyphs

void PeluGfxDriver::absDrawChars(std::span<const std::uint32_t> glyphs)
{
    const xqFontInstance font = getFontInstance();
    if (!font || !font.getFontInfo())
        return;
    if (!selectGlyphFont(font))
        return drawGlyphsAsText(font, glyphs);
    addGlyphRun({{glyphs.begin(), glyphs.end()}, mapPoint(getAbsCurrentPoint()),
        codePoints_.substr(range_.start, range_.count), range_.start});
}

// For fonts that may not be embedded, as the standard ones.
void PeluGfxDriver::drawGlyphsAsText(
    const xqFontInstance& font, std::span<const std::uint32_t> glyphs)
{
    absDrawText(xqString(ReadGlyphs(font, glyphs, codePoints_.substr(range_.start, range_.count))));
}

void PeluGfxDriver::addGlyphRun(GlyphRun run)
{
    if (collectsGlyphRuns_)
        glyphRuns_.push_back(std::move(run));
    else
        writeGlyphRun(run);
}

void PeluGfxDriver::writeGlyphRun(const GlyphRun& run)
{
    moveText(run.place);
    writer_.showUnicodeText(run.glyphs);
}

// This runs while the engine's attributes are being destroyed, so nothing may leave it.
void PeluGfxDriver::flushGlyphRuns()
{
    if (glyphRuns_.empty())
        return;
    // Taken out first, so a failure halfway drops the runs and doesn't leave them to be written
    // twice.
    const std::vector<GlyphRun> runs = std::exchange(glyphRuns_, {});
    const auto font = std::ranges::find(glyphFonts_, writer_.getFont(),
        [](const auto& entry) { return entry.second.resource.key; });
    tryHost([&] {
        for (auto first = runs.begin(); first != runs.end();) {
            // The number of a list's item is at the place of the first letter.
            const auto end = std::find_if(first + 1, runs.end(), [&](const GlyphRun& run) {
                return run.textIndex != first->textIndex || run.text != first->text;
            });
            writeCluster({first, end}, font == glyphFonts_.end() ? nullptr : font->second.told);
            first = end;
        }
    });
}

// Runs that stand for the same text together. The font learns which glyphs it shows and what they
// mean; where that doesn't give the text, the text is written beside them.
void PeluGfxDriver::writeCluster(std::span<const GlyphRun> runs, ContentFont ownFont)
{
    const std::u32string& text = runs.front().text;
    std::vector<ShownGlyph> shown;
    // At first each glyph stands for the whole text. If there are as many glyphs as code points,
    // the next loop pairs them, the third glyph with the third code point.
    for (const GlyphRun& run : runs)
        for (const char16_t glyph : run.glyphs)
            shown.push_back({glyph, 0, static_cast<std::int32_t>(text.size()),
                PeluSupport.fixedToFloat(run.place.x), PeluSupport.fixedToFloat(run.place.y)});
    for (std::size_t i = 0; shown.size() == text.size() && i < shown.size(); ++i) {
        shown[i].first = static_cast<std::int32_t>(i);
        shown[i].count = 1;
    }

    const std::u32string ligature
        = ownFont && shown.size() == 1 ? FindLigature(text) : std::u32string();
    const std::u32string& meaning = ligature.empty() ? text : ligature;
    // The meaning is now the ligature, so the length of the letters' text no longer fits.
    if (!ligature.empty())
        shown.front().count = 1;
    // The glyphs of an item's number stand for no text, and say what they show.
    bool needsText
        = (runs.size() > 1 && !text.empty()) || (meaning.size() > 1 && RunsRightToLeft(text));
    // Only whether there are spans matters, not what they hold: they mean that the font's own
    // mapping doesn't give the text.
    if (ActualTextSpans* spans = ownFont ? PDFEditWrite.getActualTextSpans(ownFont, shown.data(),
                                     static_cast<std::int32_t>(shown.size()), meaning.data())
                                         : nullptr) {
        PDFEditWrite.releaseActualTextSpans(spans);
        needsText = true;
    }
    if (needsText)
        writer_.appendRaw(beginActualText(text));
    for (const GlyphRun& run : runs)
        writeGlyphRun(run);
    if (needsText)
        writer_.markedContent(Atom::none);
}
