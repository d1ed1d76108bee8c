/*
 * Breaks a sequence of objects into lines, keeps the content's size current, and at the end gives
 * the objects their positions. Adding an object decides whether it opens a line, and saves the
 * line and sizes it found so that removing it is an exact step back. A line's first object may
 * bring an indent, which counts as part of the line's width from then on. Layout reads the
 * finished lines, sets positions from scratch and leaves only the sideways shift to align, so it
 * can run again after more objects have come.
 */
#include "forms/xfa/layout/flow/flow_container.h"

#include "forms/xfa/layout/limits.h"

#include <algorithm>

void FlowContainer::setWidthRange(const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    width_ = {minimum, maximum};
}

void FlowContainer::setHeightRange(const xqMeasurement& minimum, const xqMeasurement& maximum)
{
    height_ = {minimum, maximum};
}

xqMeasurement FlowContainer::Range::fit(const xqMeasurement& length) const
{
    // A range from 6 to 5 gives 5 for any content. Without a maximum only the minimum counts.
    if (maximum.getValue() >= 0 && (minimum >= maximum || length > maximum))
        return maximum;
    return std::max(length, minimum);
}

namespace {

using enum XFAHAlign;

bool isJustified(XFAHAlign align)
{
    return align == justify || align == justifyAll;
}

// Whether an object can't stand behind the one before in a line from left to right: there, what is
// at the left comes first, then the centre, then what is at the right.
bool breaksBetween(XFAHAlign before, XFAHAlign next, FlowContainer::Mode mode)
{
    if (isJustified(before) || isJustified(next))
        return before != next;
    const auto rank = [&](XFAHAlign align) {
        // What is neither left nor centre ranks as right; justified alignments have been dealt
        // with above.
        const int place = align == left ? 0 : align == center ? 1 : 2;
        return mode == FlowContainer::Mode::rightToLeft ? 2 - place : place;
    };
    return rank(next) < rank(before);
}

void moveAcross(const XFALayoutObj& object, const xqMeasurement& x)
{
    object.setPosition(object.getPosition() + xqMeasurePoint{x, {}});
}

}

void FlowContainer::add(
    XFALayoutObj object, std::optional<XFAHAlign> alignment, xqMeasurement indent)
{
    // Here radix counts as no alignment of its own, so the default applies.
    if (alignment == radix)
        alignment.reset();
    bool hasNewLine = lines_.empty() || mode == Mode::topToBottom;
    if (!hasNewLine && wraps) {
        const Line& line = lines_.back();
        // The tolerance lets a line pass the maximum slightly without wrapping; getWidth still
        // reports no more than the maximum.
        hasNewLine = line.count != 0
            && ((width_.maximum.getValue() >= 0
                    && line.width + object.width > width_.maximum + xfaFitTolerance)
                || (alignsRuns
                    && breaksBetween(placings_.back().alignment.value_or(defaultHAlign),
                        alignment.value_or(defaultHAlign), mode)));
    }
    placings_.push_back({alignment, hasNewLine ? Line{} : lines_.back(), contentWidth_,
        contentHeight_, hasNewLine});
    if (hasNewLine) {
        const XFAHAlign start = mode == Mode::rightToLeft ? right : left;
        // The indent holds only for an object aligned to the side where the line begins, and never
        // pushes it past the maximum: with a maximum of 10 and a width of 8, an indent of 3
        // becomes 2. If the object alone is wider than 10, it becomes 0. For an object that joins
        // a line, the indent is ignored.
        if (mode == Mode::topToBottom || alignment.value_or(defaultHAlign) != start)
            indent = {};
        else if (width_.maximum.getValue() >= 0)
            indent = std::min(indent, std::max({}, width_.maximum - object.width));
        // Starting the width with the indent makes the test for wrapping and the content's width
        // count it.
        lines_.push_back({.first = items_.size(), .width = indent, .indent = indent});
    }
    Line& line = lines_.back();
    if (!hasNewLine)
        contentHeight_ -= line.height;
    ++line.count;
    line.width += object.width;
    line.height = std::max(line.height, object.height);
    contentWidth_ = std::max(contentWidth_, line.width);
    contentHeight_ += line.height;
    items_.push_back(std::move(object));
}

void FlowContainer::removeLast()
{
    // If the object opened its line, the whole line goes; otherwise the saved copy brings back its
    // former width, height and count.
    const Placing& placing = placings_.back();
    if (placing.hasNewLine)
        lines_.pop_back();
    else
        lines_.back() = placing.lineBefore;
    contentWidth_ = placing.widthBefore;
    contentHeight_ = placing.heightBefore;
    placings_.pop_back();
    items_.pop_back();
}

void FlowContainer::clear()
{
    items_.clear();
    lines_.clear();
    placings_.clear();
    contentWidth_ = contentHeight_ = {};
}

void FlowContainer::layout()
{
    const xqMeasurement width = getWidth();
    // A minimum can leave room to share out: with a height of 10 and content of 4, the lines begin
    // at 3 for middle and at 6 for bottom.
    const xqMeasurement spare = getHeight() - contentHeight_;
    xqMeasurement y = vAlign == XFAVAlign::bottom ? spare
        : vAlign == XFAVAlign::middle             ? spare / 2
                                                  : xqMeasurement();
    for (std::size_t index = 0; index < lines_.size(); ++index) {
        const Line& line = lines_[index];
        // From the side on which the line begins.
        xqMeasurement x = mode == Mode::rightToLeft ? line.width - line.indent : line.indent;
        // Right to left the indent lies at the right end: in a line of 10 with an indent of 2, an
        // object of width 3 stands at 5.
        for (std::size_t i = line.first; i < line.first + line.count; ++i) {
            const xqMeasurement own = items_[i].width;
            if (mode == Mode::rightToLeft)
                x -= own;
            items_[i].setPosition({x, y});
            if (mode != Mode::rightToLeft)
                x += own;
        }
        align(index, width);
        y += line.height;
    }
}

void FlowContainer::align(std::size_t index, const xqMeasurement& width)
{
    const Line& line = lines_[index];
    // The indent is already in line.width, so an object aligned right ends at the container's edge
    // and not beyond it.
    const xqMeasurement spare = width - line.width;
    if (spare.getValue() == 0)
        return;
    const auto alignmentOf
        = [&](std::size_t i) { return placings_[i].alignment.value_or(defaultHAlign); };
    const XFAHAlign ofLine = alignmentOf(line.first);
    if (mode != Mode::topToBottom && isJustified(ofLine)) {
        if (spare.getValue() < 0 || line.count < 2
            || (ofLine == justify && index + 1 == lines_.size()))
            return;
        // Four objects with 6 to spare get gaps of 2 and move by 0, 2, 4 and 6. A justified line
        // has no indent, as add has dropped it.
        const xqMeasurement gap = spare / static_cast<std::int64_t>(line.count - 1);
        for (std::size_t i = 0; i < line.count; ++i) {
            const std::size_t gaps = mode == Mode::rightToLeft ? line.count - 1 - i : i;
            moveAcross(items_[line.first + i], gap * static_cast<std::int64_t>(gaps));
        }
        return;
    }
    for (std::size_t i = line.first; i < line.first + line.count; ++i) {
        // From top to bottom a justified object comes here too, and stays at the left.
        const XFAHAlign own = alignsRuns ? alignmentOf(i) : ofLine;
        if (own == center)
            moveAcross(items_[i], spare / 2);
        else if (own == right)
            moveAcross(items_[i], spare);
    }
}
