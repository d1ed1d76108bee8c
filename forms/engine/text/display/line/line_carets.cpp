/*
 * Turns positions of streams into an x, a caret rectangle or the extent of a range on one display
 * line, and steps a caret along that line. getCaretX is the centre of it: findCaretGlyph picks a
 * glyph and how far into it the caret stands, and the resulting x is cached. The cache doesn't
 * notice changes to glyphs, placements or left_, so clearCaretCache has to follow such changes.
 * Simple text is resolved through clusters, other text through the writing system resource.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/display/line/stream_places.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/model/stream.h"

#include <cmath>

// From positions of the streams to places on a line.

namespace {

// Compared exactly with cached values, which works because a float holds this number without
// rounding.
constexpr float uncomputed = 999999;

// The parts of what shows as one glyph crowd into its last third. The first is 1.
unsigned getPartPercentage(std::size_t part, std::size_t parts)
{
    if (parts < 2)
        return 100;
    // Parts count from 1; a part of 0 would wrap around in the unsigned subtraction. Of three
    // parts the first gets 200 / 3, rounded to 67, the second 83 and the third 100.
    const double passed
        = static_cast<double>(std::min(parts, part) - 1) / static_cast<double>(parts - 1);
    return static_cast<unsigned>(std::lround((passed + 2) * 100 / 3));
}

std::size_t countParts(const xqTextDispLineBase& line, std::size_t index)
{
    if (!line.flags.hasUnevenMap)
        return 1;
    const auto& items = line.getContent().mapItems;
    // An object mark has no sub-positions, but getCaretX subtracts 1 from this count, so the least
    // is 1.
    return std::max<std::size_t>(CountSubPositions(items[items.findHolding(index)]), 1);
}

}

void xqTextDispLine::clearCaretCache()
{
    carets_.clear();
    innerCarets_.clear();
}

float& xqTextDispLine::getCaretCacheSlot(
    std::size_t index, std::size_t subPosition, bool lineEndSide) const
{
    constexpr std::array<float, 2> empty{uncomputed, uncomputed};
    if (subPosition > 0)
        return innerCarets_.try_emplace({index, subPosition}, empty).first->second[lineEndSide];
    // Changes nothing once the size fits. The extra entry is for the caret behind the last
    // character.
    carets_.resize(getCharCount() + 1, empty);
    return carets_[index][lineEndSide];
}

xqTextDispLine::GlyphPart xqTextDispLine::findCaretGlyph(
    std::size_t index, std::size_t subPosition, bool lineEndSide) const
{
    // No click gets between a letter and the marks that it is mapped with.
    if (index < getCharCount() && flags.hasUnevenMap && !isSimple()) {
        const xqTextDispPosnItem& item = getMapItems()[getMapItems().findHolding(index)];
        // With an item of characters 4 and 5, a caret at 5 goes on to 6 and sides with the text
        // before it. A caret at 4 stays, being in front of the whole item.
        if (item.streamLength != 0 && index > item.start) {
            index = item.end();
            lineEndSide = true;
        }
    }

    // Also in one direction: a number inside right-to-left text, and the text after both.
    const auto startsLevelAt = [&](std::size_t at) {
        // Reads the level before at as well, so the caller first makes sure that at is above 0 and
        // below the character count.
        return !isSimple() && getContent().levels[at] != getContent().levels[at - 1];
    };
    unsigned percentage = 0;
    if (subPosition > 0 && index < getCharCount()) {
        percentage = getPartPercentage(subPosition, countParts(*this, index));
    } else if (index >= getCharCount() || (lineEndSide && index > 0 && startsLevelAt(index))) {
        // Where levels change, the end of one character and the start of the next can lie far
        // apart, so a caret of the line-end side takes the end of the character before it. Behind
        // the last character there is no next one to use.
        index = std::min(index, getCharCount()) - 1;
        percentage = 100;
    }

    if (!isSimple()) {
        const OMRAWRS::GlyphPart part
            = getContext().getWritingSystemResource().characterToGlyph(*this, index, percentage);
        return {part.glyph, part.percentage};
    }
    const xqGfxCluster cluster = getCluster(getClusterOfChar(index));
    // In a cluster of three characters the second stands at 67 percent of the first glyph and the
    // third at 83.
    if (percentage == 0 && index != cluster.chars.first())
        percentage = getPartPercentage(index - cluster.chars.first(), cluster.chars.size());
    return {cluster.glyphs.first(), percentage};
}

float xqTextDispLine::getCaretX(std::size_t index, std::size_t subPosition, bool lineEndSide) const
{
    if (getGlyphCount() == 0)
        return left_;
    // A caret that belongs to the part before it is kept with that part.
    float& slot = !lineEndSide || (index == 0 && subPosition == 0)
        ? getCaretCacheSlot(index, subPosition, false)
        : subPosition > 0 ? getCaretCacheSlot(index, subPosition - 1, true)
                          : getCaretCacheSlot(index - 1, countParts(*this, index - 1) - 1, true);
    if (slot == uncomputed) {
        // findCaretGlyph leaves the cache alone, so the reference in slot still holds when x is
        // stored. With x0 = 10 and an advance of 30, 67 percent gives 30.1.
        const auto [glyph, percentage] = findCaretGlyph(index, subPosition, lineEndSide);
        const xqTextDispGlyph& record = getGlyph(glyph);
        const xqTextDispGlyphPlacement* placement = getPlacement(glyph);
        const float x = percentage < 100
            ? record.x0 + static_cast<float>(percentage) * record.getAdvance() / 100
            : record.x1;
        slot = x + (placement ? placement->xOffset : 0) + left_;
    }
    return slot;
}

std::array<float, 2> xqTextDispLine::getCaretXPair(std::size_t index, std::size_t subPosition) const
{
    // The end of a part is asked for on the line-end side, so that at a change of level it stays
    // with this character and doesn't jump to the next.
    return {getCaretX(index, subPosition, false),
        subPosition + 1 < countParts(*this, index) ? getCaretX(index, subPosition + 1, true)
                                                   : getCaretX(index + 1, 0, true)};
}

xqTextLineStatus xqTextDispLine::getCaretRect(
    const xqTextPosnBase& position, bool inLine, xqMeasureRect& rect) const
{
    xqTextLinePlace place = findPosition(position);
    if (place.status == xqTextLineStatus::outside) {
        if (!matchesEmptyLine(position))
            return place.status;
        place.status = xqTextLineStatus::inside;
    }
    const xqMeasurement x = PointsToMeasurement(
        getCaretX(place.displayIndex, place.subPosition, position.isLineEndSide()));
    xqMeasurement top, bottom = getHeight();

    const xqTextAttr* attr
        = getLegacy().has(LineLegacy::caretOfFontHeight) && !getMapItems().empty()
        ? position.getAttrAt()
        : nullptr;
    if (attr && attr->getFontInstance() && attr->getEnum(xqTextAttr::GlyphProgression) == 0) {
        const xqFontInstance& font = attr->getFontInstance();
        // 1.2 times the em height, rounded to the nearest: 1003 gives 12041 / 10 = 1204. What the
        // inner height has beyond that goes above the text.
        const std::int64_t natural = (metrics_.emHeight * 12 + 5) / 10;
        const std::int64_t above = std::max<std::int64_t>(metrics_.getInnerHeight() - natural, 0);
        top = FromMillipoints(above + metrics_.ascent) + ResolveBaselineShift(attr)
            - font.getAscent();
        bottom = top + font.getAscent() + font.getDescent();
    }
    rect = {x, top, x, bottom};
    if (!inLine)
        rect = toFrame(rect);
    return place.status;
}

bool xqTextDispLine::matchesEmptyLine(const xqTextPosnBase& position) const
{
    if (!getMapItems().empty() || !getStartPosition())
        return false;
    // An empty field or list item at the end of the text is there as well.
    const xqTextDispPosn& own = *getStartPosition();
    bool isInField = false;
    const auto index = StreamPlace(position).indexIn(own.getStream(), isInField);
    // A position in an empty field at index 7 counts as 8, the place behind the field, and so
    // matches an empty line that starts there.
    return index && *index + isInField == own.getIndex()
        && (!isInField || position.getStream()->isEmpty());
}

bool xqTextDispLine::getRangeExtent(const xqTextPosnBase& from, const xqTextPosnBase& to,
    xqMeasurement& left, xqMeasurement& right) const
{
    // Both ends are compared by index alone, so once lifted they have to be in the same stream.
    // The end itself is not in the range.
    const StreamPlace start = StreamPlace(from).lifted(), end = StreamPlace(to).lifted();
    std::optional<std::pair<float, float>> extent;
    for (const xqTextDispPosnItem& item : getMapItems()) {
        bool isInField = false;
        const auto itemIndex = StreamPlace(item).indexIn(start.stream, isInField);
        if (!itemIndex)
            continue;
        for (std::size_t index = item.start; index < item.end(); ++index) {
            for (std::size_t part = 0; part < countParts(*this, index); ++part) {
                // Everything inside a field counts as being at the field's own index, so a range
                // takes in the field's text as a whole.
                const std::size_t at = *itemIndex
                    + (isInField ? 0 : getStreamIndex(item, index, part) - item.getIndex());
                if (at < start.index || at >= end.index)
                    continue;
                // Carets need not run from left to right here, so both edges of a part can widen
                // the extent either way.
                for (const float x : getCaretXPair(index, part))
                    extent = extent
                        ? std::pair(std::min(extent->first, x), std::max(extent->second, x))
                        : std::pair(x, x);
            }
        }
    }
    // When nothing of the range is on the line, left and right keep what they had.
    if (extent) {
        left = PointsToMeasurement(extent->first);
        right = PointsToMeasurement(extent->second);
    }
    return extent.has_value();
}

xqTextLineStatus xqTextDispLine::stepInLine(
    const xqTextPosnBase& position, bool forward, xqTextPosnBase& moved, char32_t* passed) const
{
    xqTextPosnBase next = position;
    char32_t character = 0;
    if (isSimple()) {
        next.setReversed(false);
        if ((forward ? next.next(0, &character) : next.prev(0, &character)) == TextItemKind::end)
            return xqTextLineStatus::outside;
    } else {
        if (!getContext().getWritingSystemResource().moveCaret(*this, position, forward, next))
            return xqTextLineStatus::outside;
        // The character just passed lies behind the caret after a step forward and ahead of it
        // after a step back; a reversed position swaps the two.
        if (forward != next.isReversed())
            next.peekPrev(0, &character);
        else
            next.peekNext(0, &character);
    }
    if (passed)
        *passed = character ? character : objectCharacter;
    // Set even when the step leaves the line, which the returned status tells; a step that fails
    // leaves moved as it was.
    moved = next;
    return matchesEmptyLine(moved) ? xqTextLineStatus::inside : findPosition(moved).status;
}
