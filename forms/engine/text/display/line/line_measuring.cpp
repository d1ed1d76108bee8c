/*
 * Decides whether a line's text is simple, and gives simple text its glyphs and widths without
 * shaping. testRun and testCharacter make the line complex at the first run or character that
 * needs more. measure then hands a complex line to shape; for a simple one it copies glyphs from a
 * source line or walks the runs in order, adding up the full and the trailing width. Advances are
 * recorded only when there is no source, and they are what a later copy is made from.
 */
#include "forms/engine/text/display/line/line_base.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/styles/embed.h"

#include <cmath>

// Which text is simple, and the glyphs and widths of such text.

namespace {

bool isSimpleCharacter(char32_t character, xqCharProps classWord)
{
    // A supplementary variation selector may stay, since measureRun pairs it with the character
    // before it.
    if (IsCombining(classWord))
        return IsVariationSelectorSupplement(character);
    if (character < 0x100 || character == objectCharacter
        || (character >= 0x2000 && character <= 0x206F) || character == U'€' || character == U'™')
        return true;
    using enum xqLineBreakClass;
    for (const xqLineBreakClass simple : {AI, B2, CL, EX, IN, NS, QU, ZW}) {
        if (LineBreakClassOf(classWord) == simple)
            return true;
    }
    // Ideographs become simple here, while a Hebrew letter passes none of the tests and makes the
    // line complex.
    const xqEastAsianWidth width = EastAsianWidthOf(classWord);
    return width == xqEastAsianWidth::F || width == xqEastAsianWidth::H
        || width == xqEastAsianWidth::W;
}

float getMinimumAdvance(const xqFontInstance& font, xqCharProps classWord)
{
    const xqEastAsianWidth width = EastAsianWidthOf(classWord);
    // In a font of 12 points a fullwidth character gets at least 12 and a halfwidth one 6; 0 means
    // no minimum.
    const float ems = width == xqEastAsianWidth::F ? 1 : width == xqEastAsianWidth::H ? .5f : 0;
    return ems * MeasurementToPoints(font.getSize());
}

}

void xqTextDispLineBase::setSimple(bool simple)
{
    // Only the change from simple to complex asks for complex runs, not a repeated call.
    if (std::exchange(isSimple_, simple) && !simple)
        requestComplexRuns(true);
}

void xqTextDispLineBase::becomeComplexAt(std::size_t index)
{
    setSimple(false);
    complexFrom_ = index;
}

void xqTextDispLineBase::requestComplexRuns(bool on)
{
    if (hasComplexRuns_ == on)
        return;
    hasComplexRuns_ = true;
    for (xqTextDispRun& run : content_->runs)
        run.setFontWanted(true);
}

void xqTextDispLineBase::testCharacter(char32_t character, xqCharProps classWord)
{
    // Once the line is complex nothing is tested, so complexFrom_ keeps the first place found.
    if (isSimple_ && !isSimpleCharacter(character, classWord))
        becomeComplexAt(getCharCount());
}

void xqTextDispLineBase::testRun(const xqTextDispRun& run, std::size_t start)
{
    if (!isSimple_)
        return;
    const xqTextAttr* attr = run.getAttr();
    constexpr std::uint32_t indicDigits = 2;
    // Direction and digits are asked of the display even for a run without attributes, so this
    // comes before the null test.
    if (display_->isRightToLeft(attr) || display_->getDigitsMode(attr) >= indicDigits)
        return becomeComplexAt(start);
    if (!attr)
        return;
    if (attr->getFlag(xqTextAttr::Kerning) || attr->getEnum(xqTextAttr::Ligatures) != 0
        || attr->getEnum(xqTextAttr::ParagraphDirection) == xqTextAttr::rightToLeft)
        return becomeComplexAt(start);
    // The mask is tested as well, because simple text can have a mask that is not simple.
    if (attr->getFlag(xqTextAttr::MaskChars)) {
        const char32_t mask = attr->getEnum(xqTextAttr::MaskChar);
        testCharacter(mask, GetCharProperties(mask));
    }
}

void xqTextDispLineBase::measure(const xqTextDispLineBase* source, std::size_t sourceStart,
    bool reuse, const xqMeasurement* justificationWidth)
{
    clearGlyphs();
    if (!isSimple_)
        return shape(source, sourceStart, justificationWidth);

    width_ = trailingWidth_ = 0;
    content_->glyphs.reserve(getCharCount());
    // copyGlyphs uses one index for characters and glyphs alike, which holds only for a source
    // without clusters.
    if (source && reuse && !source->content_->advances.empty()
        && source->content_->clusters.empty())
        return copyGlyphs(*source, sourceStart);
    if (!source) {
        content_->advances.assign(getCharCount(), 0);
        content_->extraSpacings.assign(getCharCount(), 0);
    }
    for (const auto& run : content_->runs)
        measureRun(run, !source);
    // Clusters exist only if a run had a pair; the characters behind the last pair then need
    // theirs too.
    if (!content_->clusters.empty())
        completeClusters(getCharCount());
}

void xqTextDispLineBase::shape(const xqTextDispLineBase* source, std::size_t sourceStart,
    const xqMeasurement* justificationWidth)
{
    for (xqTextDispRun& run : content_->runs)
        run.useUnicodeFont();
    // A copy, since shaping changes those of trailing white space, and may have to run again.
    std::vector<std::uint8_t>& levels = content_->levels;
    // A line that is its own source keeps its levels. Otherwise they start as 1 for right to left
    // and 0 for left to right, and are replaced only if the source's reach far enough: from 10,
    // five characters need 15 levels.
    if (source != this) {
        levels.assign(getCharCount(), flags.isRightToLeft);
        if (source && source->content_->levels.size() >= sourceStart + levels.size())
            std::copy_n(
                source->content_->levels.begin() + sourceStart, levels.size(), levels.begin());
    }
    context_->getWritingSystemResource().shapeLine(*this, levels, source, justificationWidth);
}

void xqTextDispLineBase::copyGlyphs(const xqTextDispLineBase& source, std::size_t sourceStart)
{
    for (std::size_t index = 0; index < getCharCount(); ++index) {
        // The width comes from the recorded advances, since placing may have moved the edges of
        // the source's glyphs.
        const float advance = source.content_->advances[sourceStart + index];
        xqTextDispGlyph glyph = source.getGlyph(sourceStart + index);
        glyph.x0 = width_;
        glyph.x1 = width_ += advance;
        // The index would point into the placements of the source.
        glyph.placementIndex = noLineIndex;
        appendGlyph(glyph);
        trailingWidth_ = isSpace(index) ? trailingWidth_ + advance : 0;
    }
}

void xqTextDispLineBase::measureRun(const xqTextDispMapItem<xqTextDispRun>& run, bool keepsAdvances)
{
    const xqFontInstance& font = run.getFontInstance();
    const xqFontItem* item = font ? font.getFontInfo() : nullptr;
    const bool horizontal = run.hasHorizontalGlyphs();
    const float spacing = GetLengthInPoints(run.getAttr(), xqTextAttr::ExtraSpacing);
    const auto& map = content_->mapItems;

    for (std::size_t index = run.start; index < run.end(); ++index) {
        // Extra spacing goes between characters, so it widens the glyph before, even one of the
        // previous run. A letter of 5, spacing of 1 and a space of 3 give a width of 9, of which 4
        // is trailing.
        if (index > 0 && spacing != 0) {
            content_->glyphs.back().x1 = width_ += spacing;
            if (keepsAdvances)
                content_->advances[index - 1] += spacing;
            if (isSpace(index))
                trailingWidth_ += spacing;
        }

        const char32_t character = getCharacter(index);
        std::optional<TpxGlyphID> id = item ? font.getGlyphID(character, horizontal) : std::nullopt;
        bool isPair = false;
        if (item && index + 1 < run.end()
            && IsVariationSelectorSupplement(getCharacter(index + 1))) {
            const auto pair = font.getGlyphIDForPair({&content_->characters[index], 2}, horizontal);
            // If the font knows neither the pair nor the selector alone, the selector is swallowed
            // and the character keeps its own glyph. If it has a glyph for the selector only, both
            // are measured one by one.
            isPair = pair || !font.getGlyphID(getCharacter(index + 1), horizontal);
            id = pair ? pair : id;
        }

        xqTextDispGlyph glyph{.id = xqTextDispGlyph::empty, .orientation = run.getOrientation()};
        float advance = 0;
        // A zero-width space has no letter spacing either.
        if (character != 0x200B) {
            if (item)
                glyph.id = id.value_or(item->getNotdefGlyph());
            advance = isPair ? font.getGlyphWidth(glyph.id)
                             : measureCharacter(run, index, character, index + 1 < visibleEnd_,
                                 glyph.extraSpacing, horizontal);
            if (item && item->hasEmMinimum()) {
                if (const float minimum = getMinimumAdvance(font, getClassWord(index)); minimum > 0)
                    advance = std::max(advance, minimum);
            }
        }
        // The map is searched only when it is uneven; otherwise held is the map's size and the
        // test fails.
        if (const std::size_t held = flags.hasUnevenMap ? map.findHolding(index) : map.size();
            held < map.size())
            glyph.standsForSeveral = GetMapKind(map[held]) == xqTextMapKind::manyToOne;
        glyph.x0 = width_;
        glyph.x1 = width_ += advance;
        appendGlyph(glyph);
        if (keepsAdvances) {
            content_->advances[index] = advance;
            content_->extraSpacings[index] = glyph.extraSpacing;
        }
        trailingWidth_ = isSpace(index) ? trailingWidth_ + advance : 0;

        if (isPair) {
            // Characters before the pair get their clusters first, to keep the list in order. The
            // pair makes one cluster of two characters and one glyph, and the loop skips the
            // selector.
            completeClusters(index);
            addCluster({{index, 2}, {getGlyphCount() - 1, 1}});
            ++index;
        }
    }
}

float xqTextDispLineBase::measureCharacter(const xqTextDispRun& run, std::size_t index,
    char32_t character, bool notLast, float& extra, bool horizontal) const
{
    // An object has its own width and takes no letter or word spacing.
    if (const xqTextEmbed* object = getObjectAt(index))
        return MeasurementToPoints(object->getWidth());
    const xqFontInstance& font = run.getFontInstance();
    if (!font || !font.getFontInfo())
        return 0;
    float advance = GetFontAdvance(*this, font, character, horizontal, false);
    if (advance < 0)
        advance = font.getGlyphWidth(font.getFontInfo()->getNotdefGlyph());
    extra = 0;
    // The last visible character and those behind it get no spacing. Elsewhere a space of 6 with
    // letter spacing 1 and word spacing 2 advances by 9.
    if (notLast) {
        extra = GetLengthInPoints(run.getAttr(), xqTextAttr::LetterSpacing);
        if (isSpace(index))
            extra += GetLengthInPoints(run.getAttr(), xqTextAttr::WordSpacing);
    }
    return advance + extra;
}

float GetFontAdvance(const xqTextDispLineBase& line, const xqFontInstance& font, std::uint32_t code,
    bool horizontal, bool byGlyph)
{
    const double advance = byGlyph ? font.getGlyphWidth(code) : font.getCharWidth(code, horizontal);
    if (!line.getLegacy().has(LineLegacy::oldestLayout))
        return static_cast<float>(advance);
    const double size = static_cast<double>(ToMillipoints(font.getSize())) / 1000;
    if (size == 0)
        return 0;
    // Most fonts have whole thousandths, which the way through points must not bring one lower.
    const double thousandthsOfEm = std::trunc(advance * 1000 / size + 1e-4);
    // The width is rounded to multiples of 6 thousandths of a point: at size 10, an advance of
    // 5.56 is 556 thousandths of an em, so 5560, which becomes 5562.
    return static_cast<float>(std::round(std::round(thousandthsOfEm * size) / 6) * 6 / 1000);
}
