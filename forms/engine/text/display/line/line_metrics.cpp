/*
 * Collects the vertical measures of a line from the attributes of its runs and works out its
 * height and baseline. Merging only raises values, so each ends as the largest one met. All calls
 * of mergeAttr come before the first of mergeBaselineShift, and finalize then derives the content
 * and total height. The oldest layout follows rules of its own in most steps, chosen by
 * isFixedHeight.
 */
#include "forms/engine/text/display/line/line_metrics.h"

#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/points.h"
#include "forms/engine/text/display/line/substitute_attr.h"

#include <algorithm>

namespace {

bool isShifted(const xqTextAttr* attr)
{
    return attr && attr->hasBaselineShift() && !attr->getBaselineShift().isZero();
}

void raise(std::int64_t& value, std::int64_t least)
{
    value = std::max(value, least);
}

}

void xqTextLineMetrics::clear()
{
    // This also forgets the last attribute, so that the next one is read even if it is the same.
    xqTextLineMetrics cleared;
    cleared.legacy = legacy;
    cleared.totalHeight = totalHeight;
    *this = cleared;
}

bool xqTextLineMetrics::isFixedHeight() const
{
    return legacy.has(LineLegacy::oldestLayout);
}

std::optional<xqTextLineMetrics::FontMetrics> xqTextLineMetrics::getFontMetrics(
    const xqTextAttr* attr, bool raiseEm)
{
    // The attribute is remembered before its font is looked at. A repeat returns nothing, as it
    // would only bring the same numbers again.
    if (!attr || std::exchange(lastAttr_, attr) == attr || !attr->getFontInstance())
        return std::nullopt;
    // Fields are laid out this way, and have their baseline where their own font wants it.
    const auto* substitute
        = isFixedHeight() ? dynamic_cast<const xqTextSubstituteAttr*>(attr) : nullptr;
    const xqFontInstance& font
        = substitute ? substitute->getOwn()->getFontInstance() : attr->getFontInstance();
    FontMetrics metrics;
    if (isFixedHeight()) {
        metrics.ascent = ToMillipoints(font.getFontAscent());
        // Here the descent is what the ascent leaves of the size: 12000 less 9000 gives 3000.
        metrics.descent = ToMillipoints(font.getSize()) - metrics.ascent;
        metrics.gap = ToMillipoints(font.getLineGap());
    } else {
        metrics.ascent = ToMillipoints(font.getAscent());
        metrics.descent = ToMillipoints(font.getDescent());
        metrics.gap = ToMillipoints(font.getDefaultLineGap());
    }
    metrics.size
        = attr->hasSize() ? ToMillipoints(attr->getSize()) : metrics.ascent + metrics.descent;
    if (raiseEm && attr->hasSize())
        raise(emHeight, metrics.size);
    return metrics;
}

void xqTextLineMetrics::mergeAttr(
    const xqTextAttr* attr, xqTextOrientation orientation, bool firstLine)
{
    // One attribute gives both kinds of glyphs, which count differently.
    if (std::exchange(lastOrientation_, orientation) != orientation)
        lastAttr_ = nullptr;
    const std::optional<FontMetrics> font = getFontMetrics(attr, true);
    if (!font)
        return;
    // Vertical glyphs stand in the middle of the line, so they count by their size and leave
    // ascent and descent alone.
    if (orientation == xqTextOrientation::vertical) {
        raise(emHeight, font->size);
    } else {
        raise(ascent, font->ascent);
        raise(descent, font->descent);
    }
    // Runs with ascent, descent and gap of 9, 3, 1 and 7, 4, 2 give a fixed height of 13, the
    // larger sum, but 9 + 4 + 2 = 15 when each is raised apart.
    if (isFixedHeight())
        raise(fixedHeight, font->ascent + font->descent + font->gap);
    else
        raise(leading, font->gap);
    hasBaselineShift = hasBaselineShift || isShifted(attr);
    if (attr->hasMeasure(xqTextAttr::LineHeight))
        mergeLineHeight(*attr, *font, firstLine);
}

void xqTextLineMetrics::mergeLineHeight(
    const xqTextAttr& attr, const FontMetrics& font, bool firstLine)
{
    const xqTextMeasure& height = attr.getMeasure(xqTextAttr::LineHeight);
    const std::int64_t natural = font.size + (isFixedHeight() ? 0 : font.gap);
    // Without the current flag, a first line takes only a line height below its natural one: with
    // 14000 natural, 18000 is passed over and 10000 counts.
    if (firstLine && !legacy.has(LineLegacy::current) && ToMillipoints(height.length) >= natural)
        return;
    if (height.kind == xqTextMeasure::Kind::em)
        raise(explicitLineHeight,
            ToMillipoints(ScaleMeasurement(FromMillipoints(emHeight), height.ratio)));
    else if (height.kind != xqTextMeasure::Kind::invalid)
        raise(explicitLineHeight, ToMillipoints(attr.resolveMeasure(height)));
}

void xqTextLineMetrics::mergeBaselineShift(const xqTextAttr* attr)
{
    // The first call forgets the attribute mergeAttr saw last, which would otherwise be skipped.
    // It also settles the em height before shifts raise ascent and descent.
    if (!std::exchange(isMergingShifts_, true)) {
        lastAttr_ = nullptr;
        if (emHeight < 1)
            emHeight = ascent + descent;
    }
    const std::optional<FontMetrics> font = getFontMetrics(attr, false);
    if (!font || !isShifted(attr))
        return;
    const std::int64_t shift
        = ToMillipoints(ResolveBaselineShift(attr, FromMillipoints(font->size)));
    if (!isFixedHeight()) {
        // A positive shift is downwards. At -3000 an ascent of 9000 asks for 12000, while the
        // descent asks for less than before and stays.
        raise(ascent, font->ascent - shift);
        raise(descent, font->descent + shift);
    } else if (shift < 0) {
        raise(fixedHeight, font->ascent - shift + font->descent + font->gap);
    } else {
        raise(spaceAfter, shift);
    }
}

void xqTextLineMetrics::finalize()
{
    // A line of vertical glyphs alone has no ascent or descent and takes its em height.
    contentHeight = ascent > 0 || descent > 0 ? ascent + descent : emHeight;
    if (isFixedHeight())
        raise(fixedHeight, contentHeight);
    if (ignoresLineHeight)
        explicitLineHeight = 0;
    totalHeight = getInnerHeight() + spaceBefore + spaceAfter;
}

void xqTextLineMetrics::mergePiece(const xqTextLineMetrics& other)
{
    using Self = xqTextLineMetrics;
    for (const auto value : {&Self::ascent, &Self::descent, &Self::leading, &Self::emHeight,
             &Self::explicitLineHeight, &Self::spaceBefore, &Self::spaceAfter, &Self::fixedHeight})
        raise(this->*value, other.*value);
    hasBaselineShift = hasBaselineShift || other.hasBaselineShift;
    // Heights are derived anew, not raised: pieces of 9 + 3 and 7 + 5 need 14 together, though
    // each has 12.
    finalize();
}

std::int64_t xqTextLineMetrics::getInnerHeight() const
{
    // A prescribed height holds even when the content is taller.
    if (explicitLineHeight > 0)
        return explicitLineHeight;
    return isFixedHeight() ? fixedHeight : contentHeight + leading;
}

std::int64_t xqTextLineMetrics::getBaseline(bool middle) const
{
    if (isFixedHeight())
        return (explicitLineHeight ? std::max(explicitLineHeight, contentHeight) : fixedHeight)
            - descent + spaceBefore;
    // With a line height of 20000, leading 2000, content 12000 and descent 3000, the baseline is
    // at 18000 - 3000 = 15000; without a line height it is at 9000.
    const std::int64_t height = std::max(explicitLineHeight - leading, contentHeight);
    return (middle ? (height + 1) / 2 : height - descent) + spaceBefore;
}

bool xqTextLineMetrics::acceptInkShift(const xqMeasurement& inkTop)
{
    // Ink above the line has a negative top, so -2000 adds 2000 to all three heights below. The
    // total is kept in step here without another finalize.
    const std::int64_t above = -ToMillipoints(inkTop);
    if (isFixedHeight() || explicitLineHeight > 0 || above <= 0)
        return false;
    ascent += above;
    contentHeight += above;
    totalHeight += above;
    return true;
}

xqMeasurement ResolveBaselineShift(const xqTextAttr* attr, const xqMeasurement& size)
{
    if (!isShifted(attr))
        return {};
    return FromMillipoints(ToMillipoints(attr->getBaselineShift().resolveBaselineShift({}, size)));
}

xqMeasurement ResolveBaselineShift(const xqTextAttr* attr)
{
    return ResolveBaselineShift(attr, attr && attr->hasSize() ? attr->getSize() : xqMeasurement());
}
