/*
 * Measures the ink of a line's glyphs, compares two states of a line to find what must be drawn
 * again, and finds the character that a glyph shows. Glyph boxes are in points, relative to the
 * glyph's origin and its baseline. Uniting a range adds origin, baseline and the line's left;
 * damage then adds the line's top. The last two methods go back from glyphs to characters, so that
 * each font learns which of its glyphs are in use.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/fonts/font_item.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/styles/embed.h"

// What a line's glyphs cover, and what they stand for.

namespace {

float toPoints(std::int64_t millipoints)
{
    return MeasurementToPoints(FromMillipoints(millipoints));
}

// The far edges take the upward conversion, so that rounding does not cut ink off at the right or
// the bottom.
xqMeasureRect toRect(const TpxBox& box)
{
    return {PointsToMeasurement(box.x0), PointsToMeasurement(box.y0), PointsToMeasurementUp(box.x1),
        PointsToMeasurementUp(box.y1)};
}

// Positions are compared with each line's left added, so a glyph that kept its place on the page
// matches even if the line's left moved. Character indices may differ, as they are used just to
// look up attributes and objects.
bool looksSame(
    const xqTextDispLine& a, std::size_t aGlyph, const xqTextDispLine& b, std::size_t bGlyph)
{
    if (a.getGlyph(aGlyph).id != b.getGlyph(bGlyph).id
        || a.getGlyphOriginX(aGlyph) + a.getLeftInPoints()
            != b.getGlyphOriginX(bGlyph) + b.getLeftInPoints()
        || a.getGlyphOffsetY(aGlyph) != b.getGlyphOffsetY(bGlyph))
        return false;
    const std::size_t aIndex = a.getFirstCharOfGlyph(aGlyph),
                      bIndex = b.getFirstCharOfGlyph(bGlyph);
    // A leader, a background or a line through it is as wide as its glyph.
    if (a.getObjectAt(aIndex) || b.getObjectAt(bIndex)) {
        if (a.getGlyph(aGlyph).getAdvance() != b.getGlyph(bGlyph).getAdvance())
            return false;
    }
    const xqTextAttr* attr = a.getAttrAt(aIndex);
    // Being before or behind the visible end matters only under a decoration: an underlined space
    // that becomes trailing looks different, a plain one does not. One attr is enough for the
    // test, as both are equal by then.
    return AttrsEqual(attr, b.getAttrAt(bIndex))
        && ((aIndex < a.getVisibleEnd()) == (bIndex < b.getVisibleEnd())
            || !HasTextDecoration(attr));
}

// Whether the font's codes are those of glyphs, and no character tells which.
bool isDrawnByGlyph(const xqFontItem& font)
{
    const FontEncodingId id = font.getEncodingId();
    return id == FontEncodingId::utf8 || id == FontEncodingId::utf16 || id == FontEncodingId::ucs2;
}

}

xqMeasurement xqTextDispLine::getObjectTop(
    const xqTextEmbed& object, const xqMeasurement& baseline) const
{
    // The trip through millipoints gives the height the same rounding as the metrics it is
    // combined with.
    const xqMeasurement height = FromMillipoints(ToMillipoints(object.getHeight()));
    // With 2000 of space before, an inner height of 12000 and an object 5 points high, bottom
    // gives 14 - 5 = 9 points and top gives 2. Otherwise the object stands on the baseline.
    switch (object.getVerticalAlign()) {
    case xqTextEmbed::VerticalAlign::bottom:
        return FromMillipoints(metrics_.spaceBefore + metrics_.getInnerHeight()) - height;
    case xqTextEmbed::VerticalAlign::top:
        return FromMillipoints(metrics_.spaceBefore);
    default:
        return baseline - height;
    }
}

TpxBox xqTextDispLine::getGlyphBounds(std::size_t glyph, bool withShift) const
{
    // Looks the run up for a single glyph. A loop over many glyphs should pass the run itself, as
    // getGlyphRangeBounds does.
    return getGlyphBounds(glyph, getRunAt(getFirstCharOfGlyph(glyph)), withShift);
}

TpxBox xqTextDispLine::getGlyphBounds(
    std::size_t glyph, const xqTextDispRun& run, bool withShift) const
{
    const xqTextDispGlyph& record = getGlyph(glyph);
    const bool horizontal = record.orientation != xqTextOrientation::vertical;
    // The y axis points down with 0 at the baseline, so the top is negative: 2000 of space before
    // and a baseline at 12000 give -10 points.
    const auto getTop
        = [&] { return toPoints(metrics_.spaceBefore - metrics_.getBaseline(!horizontal)); };
    std::optional<TpxBox> box;
    if (const xqTextEmbed* object = getObjectAt(getFirstCharOfGlyph(glyph))) {
        using enum xqTextEmbed::VerticalAlign;
        const float height = MeasurementToPoints(object->getHeight());
        const auto alignment = object->getVerticalAlign();
        // A bottom-aligned object of 10 points over a descent of 3 reaches from -7 to 3.
        const float y = alignment == top ? getTop()
            : alignment == bottom        ? toPoints(metrics_.descent) - height
                                         : -height;
        box = {0, y, MeasurementToPoints(object->getWidth()), y + height};
    } else if (record.id != xqTextDispGlyph::empty && run.getFontInstance()) {
        box = run.getFontInstance().getGlyphBox(record.id, horizontal);
    }
    // An empty glyph, a run without a font and a glyph for which the font gives no box all end
    // here. They get their advance as width and the height from the line's top to its descent.
    if (!box)
        box = {
            0, getTop(), getGlyphEndX(glyph) - getGlyphOriginX(glyph), toPoints(metrics_.descent)};
    if (withShift && metrics_.hasBaselineShift) {
        const float shift = MeasurementToPoints(ResolveBaselineShift(run.getAttr()));
        box->y0 += shift;
        box->y1 += shift;
    }
    return *box;
}

TpxBox xqTextDispLine::getGlyphRangeBounds(std::size_t first, std::size_t last) const
{
    const float baseline = toPoints(metrics_.getBaseline());
    const float middle = toPoints(metrics_.getBaseline(true));
    // Starting from the full line height means that the result never gets lower than the line,
    // however small the ink. The first glyph must exist, so callers check for an empty line.
    TpxBox all{getGlyphOriginX(first), 0, getGlyphEndX(first), MeasurementToPoints(getHeight())};
    const xqTextDispMapItem<xqTextDispRun>* run = nullptr;
    for (std::size_t glyph = first; glyph <= last; ++glyph) {
        // Glyphs need not follow the order of their characters, so the index can leave the run at
        // either end.
        if (const std::size_t index = getFirstCharOfGlyph(glyph);
            !run || index < run->start || index >= run->end())
            run = &getRunAt(index);
        const TpxBox box = getGlyphBounds(glyph, *run, true);
        const float x = getGlyphOriginX(glyph);
        const float y = getGlyphOffsetY(glyph)
            + (getGlyph(glyph).orientation == xqTextOrientation::vertical ? middle : baseline);
        // Covers both ink and advance: a glyph from 10 to 15 whose box reaches from -1 to 6 gives
        // 9 to 16.
        all = {std::min(all.x0, x + std::min(box.x0, 0.f)), std::min(all.y0, y + box.y0),
            std::max({all.x1, x + box.x1, getGlyphEndX(glyph)}), std::max(all.y1, y + box.y1)};
    }
    all.x0 += left_;
    all.x1 += left_;
    return all;
}

xqMeasureRect xqTextDispLine::getLineBounds() const
{
    // Without glyphs there is no range to ask for, so a rectangle of no width and the line's
    // height stands in.
    const xqMeasureRect ink = getGlyphCount() > 0
        ? toRect(getGlyphRangeBounds(0, getGlyphCount() - 1))
        : xqMeasureRect({}, {}, {}, getHeight());
    return {std::min(ink.x0(), getLeft()), ink.y0(), std::max(ink.x1(), getRight()), ink.y1()};
}

// Gives false and leaves rect alone when nothing changed. With accumulate, rect must already hold
// a valid rectangle, since the damage is united with it.
bool xqTextDispLine::getLineDamage(
    const xqTextDispLine* old, bool accumulate, xqMeasureRect& rect) const
{
    const auto boundsOf = [](const xqTextDispLine& line, const xqMeasureRect& bounds) {
        return OffsetRect(bounds, {{}, line.getTop()});
    };
    std::optional<xqMeasureRect> damage;
    // If the line moved, or its height or baseline changed, no glyph can be taken as unchanged, so
    // the whole of both states is damaged.
    if (!old || old->origin_ != origin_ || old->metrics_.totalHeight != metrics_.totalHeight
        || old->metrics_.getBaseline() != metrics_.getBaseline()) {
        damage = boundsOf(*this, getLineBounds());
        if (old)
            damage->unionWith(boundsOf(*old, old->getLineBounds()));
    } else {
        const std::size_t shared = std::min(getGlyphCount(), old->getGlyphCount());
        std::size_t head = 0, tail = 0;
        while (head < shared && looksSame(*this, head, *old, head))
            ++head;
        // The sum is limited to the shorter line, so that no glyph is counted in both head and
        // tail. For 11 glyphs now and 10 before, with a head of 4 and a tail of 5, glyphs 4 to 5
        // are new and glyph 4 is old.
        while (head + tail < shared
            && looksSame(*this, getGlyphCount() - 1 - tail, *old, old->getGlyphCount() - 1 - tail))
            ++tail;
        for (const xqTextDispLine* line : {this, old}) {
            // Nothing of this line lies between head and tail, and the range would end before it
            // starts.
            if (head + tail == line->getGlyphCount())
                continue;
            const xqMeasureRect changed = boundsOf(
                *line, toRect(line->getGlyphRangeBounds(head, line->getGlyphCount() - 1 - tail)));
            damage = damage ? UnionRects(*damage, changed) : changed;
        }
    }
    if (damage)
        rect = accumulate ? UnionRects(rect, *damage) : *damage;
    return damage.has_value();
}

void xqTextDispLine::invalidateInLine(const xqMeasureRect& rect, bool flag) const
{
    // The rectangle comes relative to the line's left edge, which is added before the conversion
    // to the frame.
    getFrame()->invalidateRect(toFrame(OffsetRect(rect, {getLeft(), {}})), flag);
}

// Gives 0 unless one character alone accounts for the glyph, so callers must take 0 as unknown.
char32_t xqTextDispLine::getGlyphCharacter(std::size_t glyph, const xqTextDispRun& run) const
{
    xqFontItem* font = run.getFontInstance() ? run.getFontInstance().getFontInfo() : nullptr;
    const xqTextDispGlyph& record = getGlyph(glyph);
    if (!font || (isDrawnByGlyph(*font) && !getLegacy().has(LineLegacy::unicodeFontsAsText)))
        return 0;
    const xqGfxIndexSet chars = getCluster(getClusterOfGlyph(glyph)).chars;
    if (chars.size() != 1 || record.isOneOfSeveral || record.standsForSeveral)
        return 0;
    const char32_t character = getFillerAt(chars.first()) ? U' ' : getCharacter(chars.first());
    constexpr std::uint32_t indicDigits = 2;
    // In such a mode the glyph behind a digit may have another digit's form, so '5' is not claimed
    // for it.
    if (!isSimple() && character >= U'0' && character <= U'9'
        && getDisplay().getDigitsMode(run.getAttr()) >= indicDigits)
        return 0;
    // The notdef glyph keeps its character too, although the font has no glyph for it.
    if (record.id == font->getNotdefGlyph()
        || font->getGlyphID(character, run.hasHorizontalGlyphs()) == record.id)
        return character;
    // Shaping works in the Unicode companion, where an embedded font's letters may have other
    // numbers.
    xqFontItem* unicode = font->getFallbackItem();
    if (unicode && unicode->getFont() != font->getFont()
        && font->getGlyphID(character, run.hasHorizontalGlyphs(), false)
        && unicode->getGlyphID(character, run.hasHorizontalGlyphs()) == record.id)
        return character;
    return font->getBracketChar(record.id).value_or(0); // as shaping mirrors them
}

void xqTextDispLine::recordGlyphUsage() const
{
    for (std::size_t glyph = 0; glyph < getGlyphCount(); ++glyph) {
        const std::size_t index = getFirstCharOfGlyph(glyph);
        const xqTextDispRun& run = getRunAt(index);
        xqFontItem* font = run.getFontInstance() ? run.getFontInstance().getFontInfo() : nullptr;
        const TpxGlyphID id = getGlyph(glyph).id;
        // In object runs only fillers count, as they are drawn with a glyph of the font.
        if (!font || id == xqTextDispGlyph::empty || (run.isObjectRun() && !getFillerAt(index)))
            continue;
        // A glyph without a character is drawn in the Unicode companion, whose subset needs it.
        const char32_t character = getGlyphCharacter(glyph, run);
        xqFontItem* unicode = character ? nullptr : font->getFallbackItem();
        (unicode ? unicode : font)->markGlyphUsed(id, character, false);
    }
}
