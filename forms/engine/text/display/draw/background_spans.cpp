/*
 * Works out which colours lie behind which stretch of a line. CollectCharSpans takes the
 * characters of one glyph from left to right, asks FindHighlight which highlight covers each part
 * of them, and hands the edges to AddBackgroundSpan, which joins neighbours of equal colours.
 * CollectLineSelectionRects sends a whole line down the same path with unfilled base colours, so
 * that only the highlighted stretches become rectangles.
 */
#include "forms/engine/text/display/draw/background_spans.h"

#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/line/stream_places.h"
#include "forms/engine/text/model/range.h"

namespace {

// The place is lifted.
bool highlightContains(const xqTextHighlight* highlight, const StreamPlace& place)
{
    if (!highlight)
        return false;
    const StreamPlace start = StreamPlace(highlight->getRange().getStart()).lifted();
    // The order is tested first, so the subtraction never runs for a place ahead of the start. A
    // start of 3 and a length of 2 cover 3 and 4, but not 5.
    return start.stream == place.stream && place.index >= start.index
        && place.index - start.index < highlight->getRange().getLength();
}

bool meetsLine(const xqTextRange& range, const xqTextDispLine& line)
{
    const StreamPlace start = StreamPlace(range.getStart()).lifted();
    return std::ranges::any_of(line.getMapItems(), [&](const xqTextDispPosnItem& item) {
        bool isInField = false;
        const auto index = StreamPlace(item).indexIn(start.stream, isInField);
        // Inside a field, an item takes up at most one place of the range's stream. Elsewhere, one
        // at 4 with a count of 3 meets a range that starts at 6, since 7 > 6, but none that starts
        // at 7.
        const std::size_t count
            = std::min(isInField ? 1 : textEnd, std::max(CountStreamChars(item), item.count));
        return index && *index + count > start.index && *index < start.index + range.getLength();
    });
}

}

void AddBackgroundSpan(
    xqTextBackgroundSpans& spans, float xa, float xb, const xqTextColours& colours)
{
    if (xa == xb)
        return;
    const auto [low, high] = std::minmax(xa, xb);
    constexpr float rounding = 0.001f;
    // Looks at the last span only and moves only its right end, so spans must arrive from left to
    // right. After 0-6, one from 6.0005 to 12 in the same colours gives 0-12.
    if (!spans.empty() && spans.back().text == colours.text
        && spans.back().background == colours.background && spans.back().noFill == colours.noFill
        && spans.back().x1 + rounding >= low)
        spans.back().x1 = std::max(spans.back().x1, high);
    else
        spans.push_back({colours, low, high});
}

const xqTextHighlight* FindHighlight(
    const xqTextHighlight* first, const xqTextHighlight* second, const StreamPlace& place)
{
    // Climbs from the place to its holder and on outwards, so a highlighted field colours the text
    // inside it. At each level the first highlight wins.
    for (std::optional<StreamPlace> at = place; at; at = at->getHolder()) {
        at = at->lifted();
        for (const xqTextHighlight* highlight : {first, second}) {
            if (highlightContains(highlight, *at))
                return highlight;
        }
    }
    return nullptr;
}

void CollectCharSpans(const xqTextDispLine& line, std::size_t glyph, const xqTextHighlight* first,
    const xqTextHighlight* second, const xqTextColours& colours, xqTextBackgroundSpans& spans)
{
    const xqGfxIndexSet chars = line.getCluster(line.getClusterOfGlyph(glyph)).chars;
    // Of three characters in a right-to-left glyph, 2 comes first, then 1 and 0, which keeps the
    // spans in order from left to right.
    const auto inVisualOrder = [&](std::size_t i, std::size_t count) {
        return line.getGlyph(glyph).isRightToLeft ? count - 1 - i : i;
    };
    for (std::size_t i = 0; i < chars.size(); ++i) {
        const std::size_t index = chars[inVisualOrder(i, chars.size())];
        const xqTextDispPosnItem& item = line.getMapItems()[line.getMapItems().findHolding(index)];
        const std::size_t parts = std::max<std::size_t>(CountSubPositions(item), 1);
        for (std::size_t k = 0; k < parts; ++k) {
            const std::size_t part = inVisualOrder(k, parts);
            const xqTextHighlight* highlight = first || second
                ? FindHighlight(
                    first, second, {item.getStream(), line.getStreamIndex(item, index, part)})
                : nullptr;
            const auto [front, back] = line.getCaretXPair(index, part);
            // A highlight's colours leave noFill at false, so it is filled even over text that has
            // no fill.
            AddBackgroundSpan(spans, front, back,
                highlight
                    ? xqTextColours{highlight->getTextColour(), highlight->getBackgroundColour()}
                    : colours);
        }
    }
}

bool CollectLineSelectionRects(const xqTextDispLine& line, const xqTextHighlight& highlight,
    const xqMeasurement& frameOffset, std::vector<xqMeasureRect>& rects)
{
    if (!highlight.getRange().getStream() || !meetsLine(highlight.getRange(), line))
        return false;
    xqTextBackgroundSpans spans;
    for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph)
        CollectCharSpans(line, glyph, &highlight, nullptr, {.noFill = true}, spans);
    const std::size_t before = rects.size();
    for (const xqTextDispBackgroundSpan& span : spans) {
        if (!span.noFill)
            rects.push_back(line.toFrame({PointsToMeasurement(span.x0), frameOffset,
                PointsToMeasurement(span.x1), frameOffset + line.getHeight()}));
    }
    return rects.size() > before;
}
