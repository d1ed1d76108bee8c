/*
 * Turns an x on a line into a position of a stream, and finds the positions at a line's two edges.
 * A line with glyphs is searched by a HitSearch, which collects caret stops, keeps the nearest and
 * translates it; a line without glyphs answers with its own start. The edges are found by hitting
 * the line's left or right, or by walking its map items in logical order. A search serves for one
 * run, since the stops and the flag it gathers are not reset.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/text/display/line/stream_places.h"
#include "forms/engine/text/model/stream.h"
#include "forms/engine/text/styles/embed.h"

#include <cmath>

// From places on a line to positions of the streams.

namespace {

// Looks for the caret stop of a stream that is nearest to an x.
class HitSearch {
public:
    HitSearch(const xqTextDispLine& line, const xqTextStream* stream, float x, bool nested)
        : line_(line)
        , items_(line.getMapItems())
        , stream_(stream)
        , x_(x)
        , nested_(nested)
    {
    }

    // Other glyphs are tried only when the one at x has no stop for this stream. The position is
    // written only when the result is not outside.
    xqTextLineStatus run(xqTextPosnBase& position)
    {
        const std::size_t glyph = findGlyph();
        // An empty field answers at once with its own position, wherever in its room x lies.
        if (const xqTextDispPosnItem* field = findEmptyField(line_.getFirstCharOfGlyph(glyph))) {
            position = express(*field, field->getIndex());
            return xqTextLineStatus::inside;
        }
        offerCluster(glyph);
        const bool isForeign = !inside_ && !atEnd_;
        if (isForeign) {
            for (std::size_t other = 0; other < line_.getGlyphCount(); ++other) {
                // offerCluster runs on over the combining characters behind a cluster, so glyphs
                // that begin with one need no turn of their own.
                if (!line_.isCombining(line_.getFirstCharOfGlyph(other)))
                    offerCluster(other);
            }
        }
        if (isForeign || !inside_)
            offerEmptyItems();
        if (!inside_ && !atEnd_)
            return xqTextLineStatus::outside;
        // A shown stop wins over one at the unkept end, however much nearer that one is.
        position = toPosition(inside_ ? *inside_ : *atEnd_);
        return inside_ ? xqTextLineStatus::inside : xqTextLineStatus::atUnkeptEnd;
    }

private:
    struct Stop {
        std::size_t item;
        std::size_t index;
        std::size_t part;
        bool isBehind; // what it belongs to
        bool isRightToLeft;
        float distance = 0;
    };

    // Marks, which take no room, lie out of order.
    std::size_t findGlyph()
    {
        // Takes the first glyph with an advance that ends at or behind x, or else the last one.
        // With glyphs ending at 5 and 10, an x of 7 finds the second and is on it; 12 finds the
        // second and -1 the first, both without being on a glyph.
        const float x = x_ - line_.getLeftInPoints();
        std::size_t found = 0;
        for (std::size_t glyph = 0; glyph < line_.getGlyphCount(); ++glyph) {
            const float advance = line_.getGlyph(glyph).getAdvance();
            if (advance == 0)
                continue;
            found = glyph;
            if (const float end = line_.getGlyphEndX(glyph); x <= end) {
                isOnGlyph_ = x >= end - advance;
                break;
            }
        }
        return found;
    }

    bool belongs(const xqTextDispPosnItem& item) const
    {
        bool isInField = false;
        return !stream_
            || (StreamPlace(item).indexIn(stream_, isInField) && (nested_ || !isInField));
    }

    // Whose room that character is.
    const xqTextDispPosnItem* findEmptyField(std::size_t index) const
    {
        const xqTextEmbed* object = line_.getObjectAt(index);
        if (!object || !object->isKindOf(xqTextDispReserve::classId))
            return nullptr;
        const xqTextDispPosnItem& item = items_[items_.findHolding(index)];
        return belongs(item) ? &item : nullptr;
    }

    void offerCluster(std::size_t glyph)
    {
        const xqGfxIndexSet chars = line_.getCluster(line_.getClusterOfGlyph(glyph)).chars;
        const bool isRightToLeft = line_.getGlyph(glyph).isRightToLeft;
        const auto findItem = [&](std::size_t index) -> std::optional<std::size_t> {
            const std::size_t item = items_.findHolding(index);
            return items_[item].objectMark || !belongs(items_[item]) ? std::nullopt
                                                                     : std::optional(item);
        };
        // The carets between its marks lie on this glyph too.
        std::size_t end = chars.last() + 1;
        while (end < line_.getCharCount() && line_.isCombining(end))
            ++end;
        // For characters 3 and 4 with a mark at 5, end is 6: there are stops before 3, 4 and 5,
        // and one behind at 6. That last one stays with the item of character 5, not with the item
        // that follows.
        for (std::size_t index = chars.first(); index < end; ++index) {
            const auto item = findItem(index);
            for (std::size_t part = 0; item && part < CountSubPositions(items_[*item]); ++part)
                offer({*item, index, part, false, isRightToLeft});
        }
        if (const auto item = findItem(end - 1))
            offer({*item, end, 0, true, isRightToLeft});
    }

    // Empty items hold the carets beside fields and behind list markers.
    void offerEmptyItems()
    {
        for (std::size_t item = 0; item < items_.size(); ++item) {
            if (items_[item].count == 0 && !items_[item].objectMark && belongs(items_[item]))
                offer({item, items_[item].start, 0, false, false});
        }
    }

    void offer(Stop stop)
    {
        stop.distance = std::abs(line_.getCaretX(stop.index, stop.part, stop.isBehind) - x_);
        const bool isShown = stop.index < line_.getCharCount() || line_.keepsEnd(stop.isBehind);
        std::optional<Stop>& best = isShown ? inside_ : atEnd_;
        // Of two stops equally far away, the one offered first stays.
        if (!best || stop.distance < best->distance)
            best = stop;
    }

    xqTextPosnBase toPosition(const Stop& stop) const
    {
        const xqTextDispPosnItem* item = &items_[stop.item];
        std::size_t index = line_.getStreamIndex(*item, stop.index, stop.part);
        // An item with a stream length is passed as a whole: at index 12 with length 5, a stop
        // behind its start gives 17.
        const bool leavesUnit = item->streamLength != 0 && stop.index > item->start;
        if (leavesUnit)
            index = item->getIndex() + item->streamLength;

        // Beside the text, the caret leaves the field or style that the text ends in.
        const std::size_t beside = stop.index == item->end() ? stop.item + 1 : stop.item - 1;
        // For the first item, stop.item - 1 wraps round to a huge number, which the size test
        // turns away.
        if (!isOnGlyph_ && (stop.index == item->end() || (stop.index == item->start && !stop.part))
            && beside < items_.size() && items_[beside].count == 0 && belongs(items_[beside])) {
            bool isInField = false;
            if (StreamPlace(*item).indexIn(items_[beside].getStream(), isInField)) {
                item = &items_[beside];
                index = item->getIndex();
            }
        }

        xqTextPosnBase position = express(*item, index);
        // The caret steps over a variation selector instead of parting it from its character, but
        // not beyond the text of the item.
        if (stop.index < line_.getCharCount() && index < item->getIndex() + CountStreamChars(*item)
            && IsVariationSelectorSupplement(line_.getCharacter(stop.index)))
            position.next();
        position.setLineEndSide(stop.isBehind || leavesUnit);
        position.setReversed(stop.isRightToLeft);
        return position;
    }

    xqTextPosnBase express(const xqTextDispPosnItem& item, std::size_t index) const
    {
        if (nested_ || !stream_)
            return xqTextPosnBase(item.getStream(), index);
        // Dereferencing the index relies on belongs having accepted the item before.
        bool isInField = false;
        return xqTextPosnBase(const_cast<xqTextStream*>(stream_),
            *StreamPlace(item.getStream(), index).indexIn(stream_, isInField));
    }

    const xqTextDispLine& line_;
    const xqTextDispRangeList<xqTextDispPosn>& items_;
    const xqTextStream* stream_;
    float x_;
    bool nested_;
    bool isOnGlyph_ = false;
    std::optional<Stop> inside_;
    std::optional<Stop> atEnd_;
};

std::optional<std::size_t> findLogicalStart(const xqTextDispLine& line, const xqTextStream* stream)
{
    for (const xqTextDispPosnItem& item : line.getMapItems()) {
        bool isInField = false;
        const auto index = StreamPlace(item).indexIn(stream, isInField);
        // An item that starts behind the last character counts only on a line that ends the text.
        if (index && (item.start < line.getCharCount() || line.flags.endsText))
            return index;
    }
    return std::nullopt;
}

std::optional<std::size_t> findLogicalEnd(const xqTextDispLine& line, const xqTextStream* stream)
{
    std::optional<std::size_t> last;
    for (const xqTextDispPosnItem& item : line.getMapItems()) {
        // When the line does not keep its end, the last place is one character earlier: an item
        // ending at 8 of 8 characters is asked for 7. An empty item there has no such character
        // and is passed over.
        const bool isUnkept = item.end() == line.getCharCount() && !line.keepsEnd(true);
        if (isUnkept && item.count == 0)
            continue;
        bool isInField = false;
        const auto index
            = StreamPlace(item.getStream(), line.getStreamIndex(item, item.end() - isUnkept))
                  .indexIn(stream, isInField);
        if (index)
            last = index;
    }
    return last;
}

}

xqTextLineStatus xqTextDispLine::hitTest(
    const xqTextStream* stream, const xqMeasurement& x, xqTextPosnBase& position, bool nested) const
{
    if (getGlyphCount() > 0)
        return HitSearch(*this, stream, MeasurementToPoints(x), nested).run(position);
    // Without glyphs x plays no part, and the start position answers if it is in the wanted
    // stream.
    const xqTextDispPosn* own = getStartPosition();
    if (!own || (stream && own->getStream() != stream))
        return xqTextLineStatus::outside;
    position.attachAt(own->getStream(), own->getIndex());
    return xqTextLineStatus::inside;
}

xqTextLineStatus xqTextDispLine::getLineEdgePosition(
    xqTextStream* stream, bool atEnd, bool visual, xqTextPosnBase& position) const
{
    if (getMapItems().empty())
        return hitTest(nullptr, {}, position, false);

    if (visual) {
        xqTextPosnBase hit;
        // Left to right, the start is at the left and the end at the right with trailing space;
        // right to left it is the other way round. The search is nested, so the hit may lie in a
        // field and is translated to the wanted stream below.
        const xqTextLineStatus status = hitTest(
            stream, flags.isRightToLeft == atEnd ? getLeft() : getRightWithTrailing(), hit, true);
        if (status == xqTextLineStatus::outside)
            return status;
        bool isInField = false;
        const std::size_t index = *StreamPlace(hit).indexIn(stream, isInField);
        // A hit in a field on its line end side goes behind the field, so index 4 becomes 5.
        position.attachAtIndex(stream, index + (isInField && hit.isLineEndSide()));
        position.setLineEndSide(hit.isLineEndSide());
        position.setReversed(hit.isReversed());
        return status;
    }

    const auto index = atEnd ? findLogicalEnd(*this, stream) : findLogicalStart(*this, stream);
    if (!index)
        return xqTextLineStatus::outside;
    position.attachAtIndex(stream, *index);
    position.setLineEndSide(atEnd);
    return xqTextLineStatus::inside;
}

bool xqTextDispLine::isLineStart(const xqTextPosnBase& position, bool allowEmpty) const
{
    xqTextPosnBase start;
    // The order matters: start is compared only once it has been filled in.
    return (allowEmpty || getVisibleEnd() > 0)
        && getLineEdgePosition(position.getStream(), false, false, start)
        != xqTextLineStatus::outside
        && start.isAt(position);
}
