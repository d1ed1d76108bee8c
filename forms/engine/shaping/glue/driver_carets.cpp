/*
 * Moves the caret by one stop on the screen, and finds the glyph that shows a character. Both go
 * by the edit log that placing left on the line, and fall back on the line's clusters when there
 * is none. A step starts from the place that the line finds for the caret and yields a stop, which
 * the line's map items turn into a position in the text again. When a stage of this finds nothing,
 * the caller's position is left untouched.
 */
#include "forms/engine/shaping/fenlix/log/log_ranges.h"
#include "forms/engine/shaping/glue/driver.h"
#include "forms/engine/text/display/line/line.h"

using namespace shaping;

namespace {

// The index is of a boundary between characters. `isTrailing` ties the caret to the character
// before it, and else it belongs to the one behind.
struct CaretStop {
    std::size_t index;
    bool isTrailing;
    bool isRightToLeft;
};

// Such as the marker of a list item.
bool standsForNothing(const xqTextDispLine& line, std::size_t character)
{
    const auto& items = line.getMapItems();
    const std::size_t item = items.findHolding(character);
    return item < items.size() && items[item].objectMark;
}

std::optional<CaretStop> stepByLog(
    const xqTextDispLine& line, std::size_t index, bool isTrailing, bool forward)
{
    const EditLog& log = *line.getLayoutId();
    LogPosition position{static_cast<int>(index), 0};
    // The log counts from a character's edges, 0 and 100. In a line of three characters the index
    // 3 becomes {2, 100}, since there is no character 3; so does index 2 become {1, 100}, but only
    // on the trailing side.
    if (index > 0 && (isTrailing || index == line.getCharCount()))
        position = {position.index - 1, 100};
    // Only a caret that came by such a step knows its direction, so the character is asked.
    bool reversed = log.MapCharToGlyph(position).reversed;
    // Steps on while the caret stands at a character without text of its own. After a hop to the
    // next character the condition asks about that one, so text right behind a marker ends the
    // loop.
    do {
        if (!FindCaretStop(
                log, forward ? CaretMove::next : CaretMove::previous, position, reversed))
            return std::nullopt;
        // The end of such characters may be the start of the text behind them.
        const LogPosition next{position.index + 1, 0};
        if (const GlyphPosition glyph = log.MapCharToGlyph(next);
            standsForNothing(line, position.index) && glyph == log.MapCharToGlyph(position)) {
            position = next;
            reversed
                = glyph.reversed; // or the next step would start elsewhere, and come round again
        }
    } while (standsForNothing(line, position.index));
    isTrailing = position.percentage == 100;
    return CaretStop{static_cast<std::size_t>(position.index) + isTrailing, isTrailing, reversed};
}

std::optional<CaretStop> stepByClusters(
    const xqTextDispLine& line, const xqTextLinePlace& place, bool isTrailing, bool forward)
{
    auto [glyph, percentage]
        = line.findCaretGlyph(place.displayIndex, place.subPosition, isTrailing);
    const bool leavesGlyph = percentage == (forward ? 100 : 0);
    // At the edge it is heading for, the caret passes into the neighbouring glyph. To the left the
    // old number is tested, so the wrapped value of glyph 0 is not used.
    if (leavesGlyph && (forward ? ++glyph == line.getGlyphCount() : glyph-- == 0))
        return std::nullopt;
    const bool rightToLeft = line.getGlyph(glyph).isRightToLeft;
    // Indexes rise to the right in left-to-right text and to the left in right-to-left text.
    const bool goesWithText = rightToLeft != forward;
    std::size_t index = place.displayIndex;
    if (leavesGlyph) {
        const xqGfxIndexSet characters = line.getCluster(line.getClusterOfGlyph(glyph)).chars;
        // The neighbour may run the other way, so the index starts afresh from the side of its
        // cluster where the caret comes in.
        index = goesWithText ? characters.first() : characters.last() + 1;
    }
    if (goesWithText ? index >= line.getCharCount() : index == 0)
        return std::nullopt;
    return CaretStop{goesWithText ? index + 1 : index - 1, !rightToLeft, rightToLeft};
}

}

int OMRAWRS::moveCaret(const xqTextDispLine& line, const xqTextPosnBase& caret, bool forward,
    xqTextPosnBase& moved) const
{
    const xqTextLinePlace place = line.findPosition(caret);
    if (place.status == xqTextLineStatus::outside || line.getGlyphCount() == 0)
        return 0;
    const std::optional<CaretStop> stop = line.getLayoutId()
        ? stepByLog(line, place.displayIndex, caret.isLineEndSide(), forward)
        : stepByClusters(line, place, caret.isLineEndSide(), forward);
    const xqTextDispPosnItem* item = stop ? line.getMapItemAt(stop->index) : nullptr;
    if (!item)
        return 0;
    // The item found may begin behind the stop, and its stream has no place before its start.
    moved.attachAt(item->getStream(),
        line.getStreamIndex(*item, std::max(stop->index, item->start)), caret.hasAffinity());
    moved.setLineEndSide(stop->isTrailing);
    moved.setReversed(stop->isRightToLeft);
    return stop->index == line.getCharCount() ? 1 : static_cast<int>(place.status);
}

OMRAWRS::GlyphPart OMRAWRS::characterToGlyph(
    const xqTextDispLine& line, std::size_t character, unsigned percentage) const
{
    if (line.getGlyphCount() == 0)
        return {};
    if (const EditLog* log = line.getLayoutId()) {
        // The position is first brought to its cluster, and only then mapped to a glyph. A result
        // behind the last glyph becomes the right edge of that glyph.
        const LogPosition glyph = log->MapCharToGlyph(
            log->ClusterPosition({static_cast<int>(character), static_cast<int>(percentage)}));
        if (static_cast<std::size_t>(glyph.index) >= line.getGlyphCount())
            return {line.getGlyphCount() - 1, 100};
        return {static_cast<std::size_t>(glyph.index), static_cast<unsigned>(glyph.percentage)};
    }
    const xqGfxCluster cluster = line.getCluster(line.getClusterOfChar(character));
    const std::size_t glyph = cluster.glyphs.first(), first = cluster.chars.first();
    const std::size_t count = cluster.chars.last() - first + 1;
    // Each character gets an equal share of the cluster's first glyph. Half of the second of two
    // characters reads as 150 of 200, which is 75 percent from the left, or 25 when the glyph runs
    // right to left.
    const std::size_t read = (character - first) * 100 + percentage;
    return {glyph,
        static_cast<unsigned>(
            (line.getGlyph(glyph).isRightToLeft ? count * 100 - read : read) / count)};
}
